import { openVideo } from './open';
import { drawnType, reencode } from './reencode';

const TYPES = ['video/webm;codecs=vp8,opus', 'video/webm;codecs=vp9,opus', 'video/webm', 'video/mp4'];

/** Seconds before the end of a video by which its last picture has come. */
const STANDS = 1;

export interface CompressOptions {
  /** Pixels of the longer side. */
  maxSide?: number;
  /** Bits a second for the picture. */
  bitrate?: number;
  /** Smaller files whose sides are short enough stay as they are. */
  minSize?: number;
  /** Seconds: it takes as long as the video plays. */
  maxDuration?: number;
  signal?: AbortSignal;
}

/** Makes a video smaller. Answers null where that can't be done, isn't needed or gains nothing: the original serves then. */
export async function compressVideo(
  file: Blob,
  onProgress?: ((fraction: number) => void) | null,
  { maxSide = 1280, bitrate = 1_500_000, minSize = 6 * 1024 ** 2, maxDuration = 300, signal }: CompressOptions = {},
): Promise<Blob | null> {
  const type = drawnType(TYPES);
  if (!type) return null;
  const life = new AbortController();
  const all = AbortSignal.any(signal ? [signal, life.signal] : [life.signal]);
  try {
    const video = await openVideo(file, all);
    const { videoWidth: w, videoHeight: h, duration } = video;
    if (!(duration <= maxDuration) || (file.size < minSize && Math.max(w, h) <= maxSide)) return null;
    let last = 0;
    const onTime = (seconds: number) => {
      last = seconds;
      onProgress?.(Math.min(1, seconds / duration));
    };
    const encoding = { type, maxSide, videoBits: bitrate, audioBits: 96_000, slice: 1000, tooLarge: file.size, optional: true, onTime };
    const small = await reencode(video, encoding, all);
    // The picture stood still while the sound went on.
    if (duration - last > STANDS) return null;
    onProgress?.(1);
    return small.size && small.size < file.size ? small : null;
  } catch {
    return null;
  } finally {
    life.abort();
  }
}
