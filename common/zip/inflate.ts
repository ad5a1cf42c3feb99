import { collected, streamed } from './streams';

/** What the files of one container may unpack to: a few kilobytes can hold gigabytes of zeros. */
export const MOST_BYTES = 256 * 1024 * 1024;

/** Unpacks a bare DEFLATE stream. Fails if it is broken or gives more bytes than allowed. */
export const inflateRaw = (data: Uint8Array<ArrayBuffer>, most = MOST_BYTES): Promise<Uint8Array<ArrayBuffer>> =>
  collected(streamed(data).pipeThrough(new DecompressionStream('deflate-raw')), most);
