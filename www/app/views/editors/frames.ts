/*
 * Draws a row of still frames from a video, as the background of the trimming track. It opens the
 * file in a video element of its own, so seeking here doesn't disturb the one on screen. The
 * frames are taken one after another, since one element can only be at one place at a time. Each
 * wait has a time limit, so a stubborn video delays the row but can't stall it.
 */
import { openVideo } from '#media/video/open';

const COUNT = 8;
const [WIDTH, HEIGHT] = [96, 64];
const FIRST_MS = 4000;
const NEXT_MS = 1500;

/** Waits for an event, at most `ms`. */
const soon = (video: HTMLVideoElement, event: string, ms: number): Promise<void> =>
  new Promise((done) => {
    // Whichever comes second, event or timer, has no effect: a promise settles once.
    video.addEventListener(event, () => done(), { once: true });
    setTimeout(done, ms);
  });

/** Fills the track with frames of the video. Those that can't be drawn stay blank. */
export async function drawFrames(line: HTMLElement, file: File, signal: AbortSignal): Promise<void> {
  const canvases = Array.from({ length: COUNT }, () => Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT }));
  line.append(...canvases);
  // Lets go of the video when the row is finished, even though the caller's signal lives on.
  const life = new AbortController();
  const video = await openVideo(file, AbortSignal.any([signal, life.signal]));
  video.muted = true;
  if (video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) await soon(video, 'loadeddata', FIRST_MS);
  const { duration, videoWidth, videoHeight } = video;
  // The larger factor fills the tile and cuts off the rest. 1920 × 1080 becomes about 114 × 64, so
  // some 9 pixels are lost on either side.
  const factor = Math.max(WIDTH / videoWidth, HEIGHT / videoHeight);
  const [w, h] = [videoWidth * factor, videoHeight * factor];
  for (const [i, canvas] of canvases.entries()) {
    if (signal.aborted) return;
    // Listening starts before the seek, so the event can't be missed.
    const there = soon(video, 'seeked', NEXT_MS);
    // The middle of each eighth: 0.5, 1.5 and so on up to 7.5 s in a video of 8 s. The limit
    // matters only below 0.8 s, where the last place would come too close to the end.
    video.currentTime = Math.min(duration - 0.05, ((i + 0.5) * duration) / COUNT);
    await there;
    canvas.getContext('2d')!.drawImage(video, (WIDTH - w) / 2, (HEIGHT - h) / 2, w, h);
  }
  life.abort();
}
