import { type Book, type Cell, type CsvForm, MOST_COLUMNS, MOST_ROWS, newBook, readDay } from '../../book';
import type { Encoding } from '../../decode';
import { inTurns } from '../turns';
import { fieldText } from '../write/csv';
import { tooLarge } from './failures';
import { keepsDigits, readNumber } from './numbers';

/** The longest cell. Millions of characters would freeze the page. */
const LONGEST = 1_000_000;

/** Reads a CSV file with any separator. `Book.csv` keeps its form for saving. */
export const readCsv = (text: string, encoding: Encoding = { name: 'utf-8', mark: true }): Promise<Book> => inTurns(read(text, encoding));

function* read(text: string, encoding: Encoding): Generator<void, Book> {
  const book = newBook();
  const { cells } = book.sheets[0];
  const separator = separatorOf(text);
  const form: CsvForm = { separator, lineEnd: '\r\n', endsLine: false, quotesTexts: false, quotesNumbers: false, comma: false, encoding };
  const seen = new Seen();
  const stop = new RegExp(`[${separator}"\r\n]`, 'g');
  let [c, r, at, start, field] = [0, 0, 0, 0, ''];
  for (let steps = 1; ; steps++) {
    if (steps % 1000 === 0) yield;
    stop.lastIndex = at;
    const end = stop.test(text) ? stop.lastIndex - 1 : text.length;
    field += text.slice(at, end);
    at = end + 1;
    if (field.length > LONGEST) throw tooLarge();
    if (text[end] === '"' && field) {
      // A quote opens a quoted passage only at the start of a field: 3,5" are inches.
      field += '"';
      continue;
    }
    if (text[end] === '"') {
      const close = closingQuote(text, at);
      field += text.slice(at, close).replaceAll('""', '"');
      at = close + 1;
      continue;
    }
    if (c >= MOST_COLUMNS || r >= MOST_ROWS) throw tooLarge();
    const spelled = text.slice(start, end);
    if (field) cells.put(c, r, { ...cellOf(field), fileV: spelled });
    if (field) seen.add(field, spelled);
    if (end >= text.length || text[end] !== separator) {
      // The last line break doesn't begin another row.
      if (end < text.length || c || spelled) cells.begin(r, { fields: c + 1 });
      else form.endsLine = r > 0;
    }
    if (end >= text.length) break;
    field = '';
    if (text[end] === separator) c++;
    else {
      const lineEnd = text[end] === '\r' && text[at] === '\n' ? '\r\n' : text[end];
      if (!r) form.lineEnd = lineEnd;
      at = end + lineEnd.length;
      [c, r] = [0, r + 1];
    }
    start = at;
  }
  book.csv = { ...form, ...seen.habits() };
  // Values that would be saved in the same spelling anyway don't need `fileV`.
  for (const row of cells.rows()) {
    for (const [i, cell] of row.cells.entries()) {
      if (fieldText(cell.v ?? '', cell.format, book.csv) === cell.fileV) cells.put(row.cols[i], row.r, { ...cell, fileV: undefined });
    }
    yield;
  }
  return book;
}

/** Counts how a file writes its fields, so that new ones get the same form. */
class Seen {
  private texts = 0;
  private numbers = 0;
  private quotedTexts = 0;
  private quotedNumbers = 0;
  private comma = false;

  add(field: string, spelled: string): void {
    const quoted = Number(spelled.startsWith('"'));
    if (!/^[-+\d.,\s]+$/.test(field)) {
      this.texts++;
      this.quotedTexts += quoted;
      return;
    }
    this.numbers++;
    this.quotedNumbers += quoted;
    this.comma ||= /^[-+\s\d]*,\d+\s*$/.test(field);
  }

  habits(): Pick<CsvForm, 'quotesTexts' | 'quotesNumbers' | 'comma'> {
    const { texts, numbers, quotedTexts, quotedNumbers, comma } = this;
    return { quotesTexts: texts > 0 && quotedTexts === texts, quotesNumbers: numbers > 0 && quotedNumbers === numbers, comma };
  }
}

/** How many lines to read to find the separator. */
const LINES_TO_JUDGE = 20;

/** The separator: the most frequent of the three. Commas inside numbers don't count. */
function separatorOf(text: string): string {
  const lines = text.slice(0, LONGEST).split(/\r\n?|\n/, LINES_TO_JUDGE);
  const plain = lines.join('\n').replace(/"(?:[^"]|"")*"/g, '');
  const count = (pattern: RegExp) => plain.match(pattern)?.length ?? 0;
  const commas = count(/(?<!\d),|,(?!\d)/g);
  const [semicolons, tabs] = [count(/;/g), count(/\t/g)];
  if (tabs > semicolons && tabs >= commas) return '\t';
  return semicolons > commas ? ';' : ',';
}

/** The end of a quoted passage. Two quotes in a row stand for one character. */
function closingQuote(text: string, from: number): number {
  let at = text.indexOf('"', from);
  while (at >= 0 && text[at + 1] === '"') at = text.indexOf('"', at + 2);
  return at < 0 ? text.length : at;
}

/** A date, or a number if no digits get lost: "007" and the twenty digits of an account stay texts. */
function cellOf(field: string): Cell {
  const text = field.trim().replace(',', '.');
  const number = /^0\d/.test(text) ? undefined : readNumber(text);
  return number !== undefined && keepsDigits(text) ? { v: number } : (readDay(field) ?? { v: field });
}
