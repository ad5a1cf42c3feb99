import { passFocus } from './focus';
import { type Html, h, html } from './html';

/** What a row does tells it from all others, as it tells a place that is somebody else's. Most elements have no name. */
const nameOf = ({ dataset }: HTMLElement): string =>
  [dataset.act, dataset.id, dataset.value, 'keep' in dataset && `keep ${dataset.keep}`].filter(Boolean).join();

function attributes(old: HTMLElement, wanted: HTMLElement): void {
  // What has the focus only thanks to its tabindex would lose it.
  const held = old === document.activeElement ? 'tabindex' : '';
  for (const name of old.getAttributeNames()) if (name !== held && !wanted.hasAttribute(name)) old.removeAttribute(name);
  for (const name of wanted.getAttributeNames()) {
    const value = wanted.getAttribute(name)!;
    if (old.getAttribute(name) === value) continue;
    old.setAttribute(name, value);
    // A field that was changed once shows what it is told, not its attribute. What is being written is its user's; a slider
    // keeps the focus long after it was moved, and a finger on it gives it none.
    if (name === 'value' && old instanceof HTMLInputElement && (old.type === 'range' || !old.matches(':focus, :active'))) old.value = value;
  }
}

/** Which of the old nodes becomes the wanted one. Only a name is looked for among all that follow: the rest may be wanted later. */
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

/** Gives an element what a fresh one of its kind has and holds. What is the same stays: a picture that has loaded must not flicker. */
export function renew(element: HTMLElement, fresh: HTMLElement): void {
  attributes(element, fresh);
  children(element, fresh);
}

/**
 * Brings what an element holds to the given markup and leaves alone what is the same: the scrolling stays, and so do the
 * focus, a finger on a slider and a video that plays. What stands in an element with `data-keep` is somebody else's.
 */
export function redraw(element: Element, content: Html): void {
  children(element, h(html`<div>${content}</div>`));
  passFocus();
}
