import { mediaBlobUrl } from '#core/address';
import { ignore } from '#core/async';
import { bus } from '#core/bus';

/** Players set `__wantPlay` on an element that was asked to play before its source could. */
type Media = (HTMLImageElement | HTMLMediaElement) & { __wantPlay?: boolean };

const tried = new WeakSet<Media>();

/** If an element fails to load its file, it gets a local copy, once. */
export function attachMediaFallback(element: Media): void {
  const source = element.currentSrc || element.src;
  if (!source || /^(blob|data):/.test(source) || tried.has(element)) return;
  tried.add(element);
  const fragment = source.includes('#') ? source.slice(source.indexOf('#')) : '';
  mediaBlobUrl(source).then(
    (copy) => {
      // The element may show another file by now.
      if ((element.currentSrc || element.src) !== source) return;
      element.src = copy + fragment;
      if (element.__wantPlay && element instanceof HTMLMediaElement) element.play().catch(ignore);
    },
    () => {},
  );
}

/** Hides a picture without `alt` that failed to load: browsers would draw a broken image. */
function hide(picture: HTMLImageElement): void {
  picture.style.visibility = 'hidden';
  picture.addEventListener('load', () => picture.style.removeProperty('visibility'), { once: true });
}

/** What failed to load since the last connection. */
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
    // Emoji without a picture keep their character. Media that open only once (`data-once`) must not be copied.
    if (target instanceof HTMLElement && (target.dataset.ae || 'once' in target.dataset)) return;
    if (!(target instanceof HTMLImageElement || target instanceof HTMLMediaElement)) return;
    failed.push(new WeakRef(target));
    attachMediaFallback(target);
  },
  true,
);
