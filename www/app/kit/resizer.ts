import { bus } from '#core/bus';
import { h, html } from './html';
import { scale } from './scale';

const KEY = 'qx_side_w';

function stored(): number {
  try {
    return Number.parseInt(localStorage.getItem(KEY) ?? '', 10) || 0;
  } catch {
    return 0;
  }
}

function store(width: number): void {
  try {
    if (width) localStorage.setItem(KEY, String(width));
    else localStorage.removeItem(KEY);
  } catch {}
}

const USUAL = 380;

/** Gives the list column a width, as far as the window allows; 0 is the usual one. Answers the width in effect. */
function apply(width: number): number {
  const root = document.documentElement.style;
  // Beside the usual column an enlarged interface would leave the page less than a phone has.
  const most = innerWidth / scale() - (width ? 560 : 420);
  const fitting = Math.round(Math.max(280, Math.min(680, most, width || USUAL)));
  if (fitting === USUAL) root.removeProperty('--side-w');
  else root.setProperty('--side-w', `${fitting}px`);
  return fitting;
}

const restore = (): number => apply(stored());
window.addEventListener('resize', restore);
bus.on('settings', restore);

/** The edge of the list column: pulled, it changes the width, a double click brings the default back. */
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
    if (width) store(width);
    width = 0;
  };
  el.ondblclick = () => {
    apply(0);
    store(0);
  };
  restore();
  return el;
}
