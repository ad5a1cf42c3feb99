import { openVideo } from './open';
import { drawnType, reencode } from './reencode';

const TYPES = ['video/webm;codecs=vp8,opus', 'video/webm;codecs=vp9,opus', 'video/webm', 'video/mp4'];

/** If the last picture came this many seconds before the end, the video got stuck. */
const STANDS = 1;

export interface CompressOptions {
  /** The longer side in pixels. */
  maxSide?: number;
  /** Video bits per second. */
  bitrate?: number;
  /** Smaller files stay as they are, unless their sides are too long. */
  minSize?: number;
  /** In seconds. Compressing takes as long as the video plays. */
  maxDuration?: number;
  signal?: AbortSignal;
}

/** Makes a video smaller. Returns null when that isn't possible, isn't needed or gains nothing. */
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
