import { follow, giveFocus } from './focus';
import { $, $$, discard } from './html';
import { moveOut, reveal } from './overlays';

/** Whether the window shows the list and a page side by side. */
export const isDesk = (): boolean => innerWidth >= 900;

/**
 * Returns a function that gives the focus back when the page or panel closes, if the user came by keyboard or, on a phone, perhaps with a
 * screen reader. Text fields on touch screens are left out: the screen keyboard would open.
 */
export function wayBack(from: Element | null, signal: AbortSignal): () => void {
  const left = from instanceof HTMLElement && from !== document.body && (from.matches(':focus-visible') || !isDesk());
  if (!left || (from.matches('input, textarea') && matchMedia('(pointer: coarse)').matches)) return () => {};
  const place = follow(from, signal);
  return () => giveFocus(place());
}

export interface SidePanel {
  el: HTMLElement;
  close(instant?: boolean): void;
}

interface SideOptions {
  onClose?(): void;
  /** Called with false when a page covers the panel, and with true when it is visible again. */
  onTop?(top: boolean): void;
}

let panel: SidePanel | null = null;
let turned: SideOptions['onTop'];

export const turnSide = (top: boolean): void => turned?.(top);

/** Shows a panel in the place of the list, on wide windows. It replaces the open one. */
export function openSide(el: HTMLElement, { onClose, onTop }: SideOptions = {}): SidePanel {
  closeSide(true);
  const life = new AbortController();
  const goBack = wayBack(document.activeElement, life.signal);
  // The list beneath the panel must not get the focus.
  const beneath = $$('.tabs > *');
  const cover = (covered: boolean) => {
    for (const part of beneath) part.inert = covered;
  };
  const mine: SidePanel = {
    el,
    close(instant = false) {
      if (panel !== mine) return;
      panel = null;
      turned = undefined;
      const focused = el.contains(document.activeElement);
      cover(false);
      if (instant) discard(el);
      else moveOut(el, 260);
      if (focused) goBack();
      life.abort();
      onClose?.();
    },
  };
  panel = mine;
  turned = onTop;
  el.classList.add('side-panel');
  $('.tabs')?.append(el);
  cover(true);
  if (document.activeElement?.matches('[inert] *')) {
    el.tabIndex = -1;
    el.focus({ preventScroll: true });
  }
  reveal([el], life.signal);
  return mine;
}

/** Closes the side panel. Returns false when there is none. */
export function closeSide(instant = false): boolean {
  const open = panel;
  open?.close(instant);
  return !!open;
}
