/** Reads the size of pictures from their bytes, in the same way on client and service. */

export interface Size {
  w: number;
  h: number;
}

/** Larger than any photo that phones send. */
export const MOST_PIXELS = 50_000_000;
/** For pictures that show many times in lists: avatars, covers, emoji. */
export const MOST_FACE_PIXELS = 2048 * 2048;

/**
 * Counts the parts of a picture or video. Real files have far fewer than this: reading millions of empty ones would have everybody
 * wait.
 */
export function partCounter(): () => void {
  let left = 10_000;
  return () => {
    if (!left--) throw new RangeError('Too many parts');
  };
}

const view = (bytes: Uint8Array): DataView => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const text = (bytes: Uint8Array, at: number, length: number): string => String.fromCharCode(...bytes.subarray(at, at + length));
const larger = (one: Size, other: Size): Size => ({ w: Math.max(one.w, other.w), h: Math.max(one.h, other.h) });

/** Whether the EXIF data say that a photo is turned by 90 degrees. */
function liesOnSide(exif: Uint8Array): boolean {
  if (text(exif, 0, 4) !== 'Exif') return false;
  const tiff = view(exif.subarray(6));
  const little = text(exif, 6, 2) === 'II';
  const start = tiff.getUint32(4, little);
  const ORIENTATION = 0x0112;
  for (let at = start + 2, left = tiff.getUint16(start, little); left > 0; left--, at += 12)
    if (tiff.getUint16(at, little) === ORIENTATION) return tiff.getUint16(at + 8, little) >= 5;
  return false;
}

function jpegSize(bytes: Uint8Array): Size | undefined {
  const data = view(bytes);
  const count = partCounter();
  let turned = false;
  for (let at = 2; ; ) {
    count();
    // Anything may lie between two segments, and a marker may begin with several 0xff.
    while (bytes[at] !== 0xff) if (++at >= bytes.length) return undefined;
    while (bytes[at] === 0xff) at++;
    const marker = bytes[at++];
    if (marker === 0xd9 || marker === 0xda || marker === undefined) return undefined;
    // These markers have no segment after them.
    if (marker <= 1 || (marker >= 0xd0 && marker <= 0xd8)) continue;
    if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)) {
      const [h, w] = [data.getUint16(at + 3), data.getUint16(at + 5)];
      return turned ? { w: h, h: w } : { w, h };
    }
    if (marker === 0xe1) {
      try {
        turned ||= liesOnSide(bytes.subarray(at + 2));
      } catch {
        // Damaged EXIF data are ignored.
      }
    }
    at += data.getUint16(at);
  }
}

/** Frames of a GIF can be larger than its header says, and browsers draw them. */
function gifSize(bytes: Uint8Array): Size | undefined {
  const data = view(bytes);
  let size = { w: data.getUint16(6, true), h: data.getUint16(8, true) };
  const colours = (flags: number) => (flags & 0x80 ? 3 << ((flags & 7) + 1) : 0);
  const blocks = (at: number) => {
    while (bytes[at]) at += bytes[at] + 1;
    return at + 1;
  };
  for (let at = 13 + colours(bytes[10]); at < bytes.length; ) {
    const kind = bytes[at];
    if (kind === 0x21) at = blocks(at + 2);
    else if (kind === 0x2c) {
      const [x, y, w, h] = [1, 3, 5, 7].map((place) => data.getUint16(at + place, true));
      size = larger(size, { w: x + w, h: y + h });
      at = blocks(at + 11 + colours(bytes[at + 9]));
    } else break;
  }
  return size;
}

function webpSize(bytes: Uint8Array): Size | undefined {
  const data = view(bytes);
  const u24 = (at: number) => data.getUint16(at, true) | (bytes[at + 2] << 16);
  const count = partCounter();
  let size: Size | undefined;
  for (let at = 12; at + 8 <= bytes.length; at += 8 + data.getUint32(at + 4, true) + (data.getUint32(at + 4, true) & 1)) {
    count();
    const kind = text(bytes, at, 4);
    const start = at + 8;
    let found: Size | undefined;
    if (kind === 'VP8X') found = { w: 1 + u24(start + 4), h: 1 + u24(start + 7) };
    else if (kind === 'VP8 ') found = { w: data.getUint16(start + 6, true) & 0x3fff, h: data.getUint16(start + 8, true) & 0x3fff };
    else if (kind === 'VP8L') {
      const bits = data.getUint32(start + 1, true);
      found = { w: 1 + (bits & 0x3fff), h: 1 + ((bits >>> 14) & 0x3fff) };
    } else if (kind === 'ANMF') found = { w: 2 * u24(start) + 1 + u24(start + 6), h: 2 * u24(start + 3) + 1 + u24(start + 9) };
    if (found) size = larger(size ?? found, found);
  }
  return size;
}

/**
 * The size of a picture in a format that all browsers draw; undefined for anything else. Animations need all their bytes, other
 * pictures only the beginning.
 */
export function pictureSize(bytes: Uint8Array): Size | undefined {
  try {
    let size: Size | undefined;
    if (bytes[0] === 0xff && bytes[1] === 0xd8) size = jpegSize(bytes);
    else if (text(bytes, 0, 8) === '\x89PNG\r\n\x1a\n' && text(bytes, 12, 4) === 'IHDR')
      size = { w: view(bytes).getUint32(16), h: view(bytes).getUint32(20) };
    else if (/^GIF8[79]a/.test(text(bytes, 0, 6))) size = gifSize(bytes);
    else if (text(bytes, 0, 2) === 'BM') size = { w: view(bytes).getUint32(18, true), h: Math.abs(view(bytes).getInt32(22, true)) };
    else if (text(bytes, 0, 4) === 'RIFF' && text(bytes, 8, 4) === 'WEBP') size = webpSize(bytes);
    return size && size.w * size.h ? size : undefined;
  } catch (error) {
    // The data end too early, or have too many parts.
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}

/** Whether a picture is small enough to be drawn: a file of a few bytes can unpack to gigabytes. */
export function isDrawable(bytes: Uint8Array, most = MOST_PIXELS): boolean {
  const size = pictureSize(bytes);
  return !!size && size.w * size.h <= most;
}
