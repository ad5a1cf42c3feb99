/*
 * Puts a heart on the page's body, centred on the target's rectangle in the window, and removes it
 * when its CSS animation ends; without motion, nothing is added.
 */
import { h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { isStill } from '#kit/motion';

/** A heart that rises over an element and disappears. */
export function burst(target: HTMLElement): void {
  if (isStill()) return;
  const { left, top, width, height } = target.getBoundingClientRect();
  const heart = h(
    html`<div class="post-burst" style="left:${left + width / 2}px;top:${top + height / 2}px">${icon('heartFill', 100)}</div>`,
  );
  heart.onanimationend = () => heart.remove();
  document.body.append(heart);
}
