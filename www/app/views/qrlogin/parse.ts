const CODE = '[A-Za-z0-9-]{6,16}';

/** The forms of a code: the address of the QR picture, the code alone, a `vantiro:` link, or a start address. */
const FORMS = [new RegExp(`/qr/(${CODE})`), new RegExp(`^(?:vantiro://qr/)?(${CODE})$`, 'i'), new RegExp(`[#?&]qr=(${CODE})`)];

/** Finds the code in a scanned or typed text. */
export function parseQr(given: string): string | null {
  const text = given.trim();
  for (const form of FORMS) {
    const [, code] = form.exec(text) ?? [];
    if (code) return code.toUpperCase().replace(/[^A-Z0-9]/g, '');
  }
  return null;
}
