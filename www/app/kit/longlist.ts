import { type Html, html } from './html';

const AT_ONCE = 40;
const PART = 50;

/** Fills a list that may be long: what is in sight at once, the others a part a frame, so that the screen never waits. */
export function fillLong<T>(list: Element, items: readonly T[], row: (item: T) => Html): void {
  const add = (from: number, to: number) => {
    list.insertAdjacentHTML('beforeend', html`${items.slice(from, to).map(row)}`.toString());
    if (to < items.length) requestAnimationFrame(() => list.isConnected && add(to, to + PART));
  };
  list.replaceChildren();
  add(0, AT_ONCE);
}
