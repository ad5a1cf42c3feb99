/*
 * Where the thing with the focus goes, the focus goes to what stands for it: the same thing where it was built anew, its like in
 * the next row, or else the part of the screen that it was in. It never goes to something that acts differently: whoever presses
 * Enter once more would set that off without having heard of it.
 */

import { $$ } from './html';

/** What Tab may lead to. */
export const FOCUSABLE =
  ':is(a[href], button:enabled, input:enabled, textarea:enabled, select:enabled, iframe, [tabindex]):not([tabindex="-1"])';

/** Whether somebody writes or chooses there. Nothing takes the focus from such a place but what they ask for. */
export const isField = (element: Element | null): boolean => !!element?.matches('input, textarea, select, [contenteditable]');

/** The parts of the screen in which one goes on. The place of a conversation, while none is open, holds nothing to go on with. */
const PARTS = '[role="dialog"], .page, .side-panel, .tab, [role="tabpanel"], #app > section:not(.desk-empty)';

/** What stands for one thing, with its buttons: from there, Tab goes on to the others. */
const WHOLES = 'article, .item, [data-id], [role="group"], .composer';

let byKeys = false;
addEventListener('pointerdown', () => (byKeys = false), { capture: true, passive: true });
addEventListener('keydown', () => (byKeys = true), { capture: true });
// Screen readers press without a pointer, and without a key of which the page hears. A label presses its field in the same way.
const pressedByReader = ({ isTrusted, detail, target }: MouseEvent) => isTrusted && !detail && !(target instanceof HTMLInputElement);
addEventListener('click', (event) => pressedByReader(event) && (byKeys = true), { capture: true });

/** Whether the last press came from a key or a screen reader: such a user goes on from where the focus is. */
export const goesByKeys = (): boolean => byKeys;

/** A key that is still held down has done its work: whatever gets the focus now isn't meant to be pressed by it. */
export function spareHeldKey(): void {
  const life = new AbortController();
  const options = { capture: true, signal: life.signal };
  const sift = (event: KeyboardEvent) => {
    if (!event.repeat) return life.abort();
    event.preventDefault();
    event.stopPropagation();
  };
  addEventListener('keydown', sift, options);
  addEventListener('keyup', () => life.abort(), options);
}

/** Tab goes round inside the panel. */
export function keepTab(panel: HTMLElement, event: KeyboardEvent): void {
  if (event.key !== 'Tab') return;
  const stops = $$(FOCUSABLE, panel).filter((element) => element.checkVisibility({ visibilityProperty: true }));
  const edge = event.shiftKey ? stops[0] : stops.at(-1);
  const at = document.activeElement;
  if (at !== edge && !(event.shiftKey && at === panel)) return;
  event.preventDefault();
  (event.shiftKey ? stops.at(-1) : stops[0])?.focus();
}

/** Buttons that had the focus when they were switched off to wait for their answer. It is still theirs while nobody else has it. */
export const awaiting = new Set<HTMLElement>();

const isUsable = (element: Element): boolean =>
  element.isConnected &&
  element.checkVisibility({ visibilityProperty: true }) &&
  !element.matches(':disabled, :is([inert], [aria-hidden="true"]), :is([inert], [aria-hidden="true"]) *');

/** The row or the part of the screen around an element, or what is in front of the user by now. */
function partOf(element: Element | null): HTMLElement | undefined {
  const around = element?.isConnected && element.closest<HTMLElement>(`${WHOLES}, ${PARTS}`);
  if (!around) return $$(PARTS).findLast(isUsable);
  return isUsable(around) ? around : partOf(around.parentElement);
}

/** Puts the focus on an element, or on the part of the screen around it where it is out of use. */
export function giveFocus(element: HTMLElement | null): void {
  const target = element && isUsable(element) ? element : partOf(element);
  if (!target) return;
  if (target.tabIndex < 0) target.tabIndex = -1;
  target.focus({ preventScroll: true });
  spareHeldKey();
}

/** What an element does tells it from those beside it; those that only have a place in a row, or nothing but words, are known by what they say. */
export const nameOf = (one: HTMLElement): string =>
  JSON.stringify([one.dataset, one.getAttribute('href'), (!one.dataset.act || one.dataset.at) && one.textContent]);

const rowOf = (one: Element): string | undefined => one.closest<HTMLElement>('[data-id]')?.dataset.id;

interface Departure {
  /** The element itself, or what was around it when that left in its turn. */
  node: Node;
  /** What left together with it. */
  piece: Node;
  change: MutationRecord;
}

/** How a node left the page. */
function departure(node: Node, changes: readonly MutationRecord[]): Departure | undefined {
  let piece = node;
  while (piece.parentNode) piece = piece.parentNode;
  const change = changes.findLast(({ removedNodes }) => [...removedNodes].includes(piece as ChildNode));
  return change && (change.target.isConnected ? { node, piece, change } : departure(change.target, changes));
}

