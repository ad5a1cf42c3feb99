import { inherit, isBlock, isList, retag, wrapLoose } from './lines';

type ListTag = 'ul' | 'ol';

export const entryOf = (line: Element): HTMLElement | null => {
  const entry = line.closest('li');
  // A line in a table doesn't belong to a list item around the table.
  return entry?.contains(line.closest('td, th')) ? null : entry;
};

/** The list items of the lines, without those inside another one of them. */
const entriesOf = (lines: readonly HTMLElement[]): HTMLElement[] => {
  const entries = new Set(lines.map(entryOf).filter((entry) => entry !== null));
  return [...entries].filter((entry) => !entries.has(entry.parentElement!.closest('li')!));
};

const listOf = (entry: HTMLElement): HTMLElement => entry.parentElement!;

function dropIfEmpty(list: Element): void {
  if (!list.childElementCount) list.remove();
}

/** Joins a list with the next one, if both are of the same kind. */
function joinNext(list: HTMLElement): void {
  const next = list.nextElementSibling;
  if (next?.localName !== list.localName) return;
  list.append(...next.childNodes);
  next.remove();
}

/** Moves the items after this one into a new list. */
function cutAfter(entry: HTMLElement): HTMLElement | null {
  const list = listOf(entry);
  const rest = list.cloneNode() as HTMLElement;
  while (entry.nextSibling) rest.append(entry.nextSibling);
  rest.removeAttribute('start');
  return rest.childElementCount ? rest : null;
}

/** Moves a list item one level up. On the first level, it becomes a paragraph. */
export function outdentEntry(entry: HTMLElement): void {
  const list = listOf(entry);
  const outer = list.parentElement!.closest('li');
  const rest = cutAfter(entry);
  if (outer && (list.parentElement === outer || isList(list.parentElement))) {
    const inner = entry.lastElementChild;
    if (rest) entry.append(rest);
    if (isList(inner)) joinNext(inner);
    outer.after(entry);
    dropIfEmpty(list);
    return;
  }
  wrapLoose(entry);
  const blocks = [...entry.children];
  if (blocks[0]) inherit(blocks[0], entry);
  const inner = blocks.at(-1);
  list.after(...blocks, ...(rest ? [rest] : []));
  entry.remove();
  if (isList(inner)) joinNext(inner);
  const next = blocks.find(isList) ?? rest;
  const number = list instanceof HTMLOListElement ? list.start + list.children.length : 1;
  if (next instanceof HTMLOListElement && number > 1) next.start = number;
  dropIfEmpty(list);
}

/** Removes a line from all lists around it. */
export function leaveLists(line: HTMLElement): HTMLElement {
  // Without a `<br>`, an empty item would disappear.
  if (!line.textContent!.trim() && !line.childElementCount) line.append(document.createElement('br'));
  const seen = line.localName === 'li' ? [...line.childNodes].filter((node) => node instanceof Element || node.textContent!.trim()) : [];
  const first = seen.find((node) => !isBlock(node)) ?? seen[0];
  for (let entry = entryOf(line); entry; entry = first ? entryOf(first.parentElement!) : entryOf(line)) outdentEntry(entry);
  return isBlock(first) ? first : ((first?.parentElement as HTMLElement | undefined) ?? line);
}

export function indentEntries(lines: readonly HTMLElement[]): void {
  for (const entry of entriesOf(lines)) {
    const before = entry.previousElementSibling;
    if (!before) continue;
    const last = before.lastElementChild;
    const list = isList(last) ? last : document.createElement(listOf(entry).localName);
    before.append(list);
    list.append(entry);
  }
}

export function outdentEntries(lines: readonly HTMLElement[]): void {
  for (const entry of entriesOf(lines).reverse()) outdentEntry(entry);
}

/** Turns lines into list items. If all of them are items of this kind already, they become lines again. */
export function toggleList(lines: readonly HTMLElement[], tag: ListTag): void {
  const entries = lines.map(entryOf);
  if (entries.every((entry) => entry && listOf(entry).localName === tag)) {
    for (const line of lines) leaveLists(line);
    return;
  }
  for (const [i, line] of lines.entries()) {
    const entry = entries[i];
    if (entry) retag(listOf(entry), tag);
    else {
      const list = document.createElement(tag);
      line.replaceWith(list);
      line.style.marginLeft = '';
      list.append(retag(line, 'li'));
      const before = list.previousElementSibling;
      joinNext(list);
      if (before?.localName === tag) joinNext(before as HTMLElement);
    }
  }
}
