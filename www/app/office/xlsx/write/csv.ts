import { type BookSheet, type CsvForm, written } from '../../book';
import { encoded } from '../../decode';
import { makeEngine } from '../../formula';

/** In a larger area, rows end with their last value. Otherwise a single cell in the last row and column would make 17 GB of semicolons. */
const MOST_FIELDS = 10_000_000;

/** The form that Russian programs expect. */
const USUAL: CsvForm = {
  separator: ';',
  lineEnd: '\r\n',
  endsLine: false,
  quotesTexts: false,
  quotesNumbers: false,
  comma: false,
  encoding: { name: 'utf-8', mark: true },
};

/** Writes the values of a sheet as CSV, in the form of its file. `sheets` are all sheets of the book. */
export function writeCsv(sheet: BookSheet, sheets?: readonly BookSheet[], form = USUAL): Blob {
  const { cols: width, rows: height } = sheet.cells.extent();
  const { separator } = form;
  const engine = makeEngine(sheet, sheets);
  const lines: string[] = [];
  const rows = sheet.cells.rows().filter((row) => row.width || row.file?.fields !== undefined);
  const usual = rows[0]?.file?.fields ?? (width * height > MOST_FIELDS ? 0 : width);
  const blank = separator.repeat(Math.max(usual - 1, 0));
  for (const { r, cols, cells, file } of rows) {
    while (lines.length < r) lines.push(blank);
    const fields: string[] = Array(file?.fields ?? usual).fill('');
    for (const [i, c] of cols.entries()) {
      const { fileV, format } = cells[i];
      const text = fileV ?? fieldText(engine.at(c, r), format, form);
      if (!text) continue;
      while (fields.length < c) fields.push('');
      fields[c] = text;
    }
    lines.push(fields.join(separator));
  }
  if (form.endsLine) lines.push('');
  return new Blob([encoded(lines.join(form.lineEnd), form.encoding)], { type: `text/csv;charset=${form.encoding.name}` });
}

/** The text of a field. */
export function fieldText(value: number | string | boolean, format: string | undefined, form: CsvForm): string {
  const isNumber = typeof value === 'number';
  const text = written(value, format);
  const spelled = isNumber && form.comma && /^-?\d+\.\d+%?$/.test(text) ? text.replace('.', ',') : text;
  const needsQuotes = spelled.includes(form.separator) || /["\r\n]/.test(spelled);
  return spelled && (needsQuotes || (isNumber ? form.quotesNumbers : form.quotesTexts)) ? `"${spelled.replaceAll('"', '""')}"` : spelled;
}
