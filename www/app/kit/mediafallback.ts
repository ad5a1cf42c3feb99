import { mediaBlobUrl } from '#core/address';
import { ignore } from '#core/async';
import { bus } from '#core/bus';

/** Players set the mark on an element that was asked to play before its source could. */
type Media = (HTMLImageElement | HTMLMediaElement) & { __wantPlay?: boolean };

const tried = new WeakSet<Media>();

/** Gives an element that failed to load its file a local copy of it, once. */
export function attachMediaFallback(element: Media): void {
  const source = element.currentSrc || element.src;
  if (!source || /^(blob|data):/.test(source) || tried.has(element)) return;
  tried.add(element);
  const fragment = source.includes('#') ? source.slice(source.indexOf('#')) : '';
  mediaBlobUrl(source).then(
    (copy) => {
      // It may show another file by now.
      if ((element.currentSrc || element.src) !== source) return;
      element.src = copy + fragment;
      if (element.__wantPlay && element instanceof HTMLMediaElement) element.play().catch(ignore);
    },
    () => {},
  );
}

/** A picture without words of its own leaves its place empty: better than the browser's sign for something broken. */
function hide(picture: HTMLImageElement): void {
  picture.style.visibility = 'hidden';
  picture.addEventListener('load', () => picture.style.removeProperty('visibility'), { once: true });
}

/** What has failed since there was a connection. Most of it has left the page when there is one again. */
let failed: WeakRef<Media>[] = [];

const isBroken = (element: Media): boolean =>
  element instanceof HTMLImageElement ? element.complete && !element.naturalWidth : !!element.error;

function tryAgain(): void {
  const broken = failed.map((one) => one.deref()).filter((element) => element && isBroken(element));
  failed = [];
  for (const element of broken as Media[]) {
    tried.delete(element);
    element.setAttribute('src', element.getAttribute('src') ?? '');
  }
}
bus.on('resync', tryAgain);
addEventListener('online', tryAgain);

document.addEventListener(
  'error',
  ({ target }) => {
    if (target instanceof HTMLImageElement && !target.alt) hide(target);
    // Nothing is fetched for an emoji without a picture, which keeps its glyph, nor for media that open once: no copy of them may
    // stay.
    if (target instanceof HTMLElement && (target.dataset.ae || 'once' in target.dataset)) return;
    if (!(target instanceof HTMLImageElement || target instanceof HTMLMediaElement)) return;
    failed.push(new WeakRef(target));
    attachMediaFallback(target);
  },
  true,
);
