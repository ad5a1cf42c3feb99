const CODE = '[A-Za-z0-9-]{6,16}';

/** The addresses that carry a code: that of the picture, the code alone or as a link of the application, a start address. */
const FORMS = [new RegExp(`/qr/(${CODE})`), new RegExp(`^(?:vantiro://qr/)?(${CODE})$`, 'i'), new RegExp(`[#?&]qr=(${CODE})`)];

/** Finds the code in what was scanned or typed. */
export function parseQr(given: string): string | null {
  const text = given.trim();
  for (const form of FORMS) {
    const [, code] = form.exec(text) ?? [];
    if (code) return code.toUpperCase().replace(/[^A-Z0-9]/g, '');
  }
  return null;
}
