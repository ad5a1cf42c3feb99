import { each, h, html } from '#kit/html';
import { appRoot } from '#kit/overlays';
import './celebrate.css';

const PARTICLES = Array.from({ length: 14 }, (_, i) => i);

/** Shows a text over everything for a moment, as after a payment. `big` is for a single emoji. */
export function celebrate(text: string, big = false): void {
  const cheer = h(html`
    <div class="cheer${big && ' big'}" style="--n:${text.length}" aria-hidden="true">
      ${each(PARTICLES, (i) => html`<i style="--i:${i};--d:${1.6 * (80 + (i % 4) * 30)}px"></i>`)}<b>${text}</b>
    </div>`);
  appRoot().append(cheer);
  setTimeout(() => cheer.remove(), 1400);
}
