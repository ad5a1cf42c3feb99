import { after } from '#core/async';
import { type Html, h, html } from './html';
import { liveRegion, reveal } from './overlays';
import { changed } from './resting';
import { arrangeToasts } from './toast';

let dismiss = (): void => {};
/** The banner that waits for an answer. */
let asking: HTMLElement | undefined;

interface BannerOptions {
  /** How long it stays, in ms. */
  lasts?: number;
  /** The content has buttons, and stays until one of them was pressed. Other banners show below it. */
  asks?: boolean;
  /** Screen readers skip it, as when many come at once. */
  unheard?: boolean;
  /** Called when the banner's time is over or the user swipes it away, but not when another banner replaces it. */
  onGone?(): void;
}

export interface Banner {
  /** Removes the banner. */
  (): void;
  readonly el: HTMLElement;
}

/** Shows a notice at the top edge. It replaces the one before. */
export function banner(
  content: Html,
  onClick?: (event: MouseEvent) => void,
  { lasts = 4000, asks, unheard, onGone }: BannerOptions = {},
): Banner {
  dismiss();
  const element = h(
    onClick && !asks ? html`<button type="button" class="banner">${content}</button>` : html`<div class="banner">${content}</div>`,
  );
  if (unheard) element.ariaLive = 'off';
  const life = new AbortController();
  const { signal } = life;
  const hide = () => {
    if (signal.aborted) return;
    life.abort();
    element.classList.remove('show');
    element.inert = true;
    arrangeToasts();
    setTimeout(() => element.remove(), 500);
    onGone?.();
  };
  if (asks) {
    asking?.remove();
    asking = element;
  } else {
    dismiss = () => {
      life.abort();
      element.remove();
    };
    if (asking?.isConnected && !asking.inert) element.style.setProperty('--lift', `${-asking.offsetHeight - 8}px`);
  }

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
  arrangeToasts();
  changed(element);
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
  return Object.assign(hide, { el: element });
}
