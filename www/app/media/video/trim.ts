import { endingOf, plainType } from '../recording/mime';
import { openVideo } from './open';
import { drawnType, reencode, sizeWithin } from './reencode';

const TYPES = ['video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus', 'video/webm', 'video/mp4'];
const MAX_SIDE = 1920;
const SEEK_MS = 3000;

/** Moves the video to a time. If that takes too long, it goes on from where it is. */
const seek = (video: HTMLVideoElement, time: number): Promise<void> =>
  new Promise((resolve) => {
    video.addEventListener('seeked', () => resolve(), { once: true });
    setTimeout(resolve, SEEK_MS);
    video.currentTime = time;
  });

/** Keeps the part of a video between two times, in seconds. Errors have a text for the user. */
export async function trimVideo(
  file: File,
  start: number,
  end: number,
  onProgress?: ((fraction: number) => void) | null,
  signal?: AbortSignal,
): Promise<File> {
  const type = drawnType(TYPES);
  if (!type) throw new Error('Обрезка видео не поддерживается на этом устройстве');
  const life = new AbortController();
  const all = AbortSignal.any(signal ? [signal, life.signal] : [life.signal]);
  try {
    const video = await openVideo(file, all);
    const [w, h] = sizeWithin(video.videoWidth, video.videoHeight, MAX_SIDE);
    const videoBits = Math.min(4_000_000, Math.max(1_500_000, w * h * 3));
    await seek(video, start);
    const onTime = (seconds: number) => onProgress?.(Math.min(1, Math.max(0, (seconds - start) / Math.max(0.1, end - start))));
    const encoding = { type, maxSide: MAX_SIDE, videoBits, audioBits: 128_000, slice: 500, until: end, onTime };
    const cut = await reencode(video, encoding, all);
    onProgress?.(1);
    const name = (file.name || 'video').replace(/\.\w+$/, '');
    return new File([cut], `${name}-cut.${endingOf(cut)}`, { type: plainType(type) });
  } finally {
    life.abort();
  }
}
