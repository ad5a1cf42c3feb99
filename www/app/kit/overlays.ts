import { onBackGesture } from './backgesture';
import { $, $$, discard, h, html } from './html';
import { isStill } from './motion';

/** Close functions of everything that stands above the pages, topmost last. Back handling calls the last one. */
export const overlayStack: (() => void)[] = [];

/** Puts an overlay on the stack; the returned function takes it off again, wherever it stands by then. */
export function openOverlay(close: () => void): () => void {
  const life = new AbortController();
  overlayStack.push(close);
  onBackGesture(close, life.signal);
  return () => {
    life.abort();
    const at = overlayStack.lastIndexOf(close);
    if (at >= 0) overlayStack.splice(at, 1);
  };
}

/** The element that holds the whole application. */
export const appRoot = (): HTMLElement => $('#app') ?? document.body;

/** Whether a gate stands over it: nobody sees what lies there. */
export const isShut = (): boolean => appRoot().matches('[inert], [data-spares]');

let region: HTMLElement | null = null;

/** Toasts and banners appear in here: assistive technology reads out what comes in. */
export function liveRegion(): HTMLElement {
  if (region?.isConnected) return region;
  region = h(html`<div aria-live="polite"></div>`);
  appRoot().append(region);
  return region;
}

/** Lets the user type at once. On phones the on-screen keyboard would cover half of what has just opened. */
export function readyToType(field: HTMLElement | null): void {
  if (matchMedia('(pointer: fine)').matches) field?.focus({ preventScroll: true });
}

/** Marks elements as shown once their hidden state has been drawn, so that they enter with their transition. */
export function reveal(elements: HTMLElement[], signal?: AbortSignal, then?: () => void): void {
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (signal?.aborted) return;
      for (const element of elements) element.classList.add('show');
      then?.();
    }),
  );
}

/**
 * Takes away a layer that has closed, after the movement (ms) with which it leaves. Meanwhile it is only a picture: no dialog
 * and no page any more, without a name, and out of reach.
 */
export function moveOut(layer: HTMLElement, ms: number, then?: () => void): void {
  layer.classList.remove('show');
  layer.inert = true;
  for (const name of ['role', 'aria-modal', 'aria-label']) layer.removeAttribute(name);
  const go = () => {
    discard(layer);
    then?.();
  };
  // Whoever closes it may still look at it.
  if (isStill()) queueMicrotask(go);
  else setTimeout(go, ms);
}

/** Where the first of quick taps was. */
let first = { x: 0, y: 0 };
addEventListener(
  'click',
  ({ detail, clientX: x, clientY: y }) => {
    if (detail < 2) first = { x, y };
  },
  { capture: true },
);

/** In px. Phones count taps on neighbouring buttons as one double tap, too, and both are meant. */
const ONE_PLACE = 40;
const isAgain = ({ detail, clientX, clientY }: MouseEvent): boolean =>
  detail > 1 && Math.hypot(clientX - first.x, clientY - first.y) < ONE_PLACE;

/**
 * What has just come under the finger: the second half of a double tap on what was there before isn't meant for it. What came
 * `unasked` takes no press at all so soon, nor from whoever taps on and on, as in a game.
 */
export function sparePress(layer: HTMLElement, unasked = false): void {
  const life = new AbortController();
  const sift = (event: MouseEvent) => {
    // Another tap begins.
    if (!isAgain(event) && !unasked) return life.abort();
    if (!layer.contains(event.target as Node)) return;
    event.preventDefault();
    event.stopPropagation();
    if (unasked) wait();
  };
  let timer: ReturnType<typeof setTimeout> | undefined;
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(() => life.abort(), 500);
  };
  addEventListener('click', sift, { capture: true, signal: life.signal });
  wait();
}

/** A key that is still held down has done its work: whatever gets the focus now isn't meant to be pressed by it. */
export function spareHeldKey(): void {
  const life = new AbortController();
  const options = { capture: true, signal: life.signal };
  const sift = (event: KeyboardEvent) => {
    if (!event.repeat) return life.abort();
    event.preventDefault();
    event.stopPropagation();
  };
  addEventListener('keydown', sift, options);
  addEventListener('keyup', () => life.abort(), options);
}

const FOCUSABLE = ':is(a[href], button:enabled, input:enabled, textarea:enabled, select:enabled, iframe, [tabindex]):not([tabindex="-1"])';

