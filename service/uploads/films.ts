import type { FileHandle } from 'node:fs/promises';
import { setImmediate as pause } from 'node:timers/promises';
import { partCounter, type Size } from '#common/pictures';
import { vp8Sizes, vp9Sizes } from './vpx';

/**
 * Reads the size of videos from their headers, wherever these are in the file. A browser allocates that much before it shows
 * anything.
 */

/** The longest `moov` box of an MP4. */
const LONGEST = 16 << 20;

const larger = (one: Size | undefined, w: number, h: number): Size => ({ w: Math.max(one?.w ?? 0, w), h: Math.max(one?.h ?? 0, h) });

async function read(file: FileHandle, at: number, length: number): Promise<Buffer> {
  const part = Buffer.alloc(length);
  const { bytesRead } = await file.read(part, 0, length, at);
  return part.subarray(0, bytesRead);
}

/** Boxes of an MP4 that contain others, with the bytes before these. */
const HOLDERS: Record<string, number> = { trak: 0, mdia: 0, minf: 0, stbl: 0, stsd: 8 };

function sizeInBoxes(bytes: Buffer, count: () => void): Size | undefined {
  let found: Size | undefined;
  for (let at = 0; at + 8 <= bytes.length; ) {
    count();
    const length = bytes.readUInt32BE(at) || bytes.length - at;
    if (length < 8) break;
    const kind = bytes.toString('latin1', at + 4, at + 8);
    const box = bytes.subarray(at, at + length);
    if (Object.hasOwn(HOLDERS, kind)) {
      const inner = sizeInBoxes(box.subarray(8 + HOLDERS[kind]), count);
      if (inner) found = larger(found, inner.w, inner.h);
    } else if (kind === 'tkhd') found = larger(found, box.readUInt16BE(box.length - 8), box.readUInt16BE(box.length - 4));
    // Descriptions of video tracks begin with a codec. Those of sound tracks have other data at this place.
    else if (/^(?:avc|hvc|hev|vp0|av01|mp4v|s263|dvh)/.test(kind)) found = larger(found, box.readUInt16BE(32), box.readUInt16BE(34));
    at += length;
  }
  return found;
}

async function boxedSize(file: FileHandle, size: number): Promise<Size | undefined> {
  const count = partCounter();
  for (let at = 0; at + 8 <= size; ) {
    count();
    const head = await read(file, at, 16);
    const short = head.readUInt32BE(0);
    const length = short === 1 ? Number(head.readBigUInt64BE(8)) : short || size - at;
    if (length < 8) return undefined;
    if (head.toString('latin1', 4, 8) === 'moov')
      return length <= LONGEST ? sizeInBoxes((await read(file, at, length)).subarray(short === 1 ? 16 : 8), count) : undefined;
    at += length;
  }
  return undefined;
}

const [SEGMENT, TRACKS, TRACK, VIDEO, WIDTH, HEIGHT] = [0x18538067, 0x1654ae6b, 0xae, 0xe0, 0xb0, 0xba];
const [NUMBER, CLUSTER, GROUP, BLOCK, SIMPLE_BLOCK] = [0xd7, 0x1f43b675, 0xa0, 0xa1, 0xa3];
/** How much of a WebM is searched for frames that are larger than its header says. Stickers and avatars are much smaller. */
const SEARCHED = 32 << 20;
/** So many elements are read before other requests have their turn. */
const AT_ONCE = 5000;

/** A number whose first byte tells its length, as at the beginning of a block. */
function elementNumber(bytes: Buffer, at: number): { number: number; end: number } {
  const length = Math.clz32(bytes[at]) - 23;
  const end = at + length;
  return { number: length > 4 || end > bytes.length ? 0 : bytes.readUIntBE(at, length) & (2 ** (7 * length) - 1), end };
}

/** The id and length of a WebM element, and where its content begins. An unknown length counts as infinite. */
function elementAt(bytes: Buffer, at: number): { name: number; start: number; length: number } | undefined {
  const named = Math.clz32(bytes[at]) - 23;
  const counted = Math.clz32(bytes[at + named]) - 23;
  if (named > 4 || counted > 8 || at + named + counted > bytes.length) return undefined;
  let length = bytes[at + named] & (0xff >> counted);
  let endless = length === 0xff >> counted;
  for (let next = 1; next < counted; next++) {
    const sign = bytes[at + named + next];
    endless &&= sign === 0xff;
    length = length * 256 + sign;
  }
  return { name: bytes.readUIntBE(at, named), start: at + named + counted, length: endless ? Number.POSITIVE_INFINITY : length };
}

