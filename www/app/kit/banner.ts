import { after } from '#core/async';
import { type Html, h, html } from './html';
import { liveRegion, reveal } from './overlays';

let dismiss = (): void => {};

interface BannerOptions {
  /** For how many ms it stays. */
  lasts?: number;
  /** The content has buttons of its own. */
  many?: boolean;
  /** It went, but not for another notice: after its time, or because the user wiped it away. */
  onGone?(): void;
}

/** Shows a notice at the top edge, in place of the one that is there. The returned function takes it away earlier. */
export function banner(
  content: Html,
  onClick?: (event: MouseEvent) => void,
  { lasts = 4000, many, onGone }: BannerOptions = {},
): () => void {
  dismiss();
  // A banner that leads somewhere can be reached with the keyboard.
  const element = h(
    onClick && !many ? html`<button type="button" class="banner">${content}</button>` : html`<div class="banner">${content}</div>`,
  );
  const life = new AbortController();
  const { signal } = life;
  const hide = () => {
    if (signal.aborted) return;
    life.abort();
    element.classList.remove('show');
    setTimeout(() => element.remove(), 500);
    onGone?.();
  };
  dismiss = () => {
    life.abort();
    element.remove();
  };

  element.addEventListener(
    'click',
    (event) => {
      hide();
      onClick?.(event);
    },
    { signal },
  );
  let from = 0;
  element.addEventListener('touchstart', (event) => (from = event.touches[0].clientY), { signal, passive: true });
  element.addEventListener('touchmove', (event) => from - event.touches[0].clientY > 20 && hide(), { signal, passive: true });
  liveRegion().append(element);
  reveal([element], signal);
  let stop = after(lasts, hide, signal);
  const stay = () => stop();
  const go = () => {
    stop();
    stop = after(lasts, hide, signal);
  };
  element.addEventListener('focus', stay, { signal });
  element.addEventListener('blur', go, { signal });
  element.addEventListener('pointerenter', stay, { signal });
  element.addEventListener('pointerleave', go, { signal });
  return hide;
}
