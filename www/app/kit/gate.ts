import { ignore } from '#core/async';
import { gateSteps, onBackGesture } from './backgesture';
import { discard } from './html';
import { appRoot, reveal } from './overlays';
import { nameWindow } from './windowtitle';
import './gate.css';

/** What may stand over the whole application, the lowest first. */
const LEVELS = ['mail', 'chat code', 'app lock', 'update'] as const;

interface GateOptions {
  level: (typeof LEVELS)[number];
  /** Nothing of the application is drawn while the gate stands: not for the eye, not on paper. */
  hides?: boolean;
  /** Where one begins to type. */
  field?: HTMLElement;
  /** Gets every key first. */
  onKey?(event: KeyboardEvent): void;
  /** A step back, by Escape or the phone's gesture. Without it the gate just stays. */
  onBack?(): void;
  /** Nothing stands above the gate: from the beginning, or again. */
  onTop?(): void;
}

export interface Gate {
  /** Fires when the gate closes. */
  signal: AbortSignal;
  close(): void;
}

interface Standing extends GateOptions {
  el: HTMLElement;
}

/** The gates that stand, in the order of their levels. */
const standing: Standing[] = [];

let shown: Standing | undefined;

/** What stays in sight and reach above the gates, and nothing else of the application: calls. Only an update covers them. */
const above = new Set<HTMLElement>();

/** A part of the application stands above the gates, until the returned function is called. */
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

/** What fills the window above the gate. */
const cover = (): HTMLElement | undefined => ('spares' in appRoot().dataset ? [...above].find(({ ariaModal }) => ariaModal) : undefined);

/** Only the highest gate can be seen and used. */
function arrange(): void {
  const top = standing.at(-1);
  const app = appRoot();
  for (const el of above) if (!el.isConnected) above.delete(el);
  // The code of the application is to be asked for, but its lock has still to load: no other gate opens the way.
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

/** The key that a gate was given last, as long as it is held down. */
let held: { key: string; by: Standing } | undefined;

/** No key reaches the application beneath. What the browser does with one, in a field of the gate or on a button, it still does. */
function takeKey(event: KeyboardEvent): void {
  const top = standing.at(-1);
  const { type, key, repeat } = event;
  // Whoever is slow to let go of the key that closed a gate doesn't go on with it beneath.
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
    // The gate may close at once: the key isn't for what then has the focus again.
    event.preventDefault();
    top.onBack?.();
  } else top.onKey?.(event);
}
for (const type of ['keydown', 'keyup'] as const) addEventListener(type, takeKey, { capture: true });

const begin = ({ field, el }: Standing): void => (cover() ?? field ?? el).focus({ preventScroll: true });

/**
 * A page in a frame, as a mini-app, can take the focus from a gate that covers it, and would get the code that is being typed. Its
 * frame is then removed, after the event `expelled` has told whoever has opened it.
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

/** Raises a screen over everything else. It stands outside the application's own element, which signing out empties. */
export function openGate(el: HTMLElement, options: GateOptions): Gate {
  const life = new AbortController();
  const { signal } = life;
  const before = document.activeElement as HTMLElement | null;
  const gate = { ...options, el };
  const rank = LEVELS.indexOf(options.level);
  const above = standing.findIndex(({ level }) => LEVELS.indexOf(level) > rank);
  standing.splice(above < 0 ? standing.length : above, 0, gate);

  // Nothing shows beside an element that fills the screen.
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
  // While the window itself has no focus, nothing tells who is to have it.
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
