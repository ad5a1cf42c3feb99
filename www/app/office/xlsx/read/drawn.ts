import { type BookSheet, type Corner, type Drawn, MOST_COLUMNS, MOST_ROWS } from '../../book';
import type { Package } from '../package';
import { elements } from './xml';

/** The default size of cells in other programs, in pixels. */
const USUAL_WIDTH = 64;
const HEIGHT = 20;
const UNITS_PER_PIXEL = 9525;

/** A sheet may have a photo in each row, but more than this can't be looked at. */
const MOST = 2000;

/** Without a limit, a damaged size would take for ever to measure. */
const MOST_PIXELS = 100_000;

const KINDS: Record<string, string> = { pic: 'Картинка', cxnSp: 'Линия', sp: 'Фигура', grpSp: 'Фигура', contentPart: 'Рисунок' };
const FRAMES = /\/(?:(chart)|(diagram))/;

/** Finds charts, pictures and other drawings over the cells of a sheet. Only their kind and place are shown here. */
export async function readDrawn(parts: Package, { part, colW }: BookSheet): Promise<Drawn[]> {
  const found: Drawn[] = [];
  const ruler = new Ruler((c) => colW.get(c) ?? USUAL_WIDTH);
  for (const { type, target } of part ? await parts.relations(part.path) : []) {
    if (type !== 'drawing' || !parts.has(target)) continue;
    // If a drawing is damaged, the cells are still shown.
    const tree = await parts.tree(target).catch(() => null);
    for (const anchor of tree?.querySelectorAll('twoCellAnchor, oneCellAnchor, absoluteAnchor') ?? []) {
      if (found.length < MOST) found.push({ ...kindOf(anchor), ...placeOf(anchor, ruler) });
    }
  }
  return found;
}

function kindOf(anchor: Element): Pick<Drawn, 'what' | 'words'> {
  const frame = elements(anchor, 'graphicData')[0]?.getAttribute('uri');
  if (frame) {
    const [, chart, diagram] = FRAMES.exec(frame) ?? [];
    return { what: chart ? 'Диаграмма' : diagram ? 'Схема' : 'Объект', words: '' };
  }
  const shape = anchor.querySelector(Object.keys(KINDS).join());
  const texts = shape?.localName === 'sp' ? elements(shape, 't').map(({ textContent }) => textContent) : [];
  const words = texts.join(' ').trim();
  return { what: words ? 'Надпись' : (KINDS[shape?.localName ?? ''] ?? 'Объект'), words };
}

const numberIn = (element: Element, name: string): number => Number(elements(element, name)[0]?.textContent) || 0;
const pixels = (units: number | string | null | undefined): number => Math.min((Number(units) || 0) / UNITS_PER_PIXEL, MOST_PIXELS);

/** Converts between cells and pixels. */
class Ruler {
  constructor(private readonly widthOf: (c: number) => number) {}

  /** The corner in an element: a cell, and an offset in it. The offset may exceed the default height. */
  corner(element: Element): Corner {
    const c = Math.min(numberIn(element, 'col'), MOST_COLUMNS - 1);
    const r = Math.min(numberIn(element, 'row'), MOST_ROWS - 1);
    const [x, y] = ['colOff', 'rowOff'].map((name) => pixels(numberIn(element, name)));
    return { c, r, x: Math.min(1, x / this.widthOf(c)), y: Math.min(1, y / HEIGHT) };
  }

  /** The corner that is some pixels further right and down. */
  beyond({ c, r, x, y }: Corner, right: number, down: number): Corner {
    let left = x * this.widthOf(c) + right;
    let column = c;
    while (left > this.widthOf(column)) left -= this.widthOf(column++);
    const rows = y + down / HEIGHT;
    return { c: column, r: r + Math.floor(rows), x: left / this.widthOf(column), y: rows % 1 };
  }
}

function placeOf(anchor: Element, ruler: Ruler): Pick<Drawn, 'from' | 'to'> {
  const part = (name: string) => [...anchor.children].find(({ localName }) => localName === name);
  const [first, last, place, size] = ['from', 'to', 'pos', 'ext'].map(part);
  const sizeOf = (element: Element | undefined, ...names: string[]) => names.map((name) => pixels(element?.getAttribute(name)));
  const from = first ? ruler.corner(first) : ruler.beyond({ c: 0, r: 0, x: 0, y: 0 }, ...(sizeOf(place, 'x', 'y') as [number, number]));
  return { from, to: last ? ruler.corner(last) : ruler.beyond(from, ...(sizeOf(size, 'cx', 'cy') as [number, number])) };
}
