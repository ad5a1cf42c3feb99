import { $, discard } from './html';
import { reveal } from './overlays';

export interface SidePanel {
  el: HTMLElement;
  close(instant?: boolean): void;
}

let panel: SidePanel | null = null;

/** Shows an element in the place of the list, on wide windows. The panel that is open gives way. */
export function openSide(el: HTMLElement, { onClose }: { onClose?(): void } = {}): SidePanel {
  closeSide(true);
  const life = new AbortController();
  const mine: SidePanel = {
    el,
    close(instant = false) {
      if (panel !== mine) return;
      panel = null;
      life.abort();
      el.classList.remove('show');
      if (instant) discard(el);
      else setTimeout(() => discard(el), 260);
      onClose?.();
    },
  };
  panel = mine;
  el.classList.add('side-panel');
  $('.tabs')?.append(el);
  reveal([el], life.signal);
  return mine;
}

/** Closes the side panel; false when there is none. */
export function closeSide(instant = false): boolean {
  const open = panel;
  open?.close(instant);
  return !!open;
}
