import { $$, h, html } from './html';
import { liveRegion, reveal } from './overlays';

/** The toasts on screen, newest last. */
let shown: HTMLElement[] = [];

/** The messages of the open conversation. */
const messages = (): HTMLElement | undefined => $$('.page:not([inert]) > .msgs').at(-1);

/** The lower edge of the lowest banner, or 0. */
const bannersEnd = (): number =>
  Math.max(
    0,
    ...$$('.banner:not([inert])').map(
      (one) => one.offsetTop + one.offsetHeight - (Number.parseFloat(one.style.getPropertyValue('--lift')) || 0),
    ),
  );

/** Places the newest toast nearest to the edge of the window. In a conversation, toasts are at the top, below any banner. */
export function arrangeToasts(): void {
  if (!shown.length) return;
  const list = messages();
  const top = list && Math.max(list.offsetTop, bannersEnd());
  let lift = 0;
  for (const toast of shown.toReversed()) {
    toast.classList.toggle('high', top !== undefined);
    if (top !== undefined) toast.style.setProperty('--top', `${top + 8}px`);
    toast.style.setProperty('--lift', `${top === undefined ? lift : -lift}px`);
    lift += toast.offsetHeight + 8;
  }
}

export interface Toast {
  /** Removes the toast. */
  (): void;
  /** Changes its text. */
  update(text: string): void;
}

/** Shows a short message. */
export function toast(text: string, ms = 2200): Toast {
  const line = h(html`<div class="toast">${text}</div>`);
  const life = new AbortController();
  const hide = () => {
    clearTimeout(timer);
    life.abort();
    if (!shown.includes(line)) return;
    shown = shown.filter((other) => other !== line);
    line.classList.remove('show');
    arrangeToasts();
    setTimeout(() => line.remove(), 400);
  };
  const timer = setTimeout(hide, ms);
  // Several equal errors show as one toast.
  for (const twin of shown.filter((other) => other.textContent === text)) twin.remove();
  shown = [...shown.filter((other) => other.isConnected), line];
  liveRegion().append(line);
  arrangeToasts();
  reveal([line], life.signal);
  const update = (words: string) => {
    line.textContent = words;
  };
  return Object.assign(hide, { update });
}
