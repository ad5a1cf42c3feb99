import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { h, html } from './html';
import { scale } from './scale';

const KEY = 'side_w';
const USUAL = 380;

/** Sets the width of the list column, as far as the window allows; 0 is the default. Returns the resulting width. */
function apply(width: number): number {
  const root = document.documentElement.style;
  // With enlarged letters, the page beside the list would be narrower than a phone.
  const most = innerWidth / scale() - (width ? 560 : 420);
  const fitting = Math.round(Math.max(280, Math.min(680, most, width || USUAL)));
  if (fitting === USUAL) root.removeProperty('--side-w');
  else root.setProperty('--side-w', `${fitting}px`);
  return fitting;
}

const restore = (): number => apply(Number(ls.get(KEY)) || 0);
window.addEventListener('resize', restore);
bus.on('settings', restore);

/** The right edge of the list column. Dragging changes its width, a double click resets it. */
export function sideResizer(): HTMLElement {
  const el = h(html`<div class="side-resizer" title="Потяните, чтобы изменить ширину списка. Двойной щелчок — по умолчанию"></div>`);
  let width = 0;
  el.onpointerdown = (event) => {
    if (event.button !== 0) return;
    el.setPointerCapture(event.pointerId);
    document.documentElement.classList.add('resizing');
  };
  el.onpointermove = (event) => {
    if (!el.hasPointerCapture(event.pointerId)) return;
    const rail = document.querySelector<HTMLElement>('.navbar')?.offsetWidth || 88;
    width = apply(event.clientX / scale() - rail);
  };
  el.onlostpointercapture = () => {
    document.documentElement.classList.remove('resizing');
    if (width) ls.set(KEY, width);
    width = 0;
  };
  el.ondblclick = () => {
    apply(0);
    ls.del(KEY);
  };
  restore();
  return el;
}
