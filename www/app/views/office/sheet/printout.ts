/*
 * Builds the HTML for printing one sheet from its used cells, with the engine's values and a few
 * formats as inline styles.
 */
import { colour, type Html, html } from '#kit/html';
import { type BookSheet, colName, shown } from '#office/book';
import type { SheetEngine } from '#office/formula';

/** Browsers can't print larger tables. */
const MOST_CELLS = 1_000_000;

/** The sheet as a table with headings and row numbers. Hidden columns and rows aren't printed. */
export function printout({ name, cells, hiddenColumns }: BookSheet, engine: SheetEngine): Html {
  const { cols, rows } = cells.extent();
  // Hidden columns and rows count too: 20 columns by 60,000 rows make 1,200,000 cells, which
  // throws before any cell is built.
  if (cols * rows > MOST_CELLS) throw new Error('Таблица слишком большая для печати');
  // Filtering keeps the sheet's own indices, so headings still match: of 0, 1 and 2 with 1 hidden,
  // 0 and 2 remain. An empty sheet starts with one column.
  const columns = Array.from({ length: Math.max(cols, 1) }, (_, c) => c).filter((c) => !hiddenColumns.has(c));
  const cellAt = (c: number, r: number): Html => {
    const cell = cells.at(c, r);
    if (!cell) return html`<td></td>`;
    const value = engine.at(c, r);
    const fill = colour(cell.bg);
    const style = [typeof value === 'number' && 'text-align:right', cell.b && 'font-weight:bold', fill && `background:${fill}`];
    return html`<td style="${style.filter(Boolean).join(';')}">${shown(value, cell)}</td>`;
  };
  const lines = Array.from({ length: Math.max(rows, 1) }, (_, r) => r)
    .filter((r) => !cells.isHidden(r))
    .map((r) => html`<tr><td class="hd">${r + 1}</td>${columns.map((c) => cellAt(c, r))}</tr>`);
  return html`<h3>${name}</h3><table class="sheet"><tr><td class="hd"></td>${columns.map((c) => html`<td class="hd">${colName(c)}</td>`)}</tr>${lines}</table>`;
}
