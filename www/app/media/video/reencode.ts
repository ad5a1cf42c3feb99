import { ignore } from '#core/async';
import { pickMime, plainType } from '../recording/mime';
import { seekable } from '../recording/webm';

const FRAMES_PER_SECOND = 30;
const CHECK_MS = 100;
/** A video that doesn't move on for so long never will. */
const STUCK_MS = 15_000;
/** How long a recorder may take to write its first piece, while its encoders are being loaded. */
const FIRST_MS = 4000;

export interface Encoding {
  type: string;
  /** Pixels of the longer side, at most. */
  maxSide: number;
  /** Bits a second. */
  videoBits: number;
  audioBits: number;
  /** How often the recorder hands over what it has, in ms. */
  slice: number;
  /** Where to stop, in seconds; at the end of the video when not given. */
  until?: number;
  /** Gives up once the result is as large as this. */
  tooLarge?: number;
  /**
   * The original would serve as well. It does when the sound can't be had, and when the page is hidden, which then draws
   * nothing; otherwise the video goes on without a sound, and once the page is seen again.
   */
  optional?: boolean;
  onTime(seconds: number): void;
}

/** The first type in which the browser can record what is drawn; empty when there is none. */
export const drawnType = (types: readonly string[]): string => ('captureStream' in HTMLCanvasElement.prototype ? pickMime(types) : '');

/** The size of the result. Encoders want even sides. */
export function sizeWithin(w: number, h: number, maxSide: number): [w: number, h: number] {
  const factor = Math.min(1, maxSide / Math.max(w, h)) / 2;
  return [2 * Math.round(w * factor), 2 * Math.round(h * factor)];
}

/** Leads the sound of the video away from the loudspeaker. Answers nothing where it can't be had. */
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

/**
 * Plays a video from where it stands and records what it shows and sounds like, which takes as long as it plays. Everything
 * that this starts ends with the signal.
 */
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
      // Stopped before its first piece, a recorder gives an empty file.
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

    // While the video waits for its next pictures, or for a busy device, nothing is recorded: it would get longer.
    const rest = () => recorder.state === 'recording' && recorder.pause();
    const goOn = () => {
      if (recorder.state !== 'paused') return;
      recorder.resume();
      // The recorder takes only what is drawn while it runs.
      draw();
    };
    video.addEventListener('waiting', rest, { signal });
    video.addEventListener('playing', goOn, { signal });

    const follow = () => {
      // When the page is hidden just as the video begins, the browser breaks `play` off: the work goes on when the page is back.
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
