import { type BookSheet, written } from '../../book';
import { makeEngine } from '../../formula';

/** In a larger area the rows end with their last value: a single cell in the last row and column would make 17 gigabytes of semicolons. */
const MOST_FIELDS = 10_000_000;

/** Writes the values of a sheet the way Russian programs expect it: with semicolons and a byte-order mark. `sheets` are those of its book. */
export function writeCsv(sheet: BookSheet, sheets?: readonly BookSheet[]): Blob {
  const { cols: width, rows: height } = sheet.cells.extent();
  const length = width * height > MOST_FIELDS ? 0 : width;
  const blank = ';'.repeat(Math.max(length - 1, 0));
  const engine = makeEngine(sheet, sheets);
  const lines: string[] = [];
  for (const { r, cols, cells } of sheet.cells.rows()) {
    if (!cells.length) continue;
    while (lines.length < r) lines.push(blank);
    const fields: string[] = Array(length).fill('');
    for (const [i, c] of cols.entries()) {
      const text = cells[i].fileV ?? written(engine.at(c, r), cells[i].format);
      if (!text) continue;
      while (fields.length < c) fields.push('');
      fields[c] = quoted(text);
    }
    lines.push(fields.join(';'));
  }
  return new Blob(['\ufeff', lines.join('\r\n')], { type: 'text/csv;charset=utf-8' });
}

const quoted = (text: string): string => (/[;"\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