/** Tab goes round inside the panel. */
export function keepTab(panel: HTMLElement, event: KeyboardEvent): void {
  if (event.key !== 'Tab') return;
  const stops = $$(FOCUSABLE, panel).filter((element) => element.checkVisibility({ visibilityProperty: true }));
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  const at = document.activeElement;
  if (at !== edge && !(event.shiftKey && at === panel)) return;
  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

export interface Panel {
  signal: AbortSignal;
  close(): void;
  /** Closes it as the user does, who may be asked first. */
  dismiss(): void;
}

interface PanelOptions {
  /** The user has done nothing to open it, and may be typing or about to press something else. */
  unasked?: boolean;
  /** Fills the window: there is nothing left to dim. */
  whole?: boolean;
  /** How long the panel takes to leave, in ms. */
  leave: number;
  /** Asked before a back step closes the panel; true when the step is used up. */
  onBack?(): boolean;
  /** Asked when the user leaves: null lets them go, else the answer tells whether they give up their work. */
  mayLeave?(): Promise<boolean> | null;
  onClose?(): void;
  /** After the panel has left the document. */
  onGone?(): void;
}

/** How to close the open panels, topmost last, and what is asked first. */
const panels = new Map<() => void, PanelOptions['mayLeave']>();

/** Has something else that covers the pages make way for what opens beneath it, until the returned function is called. */
export function makesWay(run: () => void): () => void {
  panels.set(run, undefined);
  return () => void panels.delete(run);
}

/** Closes sheets, dialogs and menus, whatever was typed there. */
export function closePanels(): void {
  for (const close of [...panels.keys()].reverse()) close();
}

/**
 * Closes them for what opens beneath and would be out of reach: null when that is done, else the answer tells whether the
 * user gives up their work in one of them.
 */
export function leavePanels(): Promise<boolean> | null {
  for (const [close, mayLeave] of [...panels].reverse()) {
    const answer = mayLeave?.();
    if (answer)
      return answer.then((agreed) => {
        if (agreed) close();
        return agreed && (leavePanels() ?? true);
      });
    close();
  }
  return null;
}

/** Buttons that had the focus when they were switched off to wait for their answer. It is still theirs while nobody else has it. */
export const awaiting = new Set<HTMLElement>();

export function focusedNow(): HTMLElement | null {
  const at = document.activeElement as HTMLElement | null;
  return at === document.body ? ([...awaiting].at(-1) ?? at) : at;
}

/** Opens a modal panel over a backdrop: it takes the focus, keeps it and gives it back. */
export function openPanel(panel: HTMLElement, { unasked, whole = false, leave, onBack, mayLeave, onClose, onGone }: PanelOptions): Panel {
  const backdrop = h(html`<div class="${whole ? 'backdrop clear' : 'backdrop'}"></div>`);
  const life = new AbortController();
  const { signal } = life;
  const before = focusedNow();

  const close = () => {
    if (signal.aborted) return;
    panels.delete(close);
    takeOff();
    sparePress(appRoot());
    const focused = panel.contains(document.activeElement) || document.activeElement === document.body;
    moveOut(backdrop, leave);
    moveOut(panel, leave, onGone);
    if (focused) before?.focus({ preventScroll: true });
    life.abort();
    onClose?.();
  };

  const dismiss = () => {
    const answer = mayLeave?.();
    if (answer) void answer.then((agreed) => agreed && close());
    else close();
  };

  const takeOff = openOverlay(() => onBack?.() || dismiss());
  panels.set(close, mayLeave);
  if (unasked) for (const layer of [backdrop, panel]) sparePress(layer, true);
  else sparePress(appRoot());
  spareHeldKey();
  // A quick tap may be meant for what was there before the panel showed.
  backdrop.addEventListener('click', () => backdrop.matches('.show:not(.clear)') && dismiss());
  // Nor does it take the focus out of the panel.
  backdrop.addEventListener('mousedown', (event) => event.preventDefault());
  panel.addEventListener('keydown', (event) => keepTab(panel, event));
  panel.tabIndex = -1;
  panel.role = 'dialog';
  panel.ariaModal = 'true';
  const height = (one: HTMLElement) => Number(getComputedStyle(one).zIndex) || 0;
  const beneath = $$(':scope > [aria-modal="true"]:not([inert], [hidden])', appRoot()).map(height);
  appRoot().append(backdrop, panel);
  // What comes last has the focus, and lies above a picture that was opened meanwhile.
  const own = Math.max(height(panel), ...beneath);
  for (const part of [backdrop, panel]) part.style.zIndex = String(own);
  panel.focus({ preventScroll: true });
  reveal([backdrop, panel], signal);
  return { signal, close, dismiss };
}
