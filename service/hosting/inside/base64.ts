/**
 * Turns text into base64 and back through one table: encoding picks a sign by its index and
 * decoding looks the index up, so the order of `SIGNS` must stay as it is.
 */
const SIGNS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';

/** The engine has no `btoa` and `atob`. Each character stands for a byte. */
export function btoa(text: unknown): string {
  const bytes = [...String(text)].map((sign) => sign.charCodeAt(0));
  if (bytes.some((byte) => byte > 255))
    throw new Error('btoa берёт только латиницу. Для русского текста: btoa(unescape(encodeURIComponent(text)))');
  let out = '';
  for (let at = 0; at < bytes.length; at += 3) {
    const [first, second = 0, third = 0] = bytes.slice(at, at + 3);
    const bits = (first << 16) | (second << 8) | third;
    // One byte left over fills two places and two bytes fill three: "M" becomes "TQ==".
    for (let place = 0; place < 4; place++) out += place > bytes.length - at ? '=' : SIGNS[(bits >> (18 - place * 6)) & 63];
  }
  return out;
}

export function atob(text: unknown): string {
  const signs = String(text).replace(/[\s=]/g, '');
  if (/[^\w+/]|_/.test(signs)) throw new Error('Это не base64');
  let [out, bits, count] = ['', 0, 0];
  for (const sign of signs) {
    // At most 6 unwritten bits wait for the next 6, so 16 bits are enough.
    bits = ((bits << 6) | SIGNS.indexOf(sign)) & 0xffff;
    count += 6;
    if (count >= 8) out += String.fromCharCode((bits >> (count -= 8)) & 255);
  }
  return out;
}
