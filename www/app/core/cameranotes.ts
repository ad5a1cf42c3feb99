import { type Bytes, bytesOf, filmWithoutNotes, nameAt } from './filmnotes';

const isPng = (bytes: Bytes): boolean => nameAt(bytes, 1) === 'PNG\r';
const isWebp = (bytes: Bytes): boolean => nameAt(bytes, 0) === 'RIFF' && nameAt(bytes, 8) === 'WEBP';
const isJpeg = (bytes: Bytes): boolean => bytes[0] === 0xff && bytes[1] === 0xd8;
const isGif = (bytes: Bytes): boolean => nameAt(bytes, 0) === 'GIF8';

/** Whether every browser can show the picture. Goes by its first bytes, not by its name. */
export const isCommon = async (file: Blob): Promise<boolean> => {
  const head = await bytesOf(file.slice(0, 12));
  return [isJpeg, isPng, isWebp, isGif].some((is) => is(head));
};

/** Whether the picture is animated. Drawn on a canvas, it would stand still. */
export async function isMoving(file: Blob): Promise<boolean> {
  const bytes = await bytesOf(file);
  if (isWebp(bytes)) return chunksOf(bytes, 12, true).some(({ name }) => name === 'ANIM');
  return isGif(bytes) || (isPng(bytes) && chunksOf(bytes, 8).some(({ name }) => name === 'acTL'));
}

/**
 * The same picture or film without the notes of cameras and editors: where and when it was taken, by whom and with what. A photo keeps
 * its orientation.
 */
export async function withoutNotes(file: Blob): Promise<Blob> {
  const { type } = file;
  try {
    if (/^video\/(mp4|quicktime|x-m4v|3gpp)/.test(type)) return new Blob(await filmWithoutNotes(file), { type });
    if (!type.startsWith('image/')) return file;
    const bytes = await bytesOf(file);
    const clean = [[isJpeg, jpeg] as const, [isPng, png] as const, [isWebp, webp] as const, [isGif, gif] as const].find(([is]) =>
      is(bytes),
    )?.[1];
    return clean ? new Blob(clean(bytes), { type }) : file;
  } catch (error) {
    // The file can't be read. The upload will report it.
    if (error instanceof DOMException) return file;
    throw error;
  }
}

/** Whether a photo is turned by its EXIF data alone, which not every program reads. */
export async function isTurnedByNote(photo: Blob): Promise<boolean> {
  const head = await bytesOf((await withoutNotes(photo)).slice(0, 12));
  return isJpeg(head) && nameAt(head, 6) === 'Exif';
}

const UPRIGHT = 1;

/** The orientation in EXIF data. */
function turnOf(notes: Bytes): number {
  const view = new DataView(notes.buffer, notes.byteOffset, notes.length);
  const has = (at: number) => at + 12 <= notes.length;
  if (!has(0)) return UPRIGHT;
  const little = view.getUint16(0) === 0x4949;
  const list = view.getUint32(4, little);
  for (let at = list + 2; has(at) && at < list + 2 + 12 * view.getUint16(list, little); at += 12) {
    if (view.getUint16(at, little) === 0x112) return view.getUint16(at + 8, little);
  }
  return UPRIGHT;
}

/** EXIF data with the orientation alone. */
const turnOnly = (turn: number): number[] => [77, 77, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0, 1, 0, turn, 0, 0, 0, 0, 0, 0];

const isTurned = (turn: number): boolean => turn > UPRIGHT && turn <= 8;

/** Finds the next marker of a JPEG. Within the picture data, 0xff is followed by 0 or by a marker without content. */
function markAfter(bytes: Bytes, from: number): number {
  for (let at = bytes.indexOf(0xff, from); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    const kind = bytes[at + 1];
    if (kind >= 0xc0 && kind < 0xff && !(kind >= 0xd0 && kind <= 0xd8)) return at;
  }
  return bytes.length;
}

const END = 0xd9;

/** A JPEG needs three of its application segments: JFIF, the colour profile (ICC) and Adobe's colour transform. */
const isNote = (bytes: Bytes, mark: number): boolean => {
  const kind = bytes[mark + 1];
  const name = nameAt(bytes, mark + 4);
  const needed = (kind === 0xe0 && name === 'JFIF') || (kind === 0xe2 && name === 'ICC_') || (kind === 0xee && name === 'Adob');
  return kind === 0xfe || (kind >= 0xe0 && kind <= 0xef && !needed);
};

