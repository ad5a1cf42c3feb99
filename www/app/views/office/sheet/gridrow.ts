import { h, html } from '#kit/html';
import type { Columns } from './columns';

/** The height of each row in the style sheet, including the headings. */
export const ROW = 24;

/** The appearance of a cell. */
export interface Look {
  text: string;
  /** The CSS classes. */
  marks: string;
  fill: string | null;
  note: string;
}

interface DrawnCell extends Look {
  el: HTMLElement;
  /** The text node. It is reused, since creating new ones costs more. */
  node: Text;
  width: number;
}

/**
 * A drawn row, with its number in a separate column. When the grid scrolls, rows are reused for others: creating
 * elements would cost several times as much.
 */
export class GridRow {
  readonly el = h(html`<tr role="row"></tr>`);
  readonly number = h(html`<th></th>`);
  r = -1;
  private cells: DrawnCell[] = [];
  private first = -1;

  /** Turns this into row `r`, with its cells from column `first` on. */
  show(r: number, isActive: boolean, first: number, looks: readonly Look[], columns: Columns): void {
    if (r !== this.r) this.moveTo(r);
    this.number.className = isActive ? 'hl' : '';
    while (this.cells.length > looks.length) this.cells.pop()!.el.remove();
    while (this.cells.length < looks.length) this.addCell();
    for (const [i, cell] of this.cells.entries()) {
      const width = columns.width(first + i);
      if (first !== this.first) cell.el.ariaColIndex = String(first + i + 1);
      if (width !== cell.width) cell.el.style.width = `${width}px`;
      cell.width = width;
      dress(cell, looks[i]);
    }
    this.first = first;
  }

  private moveTo(r: number): void {
    this.r = r;
    this.el.ariaRowIndex = this.number.textContent = String(r + 1);
    this.el.style.top = this.number.style.top = `${ROW + r * ROW}px`;
  }

  private addCell(): void {
    const el = h(html`<td role="gridcell"></td>`);
    const node = new Text();
    el.append(node);
    this.el.append(el);
    this.cells.push({ el, node, text: '', marks: '', fill: null, note: '', width: 0 });
    this.first = -1;
  }

  remove(): void {
    this.el.remove();
    this.number.remove();
  }
}

/** Applies only the differences. */
function dress(cell: DrawnCell, { text, marks, fill, note }: Look): void {
  if (text !== cell.text) cell.node.data = text;
  if (marks !== cell.marks || note !== cell.note) {
    cell.el.className = marks;
    cell.el.title = note || (marks.includes('old') ? 'Здесь не пересчитать: новый результат покажет другая программа' : '');
  }
  if (fill !== cell.fill) cell.el.style.setProperty('--fill', fill);
  Object.assign(cell, { text, marks, fill, note });
}
