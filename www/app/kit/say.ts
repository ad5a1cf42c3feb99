import { h, html } from './html';
import { liveRegion } from './overlays';

/** Has a screen reader say what others see by themselves: how many were found, what came or went. */
export function say(text: string): void {
  const line = h(html`<p class="unseen">${text}</p>`);
  liveRegion().append(line);
  // It was heard by then, and nobody finds it again while reading on.
  setTimeout(() => line.remove(), 3000);
}
