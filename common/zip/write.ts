import type { Packed } from './read';
import { collected, streamed } from './streams';

/** A packed file from another archive is written as it is. */
type Content = string | Uint8Array<ArrayBuffer> | Packed;

const VERSION = 20;
const UTF8_NAMES = 0x0800;
const DEFLATE = 8;
/** 1 January 1980, the first date that ZIP has. */
const DATE = 0x0021;

/** Writes a ZIP archive with these files, in this order. */
export async function writeZip(entries: [path: string, content: Content][], mime: string): Promise<Blob> {
  const files: BlobPart[] = [];
  const directory: BlobPart[] = [];
  let offset = 0;
  for (const [path, content] of entries) {
    const name = new TextEncoder().encode(path);
    const { method, data, crc, size } = typeof content === 'object' && 'data' in content ? content : await deflate(content);
    const shared = [u16(VERSION, UTF8_NAMES, method, 0, DATE), u32(crc, data.length, size), u16(name.length, 0)];
    files.push(u32(0x04034b50), ...shared, name, data);
    directory.push(u32(0x02014b50), u16(VERSION), ...shared, u16(0, 0, 0), u32(0, offset), name);
    offset += 30 + name.length + data.length;
  }
  const list = new Blob(directory);
  const end = [u32(0x06054b50), u16(0, 0, entries.length, entries.length), u32(list.size, offset), u16(0)];
  return new Blob([...files, list, ...end], { type: mime });
}

/** Browsers pack into gzip: a header of ten bytes, the data, then the checksum and length, which ZIP needs as well. */
async function deflate(content: string | Uint8Array<ArrayBuffer>): Promise<Packed> {
  const bytes = typeof content === 'string' ? streamed(content).pipeThrough(new TextEncoderStream()) : streamed(content);
  const gzip = await collected(bytes.pipeThrough(new CompressionStream('gzip')));
  const tail = new DataView(gzip.buffer, gzip.length - 8);
  return { method: DEFLATE, data: gzip.subarray(10, -8), crc: tail.getUint32(0, true), size: tail.getUint32(4, true) };
}

const u16 = (...numbers: number[]): BlobPart => littleEndian(numbers, 2);
const u32 = (...numbers: number[]): BlobPart => littleEndian(numbers, 4);

function littleEndian(numbers: number[], width: 2 | 4): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(numbers.length * width);
  for (const [i, number] of numbers.entries()) for (let byte = 0; byte < width; byte++) bytes[i * width + byte] = number >>> (8 * byte);
  return bytes;
}
