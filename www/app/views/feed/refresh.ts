import { pull } from '#kit/pull';
import { scale } from '#kit/scale';
import { haptic } from '#kit/touch';

/** In pixels: the greatest height of the indicator, the height at which letting go reloads, and its height while loading. */
const MOST = 90;
const MEANT = 60;
const HELD = 50;

/** Reloads a tab when its top is pulled down. */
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
