import { follow, giveFocus } from './focus';
import { $, $$, discard } from './html';
import { moveOut, reveal } from './overlays';

/** Whether the window shows list and page side by side. */
export const isDesk = (): boolean => innerWidth >= 900;

/**
 * Whoever came with the keyboard, or on the phone with a screen reader, goes on from there when the page or panel closes. In a
 * text field, only a keyboard that needs no room on the screen is waited for.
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
  /** Hears whether the panel is in sight (`true`) or lies beneath pages, whenever that changes. */
  onTop?(top: boolean): void;
}

let panel: SidePanel | null = null;
let turned: SideOptions['onTop'];

/** Tells the open panel whether it is in sight. */
export const turnSide = (top: boolean): void => turned?.(top);

/** Shows an element in the place of the list, on wide windows. The panel that is open gives way. */
export function openSide(el: HTMLElement, { onClose, onTop }: SideOptions = {}): SidePanel {
  closeSide(true);
  const life = new AbortController();
  const goBack = wayBack(document.activeElement, life.signal);
  // The list beneath is out of sight, and out of use.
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

/** Closes the side panel; false when there is none. */
export function closeSide(instant = false): boolean {
  const open = panel;
  open?.close(instant);
  return !!open;
}