const along = (node: Node | null, way: 'nextSibling' | 'previousSibling'): Node[] => (node ? [node, ...along(node[way], way)] : []);

/** What stood beside a node, and then beside its row: at each step what followed it, then what came before. */
function neighbours(node: Node, piece: Node, change: MutationRecord): Node[] {
  if (node !== piece)
    return [
      ...along(node.nextSibling, 'nextSibling'),
      ...along(node.previousSibling, 'previousSibling'),
      // It may have left its piece before that left the page.
      ...(node.parentNode ? neighbours(node.parentNode, piece, change) : []),
    ];
  const gone = [...change.removedNodes] as Node[];
  const at = gone.indexOf(piece);
  return [
    ...gone.slice(at + 1),
    ...change.addedNodes,
    ...along(change.nextSibling, 'nextSibling'),
    ...gone.slice(0, at).reverse(),
    ...along(change.previousSibling, 'previousSibling'),
  ];
}

/** What stands for an element that has left the page. */
function heir(element: HTMLElement, changes: readonly MutationRecord[]): HTMLElement | undefined {
  const left = departure(element, changes);
  if (!left) return undefined;
  const target = left.change.target as HTMLElement;
  const { act, id } = element.dataset;
  const all = (root: HTMLElement, { localName } = element) =>
    [root, ...$$(localName, root)].filter((one) => one.localName === localName && isUsable(one));
  const rowNow = (row: string | undefined) => (row ? $$(`[data-id="${CSS.escape(row)}"]`, target).find(isUsable) : undefined);

  const row = rowOf(element);
  const same = all(target).find((one) => nameOf(one) === nameOf(element) && rowOf(one) === row) ?? rowNow(row);
  if (same) return same;
  // Without a name it may do anything, unless it is a whole, as a message is.
  const isAlike = (one: HTMLElement) =>
    (act || id || one.matches('[role="group"]')) &&
    one.dataset.act === act &&
    !one.dataset.id === !id &&
    one.classList[0] === element.classList[0];
  const beside = neighbours(left.node, left.piece, left.change).flatMap(
    (node) => (node instanceof HTMLElement && (node.isConnected ? node : rowNow(node.dataset.id))) || [],
  );
  for (const there of beside) {
    const like = all(there).find(isAlike);
    if (like) return like;
  }
  // No other row has such a button: the next one has the focus as a whole.
  const whole = element.closest<HTMLElement>(WHOLES);
  const isRow = (one: HTMLElement) => one.classList[0] === whole?.classList[0];
  if (whole && whole !== element && !whole.isConnected)
    for (const there of beside) {
      const next = all(there, whole).find(isRow);
      if (next) return next;
    }
  return partOf(target);
}

interface Followed {
  at: HTMLElement | null;
}

/** What had the focus last. */
const focus: Followed = { at: null };
const followed = new Set([focus]);

function settle(changes: readonly MutationRecord[]): void {
  const before = focus.at;
  for (const one of followed) if (one.at && !one.at.isConnected) one.at = heir(one.at, changes) ?? null;
  if (before && focus.at !== before && document.activeElement === document.body) giveFocus(focus.at);
}

const watcher = new MutationObserver(settle);

/** Gives the focus on at once, where a change must not wait for the end of its turn. */
export const passFocus = (): void => settle(watcher.takeRecords());

watcher.observe(document.documentElement, { childList: true, subtree: true });

addEventListener(
  'focusin',
  ({ target }) => {
    focus.at = target as HTMLElement;
  },
  { capture: true },
);
addEventListener(
  'focusout',
  ({ target, relatedTarget }) => {
    const left = target as HTMLElement;
    if (relatedTarget || left !== focus.at) return;
    requestAnimationFrame(() => {
      if (document.activeElement !== document.body || focus.at !== left || awaiting.has(left)) return;
      // Whoever clicks beside everything wants no focus.
      if (isUsable(left)) focus.at = null;
      else giveFocus(left);
    });
  },
  { capture: true },
);

/** Tells what stands for an element by now, until the signal fires. */
export function follow(element: HTMLElement | null, signal: AbortSignal): () => HTMLElement | null {
  const one: Followed = { at: element === document.body ? null : element };
  followed.add(one);
  signal.addEventListener('abort', () => followed.delete(one));
  return () => {
    passFocus();
    return one.at;
  };
}

/** Who has the focus, or waits for it to come back while what is around has it. */
export function focusedNow(): HTMLElement | null {
  const at = document.activeElement as HTMLElement | null;
  return [...awaiting].findLast((one) => at?.contains(one)) ?? at;
}
