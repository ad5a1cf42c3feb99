import { FOCUSABLE, focusedNow, follow, giveFocus, spareHeldKey } from './focus';
import { $$, h, html } from './html';
import { appRoot, askedPanels, type MayLeave, makesWay, moveOut, notePanel, openOverlay, reveal } from './overlays';
import { cameUp, frameLeft } from './resting';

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
  mayLeave?: MayLeave;
  onClose?(): void;
  /** Called when the panel has left the document. */
  onGone?(): void;
}

/** Keeps Tab inside the panel. */
export function keepTab(panel: HTMLElement, event: KeyboardEvent): void {
  if (event.key !== 'Tab') return;
  const stops = $$(FOCUSABLE, panel).filter((element) => element.checkVisibility({ visibilityProperty: true }));
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  const at = document.activeElement;
  if (at !== edge && !(event.shiftKey && at === panel)) return;
  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

/** Opens a modal panel over a backdrop: it takes the focus, keeps it and gives it back. */
export function openPanel(panel: HTMLElement, { unasked, whole = false, leave, onBack, mayLeave, onClose, onGone }: PanelOptions): Panel {
  const backdrop = h(html`<div class="${whole ? 'backdrop clear' : 'backdrop'}"></div>`);
  const life = new AbortController();
  const { signal } = life;
  const before = follow(focusedNow(), signal);

  const close = () => {
    if (signal.aborted) return;
    endWay();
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
  const endWay = makesWay(close, mayLeave);
  if (!unasked) notePanel(signal);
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
