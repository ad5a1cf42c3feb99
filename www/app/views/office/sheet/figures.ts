import { pluralForm } from '#common/format';
import { latest } from '#core/async';
import { fill, html } from '#kit/html';
import { disp } from '#office/book';
import { isError, type Scalar } from '#office/formula';
import { inTurns } from '#office/xlsx';
import type { OpenBook } from './openbook';
import type { Area } from './selection';

interface Figures {
  /** The number of values, and how many of them are numbers. */
  values: number;
  numbers: number;
  sum: number;
  /** The first error among the values, which makes a sum impossible. */
  error?: string;
}

/** A single formula may depend on a hundred thousand others. */
const STEP_MS = 8;

/**
 * Adds up an area with up to a million values. As a generator it can pause after every row, and it stops when the
 * selection has changed.
 */
function* figuresOf({ sheet, engine }: OpenBook, area: Area, wanted: () => boolean): Generator<void, Figures> {
  const figures: Figures = { values: 0, numbers: 0, sum: 0 };
  const rows = sheet.cells.rows();
  for (let i = sheet.cells.rowFrom(area.top); i < rows.length && rows[i].r <= area.bottom; i++) {
    const { r, cols } = rows[i];
    for (let j = rows[i].from(area.left); j < cols.length && cols[j] <= area.right; j++) {
      let value: Scalar | undefined;
      while ((value = engine.atBy(performance.now() + STEP_MS, cols[j], r)) === undefined) yield;
      if (value === '') continue;
      figures.values++;
      if (!figures.error && isError(value)) figures.error = value;
      if (typeof value !== 'number') continue;
      figures.numbers++;
      figures.sum += value;
    }
    yield;
    if (!wanted()) break;
  }
  return figures;
}

const rounded = (value: number, places: number): string => disp(Number(value.toFixed(places)));

/** Shows sum, average and count of the selected cells in the status bar. */
export function showFigures(book: OpenBook, foot: HTMLElement): void {
  const begin = latest();
  const draw = async () => {
    const current = begin();
    const { values, numbers, sum, error } = await inTurns(figuresOf(book, book.selection.area, current));
    if (!current()) return;
    const { name, cells } = book.sheet;
    fill(
      foot,
      values > 1
        ? html`<span>Сумма: <b>${error ?? rounded(sum, 10)}</b></span><span>Среднее: <b>${error ?? (numbers ? rounded(sum / numbers, 6) : '—')}</b></span
            ><span>Количество: <b>${values}</b></span>`
        : html`<span>${name} · ${disp(cells.size)} ${pluralForm(cells.size, 'заполненная ячейка', 'заполненные ячейки', 'заполненных ячеек')}</span
            ><span class="hint-keys">Enter — изменить · Ctrl+C / Ctrl+V — копировать и вставить</span>`,
    );
  };
  book.onDraw(() => void draw());
}
