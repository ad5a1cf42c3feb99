import { $$ } from './html';

/** Who takes over the focus of an element that may soon be gone: what then stands in its place, or the last before it. */
export function successor(element: HTMLElement, root: ParentNode): () => HTMLElement | undefined {
  const all = () => $$('[data-act]', root);
  const at = all().indexOf(element);
  return () => (at < 0 ? undefined : (all()[at] ?? all().at(-1)));
}
