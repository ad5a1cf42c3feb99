/*
 * Shows a short full-screen thank-you with the given sum and a ring of sparks, then takes it away
 * by itself. The script sets only the positions, colours and times; the movement is left to the
 * stylesheet.
 */
import { coins } from '#common/money';
import { after } from '#core/async';
import { animEmoji } from '#kit/emoji';
import { each, h, html } from '#kit/html';
import { appRoot, reveal } from '#kit/overlays';
import './support.css';

const COLOURS = ['#ff8a1f', '#ffc27a', '#ff5a00'];
/**
 * 18 sparks at steps of 20 degrees make a full circle, the last one at 340. Changing the count
 * means changing the step.
 */
const PARTICLES = Array.from({ length: 18 }, (_, i) => i);

/** Covers the screen with thanks for a moment. */
export function thanks(amount: number): void {
  const layer = h(html`
    <div class="support-thanks" role="status">
      <div class="support-sparks" aria-hidden="true">${each(
        PARTICLES,
        (i) => html`<i style="--at:${i * 20}deg;--c:${COLOURS[i % 3]};--wait:${(i % 3) * 0.08}s"></i>`,
      )}</div>
      ${animEmoji('🧡', 120)}<h2>Спасибо!</h2><p>+${coins(amount)} на развитие Vantiro</p>
    </div>`);
  appRoot().append(layer);
  reveal([layer]);
  after(1900, () => layer.classList.remove('show'));
  // Half a second after `show` is taken off, which leaves time for the layer to disappear before
  // its element goes.
  after(2400, () => layer.remove());
}
