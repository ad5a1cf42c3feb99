import { ignore } from '#core/async';
import { pickMime, plainType } from '../recording/mime';
import { seekable } from '../recording/webm';

const FRAMES_PER_SECOND = 30;
const CHECK_MS = 100;
/** After this time (ms) without progress, a video is given up. */
const STUCK_MS = 15_000;
/** How long a recorder may take to write its first data, in ms. */
const FIRST_MS = 4000;

export interface Encoding {
  type: string;
  /** The longest allowed side in pixels. */
  maxSide: number;
  videoBits: number;
  audioBits: number;
  /** How often the recorder passes on data, in ms. */
  slice: number;
  /** Where to stop, in seconds. By default at the end. */
  until?: number;
  /** Gives up when the result reaches this size. */
  tooLarge?: number;
  /**
   * Set when the original would do as well. Then it gives up without sound, and when the page is hidden, which stops drawing. Otherwise it
   * goes on without sound, and waits until the page is visible.
   */
  optional?: boolean;
  onTime(seconds: number): void;
}

/** The first of these types in which the browser can record a canvas, or "". */
export const drawnType = (types: readonly string[]): string => ('captureStream' in HTMLCanvasElement.prototype ? pickMime(types) : '');

/** The size of the result. Encoders need even sides. */
export function sizeWithin(w: number, h: number, maxSide: number): [w: number, h: number] {
  const factor = Math.min(1, maxSide / Math.max(w, h)) / 2;
  return [2 * Math.round(w * factor), 2 * Math.round(h * factor)];
}

/** The sound of the video, which the user doesn't hear meanwhile. Empty when the browser gives none. */
function soundOf(video: HTMLVideoElement, signal: AbortSignal): MediaStreamTrack[] {
  try {
    const context = new AudioContext();
    signal.addEventListener('abort', () => void context.close().catch(ignore), { once: true });
    const into = context.createMediaStreamDestination();
    context.createMediaElementSource(video).connect(into);
    context.resume().catch(ignore);
    return into.stream.getAudioTracks();
  } catch {
    video.muted = true;
    return [];
  }
}

function atNextFrame(video: HTMLVideoElement, run: () => void): void {
  if ('requestVideoFrameCallback' in HTMLVideoElement.prototype) video.requestVideoFrameCallback(run);
  else requestAnimationFrame(run);
}

/** Plays a video from its present time and records it, which takes as long as it plays. The signal ends everything. */
export function reencode(video: HTMLVideoElement, encoding: Encoding, signal: AbortSignal): Promise<Blob> {
  signal.throwIfAborted();
  const { type, slice, until = Number.POSITIVE_INFINITY, tooLarge = Number.POSITIVE_INFINITY } = encoding;
  const [width, height] = sizeWithin(video.videoWidth, video.videoHeight, encoding.maxSide);
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const pen = canvas.getContext('2d', { alpha: false })!;
  const draw = () => pen.drawImage(video, 0, 0, width, height);
  draw();
  const stream = canvas.captureStream(FRAMES_PER_SECOND);
  const sound = soundOf(video, signal);
  for (const track of sound) stream.addTrack(track);
  const recorder = new MediaRecorder(stream, {
    mimeType: type,
    videoBitsPerSecond: encoding.videoBits,
    audioBitsPerSecond: encoding.audioBits,
  });

  return new Promise((resolve, reject) => {
    const slices: Blob[] = [];
    let size = 0;
    let failed = false;
    let ending = 0;
    const finish = () => {
      clearInterval(check);
      video.pause();
      if (recorder.state === 'inactive') return;
      rest();
      // A recorder that is stopped before its first data gives an empty file.
      ending ||= Date.now();
      if (size || failed || Date.now() - ending > FIRST_MS) return recorder.stop();
      recorder.requestData();
      setTimeout(finish, CHECK_MS / 2);
    };
    const fail = (reason: unknown = new Error('Не удалось воспроизвести видео')) => {
      failed = true;
      reject(reason);
      finish();
    };
    recorder.ondataavailable = ({ data }) => {
      slices.push(data);
      size += data.size;
      if (size >= tooLarge) fail(new Error('Видео не стало меньше'));
    };
    recorder.onerror = () => fail();
    recorder.onstop = () => {
      if (!size) fail();
      else if (!failed) resolve(seekable(new Blob(slices, { type: plainType(type) })));
    };
    video.addEventListener('error', () => fail(), { signal });
    video.addEventListener('ended', finish, { signal });
    signal.addEventListener('abort', () => fail(signal.reason), { once: true });

    // While the video waits for data, the recorder pauses. Otherwise the result would get longer.
    const rest = () => recorder.state === 'recording' && recorder.pause();
    const goOn = () => {
      if (recorder.state !== 'paused') return;
      recorder.resume();
      // The recorder takes only frames that are drawn while it runs.
      draw();
    };
    video.addEventListener('waiting', rest, { signal });
    video.addEventListener('playing', goOn, { signal });

    const follow = () => {
      // If the page is hidden as the video begins, the browser rejects `play`. The work goes on when the page is visible again.
      if (!document.hidden) return void video.play().catch(({ name }: DOMException) => name !== 'AbortError' && fail());
      if (encoding.optional) return fail();
      rest();
      video.pause();
    };
    document.addEventListener('visibilitychange', follow, { signal });

    const next = () => {
      if (recorder.state === 'inactive') return;
      if (video.currentTime >= until) return finish();
      draw();
      encoding.onTime(video.currentTime);
      atNextFrame(video, next);
    };

    let moved = { to: -1, at: Date.now() };
    const check = setInterval(() => {
      const { currentTime } = video;
      if (currentTime >= until) finish();
      else if (currentTime !== moved.to || document.hidden) moved = { to: currentTime, at: Date.now() };
      else if (Date.now() - moved.at > STUCK_MS) fail();
    }, CHECK_MS);

    if (!sound.length && encoding.optional) return fail();
    recorder.start(slice);
    rest();
    atNextFrame(video, next);
    follow();
  });
}
