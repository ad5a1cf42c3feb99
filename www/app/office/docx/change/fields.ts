import { boxAround } from '../read/boxes';
import { attribute } from '../read/xml';
import type { Part } from './parts';
import type { Piece } from './writer';
import { dropPart } from './xml';

/** Groups the parts that belong to the code of the same field, for fields that begin and end among `parts`. Their results don't count. */
export function fieldsIn(parts: readonly Part[]): Map<Part, Part[]> {
  const fields = new Map<Part, Part[]>();
  const open: Part[][] = [];
  for (const part of parts) {
    const type = part.node?.localName === 'fldChar' && attribute(part.node, 'fldCharType');
    if (type === 'begin') open.push([]);
    if (!part.text) open.at(-1)?.push(part);
    if (type !== 'end') continue;
    const field = open.pop();
    for (const own of field ?? []) fields.set(own, field!);
  }
  return fields;
}

/**
 * The marks of fields that lack their beginning or end. A table of contents is a field from its first line to its last, so a single line
 * that is moved or copied has only a half. Other programs may hide all text behind that.
 */
export function halvesIn(root: Element): Element[] {
  const halves: Element[] = [];
  const open = new Map<Element | null, Element[][]>();
  for (const mark of root.querySelectorAll('fldChar, instrText')) {
    const box = boxAround(mark);
    if (!open.has(box)) open.set(box, []);
    const fields = open.get(box)!;
    const type = attribute(mark, 'fldCharType');
    if (type === 'begin') fields.push([]);
    (fields.at(-1) ?? halves).push(mark);
    if (type === 'end') fields.pop();
  }
  return [...halves, ...[...open.values()].flat(2)];
}

/** Removes half fields. Their results stay as plain text. */
export function dropHalves(root: Element): void {
  for (const half of halvesIn(root)) dropPart(half);
}

/** Fields whose results other programs don't recompute. */
const KEEPS_CHANGES = /^\s*(?:HYPERLINK|FORM|TOC|ADDIN)/;

/**
 * Other programs recompute the results of most fields, and the user's changes in them would be lost. So a changed result becomes plain
 * text: this returns the marks of its field, or the element around it.
 */
export function overwritten(
  parts: readonly Part[],
  isGone: (part: Part) => boolean,
  added: Map<Part | undefined, Piece[]>,
): Set<Part | Element> {
  const marks = new Set<Part | Element>();
  for (const field of new Set(fieldsIn(parts).values())) {
    const own = field.filter(({ node }) => /^(?:fldChar|instrText)$/.test(node!.localName));
    const begin = own.find(({ node }) => attribute(node, 'fldCharType') === 'separate');
    const instruction = own.map(({ node }) => node!.textContent).join('');
    if (!begin || KEEPS_CHANGES.test(instruction)) continue;
    const result = parts.slice(parts.indexOf(begin) + 1, parts.indexOf(own.at(-1)!) + 1);
    if (result.some((part) => isGone(part) || added.has(part))) for (const part of own) marks.add(part);
  }
  for (const { around } of [...parts.filter(isGone), ...[...added.values()].flat()])
    for (const element of around)
      if (element.localName === 'fldSimple' && !KEEPS_CHANGES.test(attribute(element, 'instr') ?? '')) marks.add(element);
  return marks;
}