function jpeg(bytes: Bytes): BlobPart[] {
  const parts: BlobPart[] = [];
  let turn = UPRIGHT;
  for (let at = 2; at < bytes.length; ) {
    const mark = markAfter(bytes, at);
    parts.push(bytes.subarray(at, mark));
    // Behind the end, phones append more pictures and films with notes of their own.
    if (bytes[mark + 1] === END) {
      parts.push(bytes.subarray(mark, mark + 2));
      break;
    }
    at = mark + 2 + ((bytes[mark + 2] << 8) | bytes[mark + 3]);
    if (!isNote(bytes, mark)) parts.push(bytes.subarray(mark, at));
    else if (nameAt(bytes, mark + 4) === 'Exif') turn = turnOf(bytes.subarray(mark + 10, at));
  }
  const turned = [0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, ...turnOnly(turn)];
  return [bytes.subarray(0, 2), ...(isTurned(turn) ? [new Uint8Array(turned)] : []), ...parts];
}

interface Chunk {
  name: string;
  content: Bytes;
  whole: Bytes;
}

/** The chunks of a PNG, or with `riff` of a WebP, where the length follows the name. */
function chunksOf(bytes: Bytes, from: number, riff = false): Chunk[] {
  const view = new DataView(bytes.buffer);
  const chunks: Chunk[] = [];
  for (let at = from; at + 8 <= bytes.length; ) {
    const size = view.getUint32(riff ? at + 4 : at, riff);
    const end = at + 8 + (riff ? size + (size % 2) : size + 4);
    chunks.push({
      name: nameAt(bytes, riff ? at : at + 4),
      content: bytes.subarray(at + 8, at + 8 + size),
      whole: bytes.subarray(at, end),
    });
    at = end;
  }
  return chunks;
}

const PNG_NEEDS = /^([A-Z]...|tRNS|iCCP|sRGB|gAMA|cHRM|cICP|mDCV|cLLI|sBIT|bKGD|pHYs|acTL|fcTL|fdAT)$/;

function png(bytes: Bytes): BlobPart[] {
  const chunks = chunksOf(bytes, 8);
  const notes = chunks.find(({ name }) => name === 'eXIf');
  const turn = notes ? turnOf(notes.content) : UPRIGHT;
  const end = chunks.findIndex(({ name }) => name === 'IEND') + 1;
  const [header, ...rest] = chunks.slice(0, end || undefined).filter(({ name }) => PNG_NEEDS.test(name));
  if (!header) return [bytes];
  const turned: BlobPart[] = [];
  if (isTurned(turn)) {
    const named = new Uint8Array([101, 88, 73, 102, ...turnOnly(turn)]);
    turned.push(new Uint8Array([0, 0, 0, named.length - 4]), named, checksum(named));
  }
  return [bytes.subarray(0, 8), header.whole, ...turned, ...rest.map(({ whole }) => whole)];
}

/** The CRC of a PNG chunk. */
function checksum(bytes: Bytes): Bytes {
  let sum = -1;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 && 0xedb88320);
  }
  const four = new Uint8Array(4);
  new DataView(four.buffer).setUint32(0, ~sum);
  return four;
}

const WEBP_NEEDS = /^(VP8[ LX]|ICCP|ANIM|ANMF|ALPH)$/;
const HAS_EXIF = 8;
const HAS_XMP = 4;

function webp(bytes: Bytes): BlobPart[] {
  const chunks = chunksOf(bytes, 12, true);
  const notes = chunks.find(({ name }) => name === 'EXIF');
  const turn = notes ? turnOf(notes.content) : UPRIGHT;
  const kept = chunks.filter(({ name }) => WEBP_NEEDS.test(name)).map(({ whole }) => whole.slice());
  if (isTurned(turn)) kept.push(new Uint8Array([69, 88, 73, 70, 26, 0, 0, 0, ...turnOnly(turn)]));
  if (chunks[0]?.name === 'VP8X') kept[0][8] = (kept[0][8] & ~(HAS_EXIF | HAS_XMP)) | (isTurned(turn) ? HAS_EXIF : 0);
  const head = bytes.slice(0, 12);
  new DataView(head.buffer).setUint32(
    4,
    kept.reduce((sum, { length }) => sum + length, 4),
    true,
  );
  return [head, ...kept];
}

/** A GIF needs three application extensions: NETSCAPE and ANIMEXTS say how often it repeats, ICCRGB has its colours. */
const GIF_NEEDS = /^(NETS|ANIM|ICCR)$/;

function gif(bytes: Bytes): BlobPart[] {
  const coloursOf = (flags: number) => (flags & 0x80 ? 6 << (flags & 7) : 0);
  const parts: BlobPart[] = [];
  let from = 0;
  let at = 13 + coloursOf(bytes[10]);
  while (bytes[at] === 0x21 || bytes[at] === 0x2c) {
    const start = at;
    const kind = bytes[at] === 0x21 && bytes[at + 1];
    const isNote = kind === 0xfe || (kind === 0xff && !GIF_NEEDS.test(nameAt(bytes, at + 3)));
    at += kind === false ? 11 + coloursOf(bytes[at + 9]) : 2;
    while (bytes[at]) at += bytes[at] + 1;
    at++;
    if (!isNote) continue;
    parts.push(bytes.subarray(from, start));
    from = at;
  }
  return [...parts, bytes.subarray(from, at + 1)];
}
