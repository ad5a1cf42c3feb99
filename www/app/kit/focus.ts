/*
 * When the focused element leaves the page, its successor gets the focus: the same thing where it was drawn anew, the same kind of button
 * in the next row, or else the part of the screen around it. Never a button that does something else: somebody who presses Enter twice
 * would set that off unawares.
 */

import { $$ } from './html';

/** Elements that Tab can reach. */
export const FOCUSABLE =
  ':is(a[href], button:enabled, input:enabled, textarea:enabled, select:enabled, iframe, [tabindex]):not([tabindex="-1"])';

/** Whether the user types or chooses there. Nothing may take the focus from such a field unasked. */
export const isField = (element: Element | null): boolean => !!element?.matches('input, textarea, select, [contenteditable]');

/** The parts of the screen that can have the focus as a whole. An empty conversation column can't. */
const PARTS = '[role="dialog"], .page, .side-panel, .tab, [role="tabpanel"], #app > section:not(.desk-empty)';

/** Elements that stand for one thing with its buttons, such as a row. From there, Tab goes on to the buttons. */
const WHOLES = 'article, .item, [data-id], [role="group"], .composer';

let byKeys = false;
addEventListener('pointerdown', () => (byKeys = false), { capture: true, passive: true });
addEventListener('keydown', () => (byKeys = true), { capture: true });
// Screen readers click without a pointer, and without a key event. So does a label for its field, which doesn't count.
const pressedByReader = ({ isTrusted, detail, target }: MouseEvent) => isTrusted && !detail && !(target instanceof HTMLInputElement);
addEventListener('click', (event) => pressedByReader(event) && (byKeys = true), { capture: true });

/** Whether the last press came from a key or a screen reader. Such a user needs the focus to stay where they are. */
export const goesByKeys = (): boolean => byKeys;

/** Ignores the key that is held down at this moment, so that it doesn't press what gets the focus next. */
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

/**
 * Buttons that lost the focus because they were disabled while they wait for an answer. They get it back, unless something else has it by
 * then.
 */
export const awaiting = new Set<HTMLElement>();

const isUsable = (element: Element): boolean =>
  element.isConnected &&
  element.checkVisibility({ visibilityProperty: true }) &&
  !element.matches(':disabled, :is([inert], [aria-hidden="true"]), :is([inert], [aria-hidden="true"]) *');

/** The row or part of the screen around an element, or the topmost part when the element is gone. */
function partOf(element: Element | null): HTMLElement | undefined {
  const around = element?.isConnected && element.closest<HTMLElement>(`${WHOLES}, ${PARTS}`);
  if (!around) return $$(PARTS).findLast(isUsable);
  return isUsable(around) ? around : partOf(around.parentElement);
}

/** Focuses an element, or the part of the screen around it if the element can't be used. */
export function giveFocus(element: HTMLElement | null): void {
  const target = element && isUsable(element) ? element : partOf(element);
  if (!target) return;
  if (target.tabIndex < 0) target.tabIndex = -1;
  target.focus({ preventScroll: true });
  spareHeldKey();
}

/** Identifies a button among those beside it: by its data attributes, or by its text when it has no `data-act`, or only `data-at`. */
export const nameOf = (one: HTMLElement): string =>
  JSON.stringify([one.dataset, one.getAttribute('href'), (!one.dataset.act || one.dataset.at) && one.textContent]);

const rowOf = (one: Element): string | undefined => one.closest<HTMLElement>('[data-id]')?.dataset.id;

interface Departure {
  /** The element, or the one around it that was removed later. */
  node: Node;
  /** What was removed together with it. */
  piece: Node;
  change: MutationRecord;
}

function departure(node: Node, changes: readonly MutationRecord[]): Departure | undefined {
  let piece = node;
  while (piece.parentNode) piece = piece.parentNode;
  const change = changes.findLast(({ removedNodes }) => [...removedNodes].includes(piece as ChildNode));
  return change && (change.target.isConnected ? { node, piece, change } : departure(change.target, changes));
}

const along = (node: Node | null, way: 'nextSibling' | 'previousSibling'): Node[] => (node ? [node, ...along(node[way], way)] : []);

/** What was beside a removed node, and then beside its row: first what followed, then what came before. */
function neighbours(node: Node, piece: Node, change: MutationRecord): Node[] {
  if (node !== piece)
    return [
      ...along(node.nextSibling, 'nextSibling'),
      ...along(node.previousSibling, 'previousSibling'),
      // The node may have been removed from `piece` before that left the page.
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

/** The successor of an element that has left the page. */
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
  // A button without `data-act` may do anything, so it has no equal in other rows. Groups have.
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
  // No other row has such a button, so the next row itself gets the focus.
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

/** The element that had the focus last. */
const focus: Followed = { at: null };
const followed = new Set([focus]);

function settle(changes: readonly MutationRecord[]): void {
  const before = focus.at;
  for (const one of followed) if (one.at && !one.at.isConnected) one.at = heir(one.at, changes) ?? null;
  if (before && focus.at !== before && document.activeElement === document.body) giveFocus(focus.at);
}

const watcher = new MutationObserver(settle);

/** Passes the focus on at once, without waiting for the `MutationObserver`. */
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
      // Whoever clicks on an empty place wants no focus.
      if (isUsable(left)) focus.at = null;
      else giveFocus(left);
    });
  },
  { capture: true },
);

/** Keeps track of an element: the returned function gives it, or its successor, until the signal fires. */
export function follow(element: HTMLElement | null, signal: AbortSignal): () => HTMLElement | null {
  const one: Followed = { at: element === document.body ? null : element };
  followed.add(one);
  signal.addEventListener('abort', () => followed.delete(one));
  return () => {
    passFocus();
    return one.at;
  };
}

/** The focused element, or the disabled button that waits to get the focus back. */
export function focusedNow(): HTMLElement | null {
  const at = document.activeElement as HTMLElement | null;
  return [...awaiting].findLast((one) => at?.contains(one)) ?? at;
}
