import { $$, h, html } from './html';
import { liveRegion, reveal } from './overlays';

/** The toasts on screen, newest last. */
let shown: HTMLElement[] = [];

/** What a field of one line leaves free below the toasts. */
const FREE = 76;

/** The field of the page in front. */
const field = (): HTMLElement | undefined => $$('.page > .composer').at(-1);
const growth = new ResizeObserver(arrange);

/** The newest toast stands lowest, the others on top of it. A field that has grown isn't covered. */
function arrange(): void {
  const heights = shown.map((toast) => toast.offsetHeight + 8);
  let lift = Math.max(0, (field()?.offsetHeight ?? 0) - FREE);
  for (let i = shown.length - 1; i >= 0; i--) {
    shown[i].style.setProperty('--lift', `${lift}px`);
    lift += heights[i];
  }
}

export interface Toast {
  /** Takes the line away before its time. */
  (): void;
  /** Changes its words, for what counts up. */
  say(text: string): void;
}

/** Shows a short status line. */
export function toast(text: string, ms = 2200): Toast {
  const line = h(html`<div class="toast">${text}</div>`);
  const hide = () => {
    clearTimeout(timer);
    if (!shown.includes(line)) return;
    shown = shown.filter((other) => other !== line);
    line.classList.remove('show');
    arrange();
    if (!shown.length) growth.disconnect();
    setTimeout(() => line.remove(), 400);
  };
  const timer = setTimeout(hide, ms);
  // Several failures at once say the same thing once.
  for (const twin of shown.filter((other) => other.textContent === text)) twin.remove();
  shown = [...shown.filter((other) => other.isConnected), line];
  liveRegion().append(line);
  arrange();
  const below = field();
  if (below) growth.observe(below);
  reveal([line]);
  const say = (words: string) => {
    line.textContent = words;
  };
  return Object.assign(hide, { say });
}
