import { h, html } from './html';
import { liveRegion } from './overlays';

/** Has screen readers say what others see, such as the number of results. */
export function announce(text: string): void {
  const line = h(html`<p class="unseen">${text}</p>`);
  liveRegion().append(line);
  // The text has been read by then. Left in the page, screen readers would come across it again.
  setTimeout(() => line.remove(), 3000);
}
