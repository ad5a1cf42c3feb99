import { $$, type Html, h, html } from './html';

/** What a row does tells it from its neighbours. */
const nameOf = ({ dataset }: HTMLElement): string => [dataset.act, dataset.id, dataset.value].join();

const alike = (old: Node, wanted: Node): boolean =>
  old instanceof HTMLElement && wanted instanceof HTMLElement && old.localName === wanted.localName && nameOf(old) === nameOf(wanted);

function attributes(old: HTMLElement, wanted: HTMLElement): void {
  for (const name of old.getAttributeNames()) if (!wanted.hasAttribute(name)) old.removeAttribute(name);
  for (const name of wanted.getAttributeNames()) {
    const value = wanted.getAttribute(name)!;
    if (old.getAttribute(name) === value) continue;
    old.setAttribute(name, value);
    // A field that was moved once shows what it is told, not its attribute. The one in use is its user's.
    if (name === 'value' && old instanceof HTMLInputElement && !old.matches(':focus, :active')) old.value = value;
  }
}

function children(old: Element, wanted: Element): void {
  const before = [...old.childNodes];
  let at = 0;
  for (const node of [...wanted.childNodes]) {
    const found = before.findIndex((other, i) => i >= at && (alike(other, node) || other.isEqualNode(node)));
    if (found < 0) {
      old.insertBefore(node, before[at] ?? null);
      continue;
    }
    for (const gone of before.slice(at, found)) gone.remove();
    at = found + 1;
    const kept = before[found];
    if (!(kept instanceof HTMLElement) || kept.dataset.keep !== undefined || kept.isEqualNode(node)) continue;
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
  const focused = element.contains(document.activeElement) ? (document.activeElement as HTMLElement) : null;
  children(element, h(html`<div>${content}</div>`));
  if (!focused || focused.isConnected) return;
  const again = $$(focused.localName, element).find((other) => nameOf(other) === nameOf(focused));
  again?.focus({ preventScroll: true });
}