function sizeInTracks(bytes: Buffer, count: () => void): Size | undefined {
  let found: Size | undefined;
  for (let at = 0; at < bytes.length; ) {
    count();
    const element = elementAt(bytes, at);
    if (!element) break;
    const { name, start, length } = element;
    const inside = bytes.subarray(start, start + length);
    if (name === TRACK || name === VIDEO) {
      const inner = sizeInTracks(inside, count);
      if (inner) found = larger(found, inner.w, inner.h);
    } else if (name === WIDTH) found = larger(found, inside.readUIntBE(0, Math.min(length, 6)), 0);
    else if (name === HEIGHT) found = larger(found, 0, inside.readUIntBE(0, Math.min(length, 6)));
    at = start + length;
  }
  return found;
}

/** How the frames of the video tracks are read, by the number of the track. */
function framesIn(tracks: Buffer): Map<number, (block: Buffer) => Size[]> {
  const found = new Map<number, (block: Buffer) => Size[]>();
  for (let at = 0; at < tracks.length; ) {
    const track = elementAt(tracks, at);
    if (!track) break;
    const inside = tracks.subarray(track.start, track.start + track.length);
    for (let next = 0; next < inside.length; ) {
      const element = elementAt(inside, next);
      if (!element) break;
      const { name, start, length } = element;
      if (name === NUMBER) {
        const number = inside.readUIntBE(start, Math.min(length, 6));
        if (inside.includes('V_VP9')) found.set(number, vp9Sizes);
        else if (inside.includes('V_VP8')) found.set(number, vp8Sizes);
      }
      next = start + length;
    }
    at = track.start + track.length;
  }
  return found;
}

/** The largest frame in the clusters of a WebM. Other requests are answered in between. */
async function sizeInClusters(bytes: Buffer, frames: ReturnType<typeof framesIn>): Promise<Size | undefined> {
  let found: Size | undefined;
  for (let at = 0, parts = 1; at < bytes.length; parts++) {
    if (parts % AT_ONCE === 0) await pause();
    const element = elementAt(bytes, at);
    if (!element) break;
    const { name, start, length } = element;
    const track = name === BLOCK || name === SIMPLE_BLOCK ? elementNumber(bytes, start) : undefined;
    const sizesOf = track && frames.get(track.number);
    // After the number of the track stand a time and some flags, three bytes in all. The last block may be cut off.
    if (sizesOf && start + length <= bytes.length)
      for (const { w, h } of sizesOf(bytes.subarray(track.end + 3, start + length))) found = larger(found, w, h);
    at = start + (name === CLUSTER || name === GROUP ? 0 : length);
  }
  return found;
}

async function webmSize(file: FileHandle, size: number): Promise<Size | undefined> {
  const count = partCounter();
  for (let at = 0; at < size; ) {
    count();
    const element = elementAt(await read(file, at, 12), 0);
    if (!element) return undefined;
    const { name, start, length } = element;
    if (name === TRACKS) {
      if (length > LONGEST) return undefined;
      const tracks = await read(file, at + start, length);
      const told = sizeInTracks(tracks, count);
      const rest = await read(file, at + start + length, Math.min(size - at - start - length, SEARCHED));
      const largest = told && (await sizeInClusters(rest, framesIn(tracks)));
      return largest ? larger(told, largest.w, largest.h) : told;
    }
    at += start + (name === SEGMENT ? 0 : length);
  }
  return undefined;
}

/** The size of the largest picture in a video. Undefined if the file doesn't say it. */
export async function filmSize(file: FileHandle): Promise<Size | undefined> {
  const { size } = await file.stat();
  const begin = await read(file, 0, 12);
  try {
    const isWebm = begin.length === 12 && begin.readUInt32BE(0) === 0x1a45dfa3;
    const found = await (isWebm ? webmSize(file, size) : boxedSize(file, size));
    return found && found.w * found.h ? found : undefined;
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}
