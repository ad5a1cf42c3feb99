/** One person of a phone book, wherever it comes from. Numbers and addresses are as they were written there. */
export interface BookEntry {
  name: string;
  phones: string[];
  emails: string[];
}

/** Bytes as "=D0=90", read as UTF-8; a text that isn't that stays as it is. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text.replaceAll('%', '%25').replace(/=([\da-f]{2})/gi, '%$1'));
  } catch {
    return text;
  }
}

/** "Orlova;Lena;;;" is Lena Orlova. */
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

/** The people of a vCard file who have a number or an address. */
export function parseVcf(text: string): BookEntry[] {
  // Long lines go on in the next one: encoded ones after a "=" at their end, others after a blank at its start.
  const whole = text.replace(/^[^:\r\n]*QUOTED-PRINTABLE[^:\r\n]*:(?:.*=\r?\n)+/gim, (line) => line.replace(/=\r?\n/g, ''));
  const unfolded = whole.replace(/\r\n[ \t]/g, '').replace(/\n[ \t]/g, '');
  const cards = unfolded.split(/BEGIN:VCARD/i).slice(1);
  return cards.map(readCard).filter(({ phones, emails }) => phones.length + emails.length > 0);
}
