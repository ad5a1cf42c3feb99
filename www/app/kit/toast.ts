import { $$, h, html } from './html';
import { liveRegion, reveal } from './overlays';

/** The toasts on screen, newest last. */
let shown: HTMLElement[] = [];

/** The messages of the open conversation. */
const messages = (): HTMLElement | undefined => $$('.page:not([inert]) > .msgs').at(-1);

/** Places the newest toast nearest to the edge of the window. */
function arrange(): void {
  const top = messages()?.offsetTop;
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
    arrange();
    setTimeout(() => line.remove(), 400);
  };
  const timer = setTimeout(hide, ms);
  // Several equal errors show as one toast.
  for (const twin of shown.filter((other) => other.textContent === text)) twin.remove();
  shown = [...shown.filter((other) => other.isConnected), line];
  liveRegion().append(line);
  arrange();
  reveal([line], life.signal);
  const update = (words: string) => {
    line.textContent = words;
  };
  return Object.assign(hide, { update });
}
