/** How many bytes fit into the arguments of one call in every browser. */
const SLICE = 32_768;

export function toBase64(data: ArrayBuffer | Uint8Array): string {
  const bytes = new Uint8Array(data);
  let text = '';
  for (let at = 0; at < bytes.length; at += SLICE) text += String.fromCharCode(...bytes.subarray(at, at + SLICE));
  return btoa(text);
}

export const fromBase64 = (text: string): Uint8Array<ArrayBuffer> => Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0));

/** Base64 for addresses and web standards: other signs, no padding. */
export const toBase64Url = (data: ArrayBuffer | Uint8Array): string =>
  toBase64(data).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');

export const fromBase64Url = (text: string): Uint8Array<ArrayBuffer> => fromBase64(text.replaceAll('-', '+').replaceAll('_', '/'));
