import { ignore } from '#core/async';
import { gateSteps, onBackGesture } from './backgesture';
import { discard } from './html';
import { appRoot, reveal } from './overlays';
import { nameWindow } from './windowtitle';
import './gate.css';

/** The gates by their order, the lowest first. */
const LEVELS = ['mail', 'chat code', 'app lock', 'update'] as const;

interface GateOptions {
  level: (typeof LEVELS)[number];
  /** The application isn't drawn beneath the gate, not even when printing. */
  hides?: boolean;
  /** The field that gets the focus. */
  field?: HTMLElement;
  /** Gets every key event first. */
  onKey?(event: KeyboardEvent): void;
  /** Escape or the back gesture. Without it, the gate stays. */
  onBack?(): void;
  /** Called when no other gate covers this one. */
  onTop?(): void;
}

export interface Gate {
  signal: AbortSignal;
  close(): void;
}

interface Standing extends GateOptions {
  el: HTMLElement;
}

/** The open gates in the order of `LEVELS`. */
const standing: Standing[] = [];

let shown: Standing | undefined;

/** Calls, which stay visible and usable above all gates but the update. */
const above = new Set<HTMLElement>();

/** Keeps an element above the gates until the returned function is called. */
export function standAbove(el: HTMLElement): () => void {
  el.dataset.aboveGates = '';
  above.add(el);
  arrange();
  return () => {
    const at = document.activeElement;
    above.delete(el);
    arrange();
    const top = standing.at(-1);
    if (top && (at === document.body || el.contains(at))) begin(top);
  };
}

/** The call that fills the window above the gate. */
const cover = (): HTMLElement | undefined => ('spares' in appRoot().dataset ? [...above].find(({ ariaModal }) => ariaModal) : undefined);

/** Shows the highest gate and makes everything beneath inert. */
function arrange(): void {
  const top = standing.at(-1);
  const app = appRoot();
  for (const el of above) if (!el.isConnected) above.delete(el);
  // Set while the module of the application's lock still loads: other gates must not open the way before it.
  const awaited = 'awaitsLock' in app.dataset;
  const spares = !awaited && !!top && top.level !== 'update' && above.size > 0;
  app.toggleAttribute('data-spares', spares);
  app.inert = awaited || (!!top && !spares);
  app.toggleAttribute('data-gated', !!top);
  app.style.contentVisibility = !spares && (awaited || standing.some(({ hides }) => hides)) ? 'hidden' : '';
  for (const gate of standing) {
    gate.el.hidden = gate !== top;
    gate.el.inert = !!cover();
  }
  gateSteps.length = 0;
  if (top) gateSteps.push(() => top.onBack?.());
  nameWindow();
  const now = awaited ? undefined : top;
  if (now === shown) return;
  shown = now;
  now?.onTop?.();
}

/** The key that is held down, and the gate that got it. */
let held: { key: string; by: Standing } | undefined;

/** Keeps all keys from the application beneath. The browser still types them into fields of the gate and presses its buttons. */
function takeKey(event: KeyboardEvent): void {
  const top = standing.at(-1);
  const { type, key, repeat } = event;
  // A key that is still held down after its gate has closed must not act on what is beneath.
  if (repeat && key === held?.key && top !== held.by) {
    event.preventDefault();
    event.stopImmediatePropagation();
    return;
  }
  held = top && type === 'keydown' ? { key, by: top } : undefined;
  if (!top) return;
  event.stopImmediatePropagation();
  if (!held || cover()) return;
  if (key === 'Escape' && !event.isComposing) {
    // If the gate closes at once, the key must not reach the element that gets the focus back.
    event.preventDefault();
    top.onBack?.();
  } else top.onKey?.(event);
}
for (const type of ['keydown', 'keyup'] as const) addEventListener(type, takeKey, { capture: true });

const begin = ({ field, el }: Standing): void => (cover() ?? field ?? el).focus({ preventScroll: true });

/**
 * A foreign page in a frame, such as a mini-app, can take the focus while a gate covers it, and would get the code that the user types.
 * So the frame is removed, after an event `expelled` for its owner.
 */
function expel(): void {
  const app = appRoot();
  const at = document.activeElement;
  const top = standing.at(-1);
  if (!(top || 'awaitsLock' in app.dataset) || !(at instanceof HTMLIFrameElement)) return;
  if (!app.contains(at) || at.closest('[data-above-gates]')) return;
  at.dispatchEvent(new Event('expelled'));
  at.remove();
  if (top) begin(top);
}
addEventListener('blur', expel);

/** Opens a gate over everything. It is outside `appRoot()`, which is emptied on signing out. */
export function openGate(el: HTMLElement, options: GateOptions): Gate {
  const life = new AbortController();
  const { signal } = life;
  const before = document.activeElement as HTMLElement | null;
  const gate = { ...options, el };
  const rank = LEVELS.indexOf(options.level);
  const above = standing.findIndex(({ level }) => LEVELS.indexOf(level) > rank);
  standing.splice(above < 0 ? standing.length : above, 0, gate);

  // An element on the full screen would cover the gate.
  if (document.fullscreenElement) void document.exitFullscreen().catch(ignore);
  el.classList.add('gate');
  el.role = 'dialog';
  el.ariaModal = 'true';
  el.tabIndex = -1;
  document.body.append(el);
  if (options.level === 'app lock') delete appRoot().dataset.awaitsLock;
  arrange();
  begin(gate);
  onBackGesture(() => options.onBack?.(), signal);
  // While the window has no focus, no event tells that a frame takes it.
  const watch = setInterval(expel, 100);
  signal.addEventListener('abort', () => clearInterval(watch));
  reveal([el], signal);

  return {
    signal,
    close() {
      if (signal.aborted) return;
      standing.splice(standing.indexOf(gate), 1);
      el.inert = true;
      arrange();
      el.classList.remove('show');
      const top = standing.at(-1);
      before?.focus({ preventScroll: true });
      if (top && !top.el.contains(document.activeElement)) begin(top);
      setTimeout(() => discard(el), 350);
      life.abort();
    },
  };
}
