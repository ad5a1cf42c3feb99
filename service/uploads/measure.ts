import { type FileHandle, open } from 'node:fs/promises';
import { atMost } from '#common/atmost';
import { pictureSize, type Size } from '#common/pictures';
import { filmSize } from './films';

/** Reads sizes and lengths from the files themselves, since clients and exports may not send them. */

const HEAD = 256 * 1024;
/** How much of a picture is read. EXIF data may stand before the size of a photo; animations are needed whole. */
const WHOLE = 32 * 1024 * 1024;
const TAIL = 64 * 1024;
/** Large pictures that are in memory at the same time. */
const fewAtOnce = atMost(2);

/** The length of an Opus recording: the last Ogg page has the number of samples, 48,000 a second. */
function lengthOf(head: Buffer, tail: Buffer): number | undefined {
  const page = tail.lastIndexOf('OggS');
  if (page < 0 || page + 14 > tail.length || !head.subarray(0, 64).includes('OpusHead')) return undefined;
  return Math.round(Number(tail.readBigInt64LE(page + 6)) / 48_000);
}

async function sizeOf(file: FileHandle, size: number, head: Buffer, mime: string): Promise<Size | undefined> {
  if (mime.startsWith('video/')) return filmSize(file);
  const moves = /^(?:GIF8|RIFF)/.test(head.toString('latin1', 0, 4));
  if (size <= HEAD || (!moves && head.readUInt16BE() !== 0xffd8)) return pictureSize(head);
  const found = moves ? undefined : pictureSize(head);
  if (found || (moves && size > WHOLE)) return found;
  return fewAtOnce(async () => {
    const all = Buffer.alloc(Math.min(size, WHOLE));
    await file.read(all, 0, all.length, 0);
    return pictureSize(all);
  });
}

/** The size of a picture or video, or the length of a recording, if the file says it. */
export async function measure(path: string, mime = ''): Promise<Partial<Size> & { duration?: number }> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const read = async (length: number, at: number) => {
      const part = Buffer.alloc(Math.min(size, length));
      await file.read(part, 0, part.length, at);
      return part;
    };
    const head = await read(HEAD, 0);
    return { ...(await sizeOf(file, size, head, mime)), duration: lengthOf(head, await read(TAIL, Math.max(0, size - TAIL))) };
  } finally {
    await file.close();
  }
}
