import { MOST_PIXELS } from '#common/pictures';

/** The service knows only the size that a video's file tells. Recordings of a screen may grow beyond it, up to this many pixels. */
const MOST_GROWN = 10_000_000;

const told = new WeakMap<HTMLVideoElement, number>();
/** The addresses of videos whose frames are much larger than their files say. */
const large = new Set<string>();

/** Takes the source away from such a video: its frames would fill the memory of everybody who sees it. */
function guard({ type, target }: Event): void {
  if (!(target instanceof HTMLVideoElement) || target.srcObject) return;
  const source = target.currentSrc;
  const pixels = target.videoWidth * target.videoHeight;
  if (type === 'loadstart') told.delete(target);
  if (type === 'loadedmetadata') told.set(target, pixels);
  if (pixels > Math.min(MOST_PIXELS, Math.max(MOST_GROWN, 4 * (told.get(target) ?? pixels)))) large.add(source);
  if (!large.has(source)) return;
  target.removeAttribute('src');
  target.load();
}

for (const name of ['loadstart', 'loadedmetadata', 'resize']) document.addEventListener(name, guard, true);
