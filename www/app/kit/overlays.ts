import { onBackGesture } from './backgesture';
import { $, discard, h, html } from './html';
import { isStill } from './motion';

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

/** The open panels that the user has asked for. */
export const askedPanels = new Set<AbortSignal>();

/** How many of them there have been. */
export let panelsAsked = 0;

/** Notes a panel that the user has asked for. */
export function notePanel(life: AbortSignal): void {
  askedPanels.add(life);
  panelsAsked++;
}

/** Asked before the user closes a panel: null when nothing would be lost, else whether they agree to lose it. */
export type MayLeave = () => Promise<boolean> | null;

/** The close functions of panels and other layers above the pages, topmost last, with their `mayLeave`. */
const panels = new Map<() => void, MayLeave | undefined>();

/** Registers a layer above the pages, which `close` closes when something opens beneath it, until the returned function is called. */
export function makesWay(close: () => void, mayLeave?: MayLeave): () => void {
  panels.set(close, mayLeave);
  return () => void panels.delete(close);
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
