import { h, html } from './html';
import { liveRegion } from './overlays';

/** Has a screen reader say what others see by themselves: how many were found, what came or went. */
export function say(text: string): void {
  const line = h(html`<p class="unseen">${text}</p>`);
  liveRegion().append(line);
  // By then it has been read out. Left there, it would be found again in the middle of the page.
  setTimeout(() => line.remove(), 3000);
}
