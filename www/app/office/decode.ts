/** How a text is kept in its file. */
export interface Encoding {
  name: 'utf-8' | 'utf-16le' | 'utf-16be' | 'windows-1251';
  /** Whether the file begins with the mark of its encoding. */
  mark: boolean;
}

/** The text of a text or CSV file: UTF-8, or else what Russian programs wrote before it, windows-1251. */
export const decodeText = (bytes: Uint8Array | ArrayBuffer): string => decoded(bytes).text;

export function decoded(file: Uint8Array | ArrayBuffer): { text: string; encoding: Encoding } {
  const bytes = file instanceof Uint8Array ? file : new Uint8Array(file);
  const encoding = encodingOf(bytes);
  try {
    return { text: new TextDecoder(encoding.name, { fatal: true }).decode(bytes), encoding };
  } catch {
    return { text: new TextDecoder('windows-1251').decode(bytes), encoding: { name: 'windows-1251', mark: false } };
  }
}

/** Some programs save "Unicode text" as UTF-16, which always starts with a mark. */
function encodingOf([first, second, third]: Uint8Array): Encoding {
  if (first === 0xff && second === 0xfe) return { name: 'utf-16le', mark: true };
  if (first === 0xfe && second === 0xff) return { name: 'utf-16be', mark: true };
  return { name: 'utf-8', mark: first === 0xef && second === 0xbb && third === 0xbf };
}

/** A text as its file has to have it. One with signs that the old encoding lacks becomes UTF-8, with a mark that tells so. */
export function encoded(text: string, { name, mark }: Encoding): Uint8Array<ArrayBuffer> {
  if (name === 'utf-8') return new TextEncoder().encode(mark ? `\ufeff${text}` : text);
  if (name === 'windows-1251') return inOldLetters(text) ?? encoded(text, { name: 'utf-8', mark: true });
  const bytes = new DataView(new ArrayBuffer((text.length + 1) * 2));
  bytes.setUint16(0, 0xfeff, name === 'utf-16le');
  for (let i = 0; i < text.length; i++) bytes.setUint16((i + 1) * 2, text.charCodeAt(i), name === 'utf-16le');
  return new Uint8Array(bytes.buffer);
}

function inOldLetters(text: string): Uint8Array<ArrayBuffer> | null {
  const letters = new TextDecoder('windows-1251').decode(Uint8Array.from({ length: 256 }, (_, code) => code));
  const codes = new Map([...letters].map((letter, code) => [letter.charCodeAt(0), code]));
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) {
    const code = codes.get(text.charCodeAt(i));
    if (code === undefined) return null;
    bytes[i] = code;
  }
  return bytes;
}
