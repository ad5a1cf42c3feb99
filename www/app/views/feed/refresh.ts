import { pull } from '#kit/pull';
import { scale } from '#kit/scale';
import { haptic } from '#kit/touch';

/** All in pixels: as far as the indicator opens, how far it must be open to mean it, and where it stays meanwhile. */
const MOST = 90;
const MEANT = 60;
const HELD = 50;

/** A finger pulls the top of a tab down to have it loaded anew. */
export function pullToRefresh(tab: HTMLElement, indicator: HTMLElement, reload: () => Promise<void>): void {
  const open = (height: number) => {
    indicator.style.height = height ? `${height}px` : '';
  };
  const opened = (distance: number) => Math.min(MOST, distance / 2 / scale());
  pull(tab, {
    axis: 'y',
    mayStart: () => tab.scrollTop <= 0,
    follow(distance) {
      indicator.classList.add('dragging');
      open(opened(distance));
    },
    async release(distance) {
      indicator.classList.remove('dragging');
      if (opened(distance) <= MEANT) return open(0);
      haptic(15);
      open(HELD);
      await reload();
      open(0);
    },
    signal: new AbortController().signal,
  });
}
