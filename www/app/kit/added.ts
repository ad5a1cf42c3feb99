import { $$ } from './html';

/** Tells of every element that matches: those that are in the page, and each that comes into it or moves there. */
export function onAdded<E extends HTMLElement = HTMLElement>(selector: string, run: (found: E) => void): void {
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) {
      for (const node of addedNodes) {
        if (!(node instanceof Element)) continue;
        if (node.matches(selector)) run(node as E);
        if (node.firstElementChild) $$<E>(selector, node).forEach(run);
      }
    }
  }).observe(document.documentElement, { childList: true, subtree: true });
  $$<E>(selector).forEach(run);
}
