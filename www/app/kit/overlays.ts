import { onBackGesture } from './backgesture';
import { focusedNow, follow, giveFocus, keepTab, spareHeldKey } from './focus';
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

/** For each open layer, the parts of the page that it hides from screen readers. */
const covered = new Set<Set<Element>>();

const settle = (parts: Iterable<Element>): void => {
  for (const part of parts) part.ariaHidden = [...covered].some((some) => some.has(part)) ? 'true' : null;
};

/**
 * While a layer is up, it is all that a screen reader finds, but for what tells of news and the bar of a call, until the returned
 * function is called. Taking the rest out of use altogether would have the browser style a whole conversation anew.
 */
export function standAlone(...layer: HTMLElement[]): () => void {
  const beneath = new Set(
    [...appRoot().children].filter((part) => !layer.includes(part as HTMLElement) && !part.matches('[aria-live], .call-mini')),
  );
  // The window of a call, small until now, comes back over a dialog.
  for (const others of covered) for (const part of layer) others.delete(part);
  covered.add(beneath);
  settle([...beneath, ...layer]);
  // From the browser's own bars, Tab leads in at the very top. Whoever was typing as the layer came unasked goes on with it.
  const before = document.activeElement;
  const giveBack = ({ target }: FocusEvent) => {
    const part = [...beneath].find((one) => one.contains(target as Node));
    if (part?.ariaHidden && target !== before) layer.at(-1)!.focus({ preventScroll: true });
  };
  addEventListener('focusin', giveBack);
  return () => {
    removeEventListener('focusin', giveBack);
    covered.delete(beneath);
    settle(beneath);
  };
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

/** The open sheets, dialogs and menus for which the user has asked. */
export const askedPanels = new Set<AbortSignal>();

/** How many of them there have been. */
export let panelsAsked = 0;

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

/** Opens a modal panel over a backdrop: it takes the focus, keeps it and gives it back. */
export function openPanel(panel: HTMLElement, { unasked, whole = false, leave, onBack, mayLeave, onClose, onGone }: PanelOptions): Panel {
  const backdrop = h(html`<div class="${whole ? 'backdrop clear' : 'backdrop'}"></div>`);
  const life = new AbortController();
  const { signal } = life;
  const before = follow(focusedNow(), signal);

  const close = () => {
    if (signal.aborted) return;
    panels.delete(close);
    askedPanels.delete(signal);
    takeOff();
    sparePress(appRoot());
    const focused = panel.contains(document.activeElement) || document.activeElement === document.body;
    moveOut(backdrop, leave);
    moveOut(panel, leave, onGone);
    uncover();
    if (focused) giveFocus(before());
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
  else {
    askedPanels.add(signal);
    panelsAsked++;
    sparePress(appRoot());
  }
  spareHeldKey();
  // A quick tap may be meant for what was there before the panel showed.
  const beside = () => backdrop.matches('.show:not(.clear)') && dismiss();
  backdrop.addEventListener('click', beside);
  backdrop.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    beside();
  });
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
  const uncover = standAlone(backdrop, panel);
  panel.focus({ preventScroll: true });
  reveal([backdrop, panel], signal);
  return { signal, close, dismiss };
}
