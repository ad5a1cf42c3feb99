/*
 * Builds tables whose cells can all take the caret, and moves it between them; newTable and
 * nextCell both make rows through addRow.
 */
import { putCaret } from './lines';

export function newTable(columns: number, rows: number): HTMLTableElement {
  const table = document.createElement('table');
  const body = table.createTBody();
  for (let row = 0; row < rows; row++) addRow(body, columns);
  return table;
}

function addRow(body: HTMLTableSectionElement, columns: number): HTMLTableRowElement {
  const row = body.insertRow();
  // The br gives an empty cell a line for the caret.
  for (let i = 0; i < columns; i++) row.insertCell().append(document.createElement('br'));
  return row;
}

/** Moves the caret to the next or previous cell. After the last one, a row is added. */
export function nextCell(cell: HTMLElement, back: boolean): void {
  const table = cell.closest('table')!;
  const cells = [...table.rows].flatMap((row) => [...row.cells]).filter((other) => !other.classList.contains('vm'));
  const next = cells[cells.indexOf(cell as HTMLTableCellElement) + (back ? -1 : 1)];
  if (next) return putCaret(next);
  if (back) return;
  const last = table.rows[table.rows.length - 1]!;
  // Spans are summed, not cells counted: a last row with spans of 2 and 1 gets 3 cells below it.
  const columns = [...last.cells].reduce((sum, { colSpan }) => sum + colSpan, 0);
  putCaret(addRow(last.parentElement as HTMLTableSectionElement, columns).cells[0]!);
}
