/** An entry of a phone book from any source. Numbers and addresses are unchanged. */
export interface BookEntry {
  name: string;
  phones: string[];
  emails: string[];
}

/** Decodes "=D0=90" as UTF-8. A text with another encoding stays as it is. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text.replaceAll('%', '%25').replace(/=([\da-f]{2})/gi, '%$1'));
  } catch {
    return text;
  }
}

/** vCard has the surname first: "Orlova;Lena;;;" becomes "Lena Orlova". */
const inOrder = (value: string): string => value.split(';').filter(Boolean).reverse().join(' ');

function readCard(text: string): BookEntry {
  const entry: BookEntry = { name: '', phones: [], emails: [] };
  for (const line of text.split(/\r?\n/)) {
    const colon = line.indexOf(':');
    if (colon < 0) continue;
    const property = line.slice(0, colon).toUpperCase();
    const written = line.slice(colon + 1).trim();
    const value = property.includes('QUOTED-PRINTABLE') ? decoded(written) : written;
    if (property.startsWith('FN')) entry.name = value;
    else if (/^N(?!OTE|ICKNAME)/.test(property) && !entry.name) entry.name = inOrder(value);
    else if (/^TEL|\.TEL/.test(property)) entry.phones.push(value);
    else if (/^EMAIL|\.EMAIL/.test(property)) entry.emails.push(value);
  }
  return entry;
}

/** The entries of a vCard file that have a number or an address. */
export function parseVcf(text: string): BookEntry[] {
  // Joins long lines: quoted-printable ones end with "=", others go on with a blank in the next line.
  const whole = text.replace(/^[^:\r\n]*QUOTED-PRINTABLE[^:\r\n]*:(?:.*=\r?\n)+/gim, (line) => line.replace(/=\r?\n/g, ''));
  const unfolded = whole.replace(/\r\n[ \t]/g, '').replace(/\n[ \t]/g, '');
  const cards = unfolded.split(/BEGIN:VCARD/i).slice(1);
  return cards.map(readCard).filter(({ phones, emails }) => phones.length + emails.length > 0);
}
