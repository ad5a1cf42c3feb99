import { MOST_PIXELS } from '#common/pictures';

/** The addresses of videos whose frames are much larger than their files say. */
const large = new Set<string>();

/** Takes the source away from such a video: its frames would fill the memory of everybody who sees it. */
function guard({ target }: Event): void {
  if (!(target instanceof HTMLVideoElement) || target.srcObject) return;
  const source = target.currentSrc;
  if (target.videoWidth * target.videoHeight > MOST_PIXELS) large.add(source);
  if (!large.has(source)) return;
  target.removeAttribute('src');
  target.load();
}

for (const name of ['loadstart', 'loadedmetadata', 'resize']) document.addEventListener(name, guard, true);
