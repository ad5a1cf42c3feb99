import { passFocus } from './focus';
import { type Html, h, html } from './html';

/** Identifies an element by its data attributes. Most elements have none. */
const nameOf = ({ dataset }: HTMLElement): string =>
  [dataset.act, dataset.id, dataset.value, 'keep' in dataset && `keep ${dataset.keep}`].filter(Boolean).join();

function attributes(old: HTMLElement, wanted: HTMLElement): void {
  // Without its `tabindex`, the element would lose the focus.
  const held = old === document.activeElement ? 'tabindex' : '';
  for (const name of old.getAttributeNames()) if (name !== held && !wanted.hasAttribute(name)) old.removeAttribute(name);
  for (const name of wanted.getAttributeNames()) {
    const value = wanted.getAttribute(name)!;
    if (old.getAttribute(name) === value) continue;
    old.setAttribute(name, value);
    // Once a field was changed, the `value` attribute no longer shows. Text fields in use belong to the user. A slider keeps the focus
    // long after it was moved, so it is updated even then.
    if (name === 'value' && old instanceof HTMLInputElement && (old.type === 'range' || !old.matches(':focus, :active'))) old.value = value;
  }
}

/** Finds the old node that becomes the wanted one. Elements without a name must come next, since the later ones may be wanted later. */
function match(before: readonly ChildNode[], at: number, wanted: Node): number {
  if (!(wanted instanceof HTMLElement)) return before[at]?.isEqualNode(wanted) ? at : -1;
  const name = nameOf(wanted);
  const alike = (old: Node) => old instanceof HTMLElement && old.localName === wanted.localName && nameOf(old) === name;
  if (name) return before.findIndex((old, i) => i >= at && alike(old));
  const next = before.findIndex((old, i) => i >= at && old instanceof Element);
  return next >= 0 && alike(before[next]) ? next : -1;
}

function children(old: Element, wanted: Element): void {
  const before = [...old.childNodes];
  let at = 0;
  for (const node of [...wanted.childNodes]) {
    const found = match(before, at, node);
    if (found < 0) {
      old.insertBefore(node, before[at] ?? null);
      continue;
    }
    for (const gone of before.slice(at, found)) gone.remove();
    at = found + 1;
    const kept = before[found];
    if (!(kept instanceof HTMLElement) || 'keep' in kept.dataset || kept.isEqualNode(node)) continue;
    attributes(kept, node as HTMLElement);
    children(kept, node as HTMLElement);
  }
  for (const gone of before.slice(at)) gone.remove();
}

/** Gives an element the attributes and content of a fresh one. Equal parts stay as they are, so that loaded pictures don't flicker. */
export function renew(element: HTMLElement, fresh: HTMLElement): void {
  attributes(element, fresh);
  children(element, fresh);
}

/**
 * Changes the content of an element to the given markup and keeps equal parts: scroll positions, the focus, a finger on a slider and
 * playing videos survive. Elements with `data-keep` keep their content.
 */
export function redraw(element: Element, content: Html): void {
  children(element, h(html`<div>${content}</div>`));
  passFocus();
}
