import { areaAfter, type BookSheet, type Move, spanAfter } from '../../book';
import { formulaAfter, type Origins } from '../../formula';
import { areaText, readArea } from '../areas';

const FORMULAS = new Set(['f', 'formula', 'formula1', 'formula2', 'definedName', 'calculatedColumnFormula', 'totalsRowFormula']);
const FORMULAS_OF = { hyperlink: 'location', sp: 'textlink' } as const;
const AREAS = ['ref', 'sqref', 'activeCell', 'topLeftCell'];
/** Elements that must stay in the file even when they are empty. */
const LASTING = new Set(['sheetView', 'commentList']);

/** The present place of a list of areas ("A1:B2 D4"). Empty when all of them were removed. */
function areasAfter(text: string, { moves }: BookSheet): string {
  const areas = text.split(' ').map((one) => {
    const area = readArea(one);
    const moved = areaAfter(area, moves);
    return area ? moved && areaText(moved) : one;
  });
  return areas.filter(Boolean).join(' ');
}

/** Removes an element, and its parent if that is empty then: other programs call a file with an empty list damaged. */
export function drop(element: Element): void {
  const parent = element.parentElement;
  if (!parent || element.localName === 'selection') return;
  element.remove();
  if (!parent.parentElement || LASTING.has(parent.localName)) return;
  if (!parent.children.length) drop(parent);
  else if (parent.hasAttribute('count')) parent.setAttribute('count', String(parent.children.length));
}

/** Updates all references to cells in a part of the file: in charts, named areas, notes, conditional formats and drawings. */
export function follow(tree: Document, origins: Origins, owner?: BookSheet): void {
  for (const element of tree.querySelectorAll('*')) {
    const { localName } = element;
    const text = element.children.length ? '' : (element.textContent ?? '');
    if (FORMULAS.has(localName) && text) element.textContent = formulaAfter(text, origins, owner);
    const attribute = FORMULAS_OF[localName as keyof typeof FORMULAS_OF];
    const formula = attribute && element.getAttribute(attribute);
    if (formula) element.setAttribute(attribute, formulaAfter(formula, origins, owner));
    const sheet = origins.get(element.getAttribute('sheet')?.toLowerCase() ?? '') ?? owner;
    if (!sheet) continue;
    if (element.hasAttribute('sheet') && sheet !== owner) element.setAttribute('sheet', sheet.name);
    if (localName === 'from') followAnchor(element, sheet.moves);
    if (localName === 'pane') followFrozen(element, sheet.moves);
    if (localName === 'sqref') {
      element.textContent = areasAfter(text, sheet);
      if (!element.textContent) drop(element.parentElement!);
    }
    for (const name of AREAS) {
      const before = element.getAttribute(name);
      if (!before) continue;
      const after = areasAfter(before, sheet);
      if (after) element.setAttribute(name, after);
      else if (name.endsWith('ref')) drop(element);
    }
  }
}

/** Rows and columns inserted or removed among the frozen ones change their number. */
function followFrozen(pane: Element, moves: readonly Move[]): void {
  if (!pane.getAttribute('state')?.startsWith('frozen')) return;
  for (const move of moves) {
    if (!('axis' in move)) continue;
    const name = move.axis === 'r' ? 'ySplit' : 'xSplit';
    const count = Number(pane.getAttribute(name));
    if (count > 0 && move.at < count) pane.setAttribute(name, String(Math.max(1, count + move.by)));
  }
}

/** Moves a drawing with its cells. If its row or column was removed, it goes to the next one. */
function followAnchor(from: Element, moves: readonly Move[]): void {
  const to = from.nextElementSibling?.localName === 'to' ? from.nextElementSibling : from;
  for (const axis of ['r', 'c'] as const) {
    const [first, last] = [from, to].map((corner) =>
      [...corner.children].find(({ localName }) => localName === (axis === 'r' ? 'row' : 'col')),
    );
    if (!first || !last) continue;
    const span = spanAfter([Number(first.textContent), Number(last.textContent)], axis, moves);
    first.textContent = String(span[0]);
    last.textContent = String(span[1]);
  }
}

/** The frames of notes are in VML, which often isn't valid XML. */
export const followNotes = (drawing: string, { moves }: BookSheet): string =>
  drawing.replace(/<v:shape\s[\s\S]*?<\/v:shape>/g, (shape) => {
    const [row, column] = ['Row', 'Column'].map((name) => new RegExp(`<x:${name}>\\s*(\\d+)`).exec(shape)?.[1]);
    if (row === undefined || column === undefined) return shape;
    const place = { c: Number(column), r: Number(row) };
    const now = areaAfter({ from: place, to: place }, moves)?.from;
    if (!now) return '';
    const steps = [now.c - place.c, now.r - place.r];
    return shape
      .replace(/(<x:Row>)\s*\d+/, `$1${now.r}`)
      .replace(/(<x:Column>)\s*\d+/, `$1${now.c}`)
      .replace(/(<x:Anchor>)([^<]*)/, (_, tag: string, list: string) => {
        // Column, pixels, row, pixels: first of one corner, then of the other.
        const numbers = list.split(',').map((number, i) => Number(number) + (i % 2 ? 0 : steps[(i / 2) % 2]));
        return tag + numbers.join(', ');
      });
  });
