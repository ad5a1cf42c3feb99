/** The Russian encodings before UTF-8: that of Windows, that of DOS, which banks still use, and that of Unix. */
const OLD = ['windows-1251', 'ibm866', 'koi8-r'] as const;
type OldEncoding = (typeof OLD)[number];

/** The encoding of a file. */
export interface Encoding {
  name: 'utf-8' | 'utf-16le' | 'utf-16be' | OldEncoding;
  /** Whether the file begins with a byte order mark. */
  mark: boolean;
}

/** The text of a text or CSV file. */
export function decoded(file: Uint8Array | ArrayBuffer): { text: string; encoding: Encoding } {
  const bytes = file instanceof Uint8Array ? file : new Uint8Array(file);
  const encoding = encodingOf(bytes);
  try {
    return { text: new TextDecoder(encoding.name, { fatal: true }).decode(bytes), encoding };
  } catch {
    const name = oldEncodingOf(bytes.subarray(0, SAMPLE));
    return { text: new TextDecoder(name).decode(bytes), encoding: { name, mark: false } };
  }
}

const SAMPLE = 100_000;

/** In the wrong encoding, Russian words become symbols, or their capitals and small letters change places. */
function oldEncodingOf(bytes: Uint8Array): OldEncoding {
  const lettersIn = (name: OldEncoding, words = /[а-яё]{3,}|[А-ЯЁ]{3,}/g) =>
    new TextDecoder(name).decode(bytes).match(words)?.join('').length ?? 0;
  if (lettersIn('ibm866') > lettersIn('windows-1251')) return 'ibm866';
  const [names, turned] = [/[А-ЯЁ][а-яё]{4,}/g, /[а-яё][А-ЯЁ]{4,}/g].map((words) => lettersIn('windows-1251', words));
  return turned > names ? 'koi8-r' : 'windows-1251';
}

/** Some programs save "Unicode text" as UTF-16, which always begins with a byte order mark. */
function encodingOf([first, second, third]: Uint8Array): Encoding {
  if (first === 0xff && second === 0xfe) return { name: 'utf-16le', mark: true };
  if (first === 0xfe && second === 0xff) return { name: 'utf-16be', mark: true };
  return { name: 'utf-8', mark: first === 0xef && second === 0xbb && third === 0xbf };
}

/** Encodes a text for its file. If the old encoding lacks a character, the file becomes UTF-8 with a byte order mark. */
export function encoded(text: string, { name, mark }: Encoding): Uint8Array<ArrayBuffer> {
  if (name === 'utf-8') return new TextEncoder().encode(mark ? `\ufeff${text}` : text);
  if (isOld(name)) return inOldLetters(text, name) ?? encoded(text, { name: 'utf-8', mark: true });
  const bytes = new DataView(new ArrayBuffer((text.length + 1) * 2));
  bytes.setUint16(0, 0xfeff, name === 'utf-16le');
  for (let i = 0; i < text.length; i++) bytes.setUint16((i + 1) * 2, text.charCodeAt(i), name === 'utf-16le');
  return new Uint8Array(bytes.buffer);
}

/** Whether the encoding has all characters of a text. */
export const canHold = ({ name }: Encoding, text: string): boolean => !isOld(name) || !!inOldLetters(text, name);

const isOld = (name: Encoding['name']): name is OldEncoding => OLD.some((old) => old === name);

function inOldLetters(text: string, name: OldEncoding): Uint8Array<ArrayBuffer> | null {
  const letters = new TextDecoder(name).decode(Uint8Array.from({ length: 256 }, (_, code) => code));
  const codes = new Map([...letters].map((letter, code) => [letter.charCodeAt(0), code]));
  const bytes = new Uint8Array(text.length);
  for (let i = 0; i < text.length; i++) {
    const code = codes.get(text.charCodeAt(i));
    if (code === undefined) return null;
    bytes[i] = code;
  }
  return bytes;
}

/** Returns a function that restores the line breaks of the original file. Text areas know only "\n". */
export function lineEndsOf(file: string): (text: string) => string {
  const pieces = file.split(/(\r\n|\r|\n)/);
  const old = pieces.filter((_, i) => i % 2 === 0);
  const ends = pieces.filter((_, i) => i % 2);
  const counts = new Map<string, number>();
  for (const end of ends) counts.set(end, (counts.get(end) ?? 0) + 1);
  const [[usual] = ['\n'], ...others] = [...counts].sort(([, one], [, other]) => other - one);
  if (!others.length) return (text) => text.replaceAll('\n', usual);
  return (text) => {
    const lines = text.split('\n');
    const most = Math.min(lines.length, old.length);
    let same = 0;
    while (same < most && lines[same] === old[same]) same++;
    let rest = 0;
    while (rest < most - same && lines.at(-1 - rest) === old.at(-1 - rest)) rest++;
    const endOf = (line: number) => ends[line < same ? line : line >= lines.length - rest ? line - lines.length + old.length : -1] ?? usual;
    return lines.map((line, i) => (i < lines.length - 1 ? line + endOf(i) : line)).join('');
  };
}
