import { collected, streamed } from './streams';

/** The most bytes that one archive may unpack to: a few kilobytes can hold gigabytes of zeros. */
export const MOST_BYTES = 256 * 1024 * 1024;

/** Unpacks a raw DEFLATE stream. Fails if it is damaged or too large. */
export const inflateRaw = (data: Uint8Array<ArrayBuffer>, most = MOST_BYTES): Promise<Uint8Array<ArrayBuffer>> =>
  collected(streamed(data).pipeThrough(new DecompressionStream('deflate-raw')), most);
