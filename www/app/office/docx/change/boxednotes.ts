import { boxAround } from '../read/boxes';
import { descendants } from '../read/xml';
import { dropPart } from './xml';

/** Removes notes that were moved into text boxes: other programs refuse to open such a file. Returns whether there were any. */
export function dropBoxedNotes(body: Element): boolean {
  const notes = ['footnoteReference', 'endnoteReference'].flatMap((name) => descendants(body, name)).filter(boxAround);
  for (const note of notes) dropPart(note);
  return notes.length > 0;
}
