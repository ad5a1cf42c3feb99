import { type Book, type Cell, MOST_COLUMNS, MOST_ROWS, newBook } from '../../book';
import { inTurns } from '../turns';
import { tooLarge } from './failures';
import { keepsDigits, readNumber } from './numbers';

/** A cell of millions of characters stops the page. */
const LONGEST = 1_000_000;

/** Reads the text of a CSV file, whatever separates its fields. */
export const readCsv = (text: string): Promise<Book> => inTurns(read(text));

function* read(text: string): Generator<void, Book> {
  const book = newBook();
  const { cells } = book.sheets[0];
  const separator = separatorOf(text);
  const stop = new RegExp(`[${separator}"\r\n]`, 'g');
  let [c, r, at, field] = [0, 0, 0, ''];
  for (let steps = 1; ; steps++) {
    if (steps % 1000 === 0) yield;
    stop.lastIndex = at;
    const end = stop.test(text) ? stop.lastIndex - 1 : text.length;
    field += text.slice(at, end);
    at = end + 1;
    if (field.length > LONGEST) throw tooLarge();
    if (text[end] === '"' && field) {
      // Only at the start of a field it opens a passage: 3,5" are inches.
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
    if (field) cells.put(c, r, cellOf(field));
    if (end === text.length) return book;
    field = '';
    if (text[end] === separator) c++;
    else [c, r] = [0, r + 1];
    if (text[end] === '\r' && text[at] === '\n') at++;
  }
}

function separatorOf(text: string): string {
  const [line] = /^[^\n]*/.exec(text)!;
  if (line.split(';').length > line.split(',').length) return ';';
  return text.includes('\t') && !text.includes(',') ? '\t' : ',';
}

/** Where a quoted passage ends. Two quotes in a row stand for one that belongs to it. */
function closingQuote(text: string, from: number): number {
  let at = text.indexOf('"', from);
  while (at >= 0 && text[at + 1] === '"') at = text.indexOf('"', at + 2);
  return at < 0 ? text.length : at;
}

/** A number if nothing gets lost by it: "007" and the twenty digits of an account stay texts. */
function cellOf(field: string): Cell {
  const text = field.trim().replace(',', '.');
  const number = /^0\d/.test(text) ? undefined : readNumber(text);
  if (number === undefined || !keepsDigits(text, number)) return { v: field };
  return String(number) === field ? { v: number } : { v: number, fileV: field };
}
