import { open } from 'node:fs/promises';

/** What the first and last bytes of a file tell of what it holds: exports of phones say nothing of sizes and lengths. */

const HEAD = 256 * 1024;
/** So much may stand before the size of a photo: notes of its phone, and whatever else. */
const LONG_HEAD = 16 * 1024 * 1024;
const TAIL = 64 * 1024;

interface Size {
  w: number;
  h: number;
}

/** The markers after which a JPEG tells its size, and one that turns it on its side. */
const isFrame = (marker: number): boolean => marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
const ORIENTATION = 0x0112;

/** Photos of phones often lie on their side and say so. */
function liesOnSide(exif: Buffer): boolean {
  if (exif.toString('latin1', 0, 4) !== 'Exif') return false;
  const tiff = exif.subarray(6);
  const little = tiff.toString('latin1', 0, 2) === 'II';
  const u16 = (at: number) => (little ? tiff.readUInt16LE(at) : tiff.readUInt16BE(at));
  const start = little ? tiff.readUInt32LE(4) : tiff.readUInt32BE(4);
  for (let at = start + 2, left = u16(start); left > 0; left--, at += 12) if (u16(at) === ORIENTATION) return u16(at + 8) >= 5;
  return false;
}

function jpegSize(bytes: Buffer): Size | undefined {
  let turned = false;
  for (let at = 2; bytes[at] === 0xff; at += 2 + bytes.readUInt16BE(at + 2)) {
    const marker = bytes[at + 1];
    if (marker === 0xe1) turned ||= liesOnSide(bytes.subarray(at + 4));
    if (!isFrame(marker)) continue;
    const [h, w] = [bytes.readUInt16BE(at + 5), bytes.readUInt16BE(at + 7)];
    return turned ? { w: h, h: w } : { w, h };
  }
  return undefined;
}

function sizeOf(bytes: Buffer): Size | undefined {
  const begin = bytes.toString('latin1', 0, 16);
  if (begin.startsWith('\xff\xd8')) return jpegSize(bytes);
  if (begin.startsWith('\x89PNG')) return { w: bytes.readUInt32BE(16), h: bytes.readUInt32BE(20) };
  if (begin.startsWith('GIF8')) return { w: bytes.readUInt16LE(6), h: bytes.readUInt16LE(8) };
  if (begin.startsWith('BM')) return { w: bytes.readUInt32LE(18), h: Math.abs(bytes.readInt32LE(22)) };
  // An icon may hold a picture of any size.
  if (begin.startsWith('\0\0\x01\0')) return sizeOf(bytes.subarray(bytes.readUInt32LE(18)));
  if (/^....ftyp(?:avi|hei|mif|msf)/s.test(begin)) {
    // Its parts and thumbnails have sizes, too.
    let largest = { w: 0, h: 0 };
    for (let at = bytes.indexOf('ispe'); at >= 0; at = bytes.indexOf('ispe', at + 4)) {
      const [w, h] = [bytes.readUInt32BE(at + 8), bytes.readUInt32BE(at + 12)];
      if (w * h > largest.w * largest.h) largest = { w, h };
    }
    return largest;
  }
  if (begin.endsWith('WEBPVP8X')) return { w: 1 + bytes.readUIntLE(24, 3), h: 1 + bytes.readUIntLE(27, 3) };
  if (begin.endsWith('WEBPVP8 ')) return { w: bytes.readUInt16LE(26) & 0x3fff, h: bytes.readUInt16LE(28) & 0x3fff };
  if (begin.endsWith('WEBPVP8L')) return { w: 1 + (bytes.readUInt32LE(21) & 0x3fff), h: 1 + ((bytes.readUInt32LE(21) >>> 14) & 0x3fff) };
  return undefined;
}

/** The size of a picture that has been read already. */
export function pictureSize(bytes: Buffer): Partial<Size> {
  try {
    return sizeOf(bytes) ?? {};
  } catch (error) {
    if (error instanceof RangeError) return {};
    throw error;
  }
}

/** Opus counts 48,000 steps a second, and its last page has their number. */
function lengthOf(head: Buffer, tail: Buffer): number | undefined {
  const page = tail.lastIndexOf('OggS');
  if (page < 0 || !head.subarray(0, 64).includes('OpusHead')) return undefined;
  return Math.round(Number(tail.readBigInt64LE(page + 6)) / 48_000);
}

/** The size of a picture, or the length of a recording, as far as the file tells. */
export async function measure(path: string): Promise<Partial<Size> & { duration?: number }> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const read = async (length: number, atEnd = false) => {
      const part = Buffer.alloc(Math.min(size, length));
      await file.read(part, 0, part.length, atEnd ? size - part.length : 0);
      return part;
    };
    const head = await read(HEAD);
    let found = pictureSize(head);
    if (!found.w && head[0] === 0xff && size > HEAD) found = pictureSize(await read(LONG_HEAD));
    return { ...found, duration: lengthOf(head, await read(TAIL, true)) };
  } catch (error) {
    // The recording ends before it says how long it is.
    if (error instanceof RangeError) return {};
    throw error;
  } finally {
    await file.close();
  }
}
