import { inherit, isBlock, isList, retag, wrapLoose } from './lines';

type ListTag = 'ul' | 'ol';

export const entryOf = (line: Element): HTMLElement | null => {
  const entry = line.closest('li');
  // Lines in a table don't belong to the entry around the table.
  return entry?.contains(line.closest('td, th')) ? null : entry;
};

/** The entries of the lines, without those that move along with the one around them. */
const entriesOf = (lines: readonly HTMLElement[]): HTMLElement[] => {
  const entries = new Set(lines.map(entryOf).filter((entry) => entry !== null));
  return [...entries].filter((entry) => !entries.has(entry.parentElement!.closest('li')!));
};

const listOf = (entry: HTMLElement): HTMLElement => entry.parentElement!;

function dropIfEmpty(list: Element): void {
  if (!list.childElementCount) list.remove();
}

/** Neighbours of one kind are one list. */
function joinNext(list: HTMLElement): void {
  const next = list.nextElementSibling;
  if (next?.localName !== list.localName) return;
  list.append(...next.childNodes);
  next.remove();
}

/** What of the list stands after the entry becomes a list of its own. */
function cutAfter(entry: HTMLElement): HTMLElement | null {
  const list = listOf(entry);
  const rest = list.cloneNode() as HTMLElement;
  while (entry.nextSibling) rest.append(entry.nextSibling);
  rest.removeAttribute('start');
  return rest.childElementCount ? rest : null;
}

/** Moves the entry one level out. Of the outermost level only its paragraphs remain. */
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

/** Takes the line out of every list around it. */
export function leaveLists(line: HTMLElement): HTMLElement {
  // An entry without anything to see in it would leave nothing behind.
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

/** Makes entries of the lines, or, when all are entries of such a list already, lines again. */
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
