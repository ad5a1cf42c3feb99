import type { BookSheet, Note } from '../../book';
import { readArea } from '../areas';
import type { Package } from '../package';
import { elements } from './xml';

/** Where the notes of cells are, and their conversations, which old programs show as notes with a hint to buy a newer one. */
const KINDS = { comments: 'comment', threadedComment: 'threadedComment' };

/** Finds the notes on the cells of a sheet. */
export async function readNotes(parts: Package, { part }: BookSheet): Promise<Note[]> {
  const relations = part ? await parts.relations(part.path) : [];
  const notes = new Map<string, string>();
  for (const [kind, name] of Object.entries(KINDS)) {
    const found = new Map<string, string[]>();
    for (const { type, target } of relations) {
      if (type !== kind || !parts.has(target)) continue;
      // If the notes are damaged, the cells are still shown.
      const tree = await parts.tree(target).catch(() => null);
      for (const note of tree ? elements(tree, name) : []) {
        const place = note.getAttribute('ref') ?? '';
        const words = elements(note, kind === 'comments' ? 't' : 'text').map(({ textContent }) => textContent);
        found.set(place, [...(found.get(place) ?? []), words.join('').trim()]);
      }
    }
    for (const [place, words] of found) notes.set(place, words.join('\n'));
  }
  return [...notes].flatMap(([place, text]) => {
    const area = readArea(place);
    return area && text ? { area, text } : [];
  });
}
