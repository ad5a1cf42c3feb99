import { $$ } from './html';

interface Options {
  /** The whole page by default. */
  root?: Element;
  signal?: AbortSignal;
}

/** Calls back for every element that matches: those in the page, and each that is added or moved later. */
export function onAdded<E extends HTMLElement = HTMLElement>(
  selector: string,
  run: (found: E) => void,
  { root = document.documentElement, signal }: Options = {},
): void {
  const watch = new MutationObserver((changes) => {
    for (const { addedNodes } of changes) {
      for (const node of addedNodes) {
        if (!(node instanceof Element)) continue;
        if (node.matches(selector)) run(node as E);
        if (node.firstElementChild) $$<E>(selector, node).forEach(run);
      }
    }
  });
  watch.observe(root, { childList: true, subtree: true });
  signal?.addEventListener('abort', () => watch.disconnect());
  $$<E>(selector, root).forEach(run);
}
