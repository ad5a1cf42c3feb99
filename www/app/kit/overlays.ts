import { onBackGesture } from './backgesture';
import { focusedNow, follow, giveFocus, keepTab, spareHeldKey } from './focus';
import { $, $$, discard, h, html } from './html';
import { isStill } from './motion';
import './meant';
import { cameUp, frameLeft } from './resting';

/** The close functions of all overlays, topmost last. A back step calls the last one. */
export const overlayStack: (() => void)[] = [];

/** Adds an overlay to the stack. The returned function removes it, wherever it is by then. */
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

/** The root element of the application. */
export const appRoot = (): HTMLElement => $('#app') ?? document.body;

/** Whether a gate covers the application. */
export const isShut = (): boolean => appRoot().matches('[inert], [data-spares]');

let region: HTMLElement | null = null;

/** The container of toasts and banners. Screen readers read out what is added. */
export function liveRegion(): HTMLElement {
  if (region?.isConnected) return region;
  region = h(html`<div aria-live="polite"></div>`);
  appRoot().append(region);
  return region;
}

/** Focuses a field, but not on phones, where the screen keyboard would cover half of the new screen. */
export function readyToType(field: HTMLElement | null): void {
  if (matchMedia('(pointer: fine)').matches) field?.focus({ preventScroll: true });
}

/** Sets the class `show` after the hidden state was drawn, so that the transition runs. */
export function reveal(elements: HTMLElement[], signal?: AbortSignal, then?: () => void): void {
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      if (signal?.aborted) return;
      for (const element of elements) element.classList.add('show');
      then?.();
    }),
  );
}

/** Removes a closed layer after its closing animation (ms). Until then it has no role or name, and can't be used. */
export function moveOut(layer: HTMLElement, ms: number, then?: () => void): void {
  layer.classList.remove('show');
  layer.inert = true;
  for (const name of ['role', 'aria-modal', 'aria-label']) layer.removeAttribute(name);
  const go = () => {
    discard(layer);
    then?.();
  };
  // The caller may still read from the layer.
  if (isStill()) queueMicrotask(go);
  else setTimeout(go, ms);
}

/** For each open layer, the parts of the page that it hides from screen readers. */
const covered = new Set<Set<Element>>();

const settle = (parts: Iterable<Element>): void => {
  for (const part of parts) part.ariaHidden = [...covered].some((some) => some.has(part)) ? 'true' : null;
};

/**
 * Hides everything but a layer from screen readers, except for notices and the bar of a call, until the returned function is called.
 * `inert` would do the same, but makes the browser restyle a whole conversation.
 */
export function standAlone(...layer: HTMLElement[]): () => void {
  const beneath = new Set(
    [...appRoot().children].filter((part) => !layer.includes(part as HTMLElement) && !part.matches('[aria-live], .call-mini')),
  );
  // A minimised call may be restored above a dialog.
  for (const others of covered) for (const part of layer) others.delete(part);
  covered.add(beneath);
  settle([...beneath, ...layer]);
  // From the browser's toolbar, Tab enters at the top of the page. A user who was typing when the layer came unasked may go on.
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
  /** Closes the panel like the user would. `mayLeave` may ask first. */
  dismiss(): void;
}

interface PanelOptions {
  /** Set for panels that the user hasn't asked for. */
  unasked?: boolean;
  /** Fills the window: there is nothing left to dim. */
  whole?: boolean;
  /** The length of the closing animation, in ms. */
  leave: number;
  /** Called before a back step closes the panel. Returns true when it has used up the step. */
  onBack?(): boolean;
  /** Asked before the user closes the panel: null when nothing would be lost, else whether they agree to lose it. */
  mayLeave?(): Promise<boolean> | null;
  onClose?(): void;
  /** Called when the panel has left the document. */
  onGone?(): void;
}

/** The open panels that the user has asked for. */
export const askedPanels = new Set<AbortSignal>();

/** How many of them there have been. */
export let panelsAsked = 0;

/** The close functions of open panels, topmost last, with their `mayLeave`. */
const panels = new Map<() => void, PanelOptions['mayLeave']>();

/** Registers another layer above the pages, which `run` closes when something opens beneath it, until the returned function is called. */
export function makesWay(run: () => void): () => void {
  panels.set(run, undefined);
  return () => void panels.delete(run);
}

/** Closes all panels without asking. */
export function closePanels(): void {
  for (const close of [...panels.keys()].reverse()) close();
}

/**
 * Closes all panels, because something opens beneath them. Null when that is done, else whether the user agrees to lose unsaved work in
 * one.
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
    frameLeft(panel, appRoot());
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
  if (!unasked) {
    askedPanels.add(signal);
    panelsAsked++;
  }
  cameUp([backdrop, panel], unasked);
  spareHeldKey();
  // Until the backdrop is visible, a tap may be meant for the page beneath.
  const beside = () => backdrop.matches('.show:not(.clear)') && dismiss();
  backdrop.addEventListener('click', beside);
  backdrop.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    beside();
  });
  // Keeps the focus in the panel.
  backdrop.addEventListener('mousedown', (event) => event.preventDefault());
  panel.addEventListener('keydown', (event) => keepTab(panel, event));
  panel.tabIndex = -1;
  panel.role = 'dialog';
  panel.ariaModal = 'true';
  const height = (one: HTMLElement) => Number(getComputedStyle(one).zIndex) || 0;
  const beneath = $$(':scope > [aria-modal="true"]:not([inert], [hidden])', appRoot()).map(height);
  appRoot().append(backdrop, panel);
  // The latest panel must lie above pictures that were opened meanwhile.
  const own = Math.max(height(panel), ...beneath);
  for (const part of [backdrop, panel]) part.style.zIndex = String(own);
  const uncover = standAlone(backdrop, panel);
  panel.focus({ preventScroll: true });
  reveal([backdrop, panel], signal);
  return { signal, close, dismiss };
}
