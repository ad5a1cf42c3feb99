/** The text of a text or CSV file: UTF-8, or else what Russian programs wrote before it, windows-1251. */
export function decodeText(bytes: Uint8Array | ArrayBuffer): string {
  try {
    return new TextDecoder(encodingByMark(bytes) ?? 'utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1251').decode(bytes);
  }
}

/** Some programs save "Unicode text" as UTF-16, which always starts with a mark. */
function encodingByMark(bytes: Uint8Array | ArrayBuffer): string | undefined {
  const [first, second] = bytes instanceof Uint8Array ? bytes : new Uint8Array(bytes, 0, Math.min(2, bytes.byteLength));
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  if (first === 0xfe && second === 0xff) return 'utf-16be';
}
