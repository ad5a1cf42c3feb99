import { type CellPlace, colIndex } from '../book';
import { fail } from './errors';

/** No file has rows beyond this number. Reading them all as this one keeps sums of row numbers exact. */
const LAST_ROW = 2 ** 30;

export type Token =
  | { kind: 'value'; value: number | string | boolean }
  | { kind: 'reference'; sheet: string | undefined; from: CellPlace; to: CellPlace | null }
  | { kind: 'name'; name: string }
  | { kind: 'operator'; sign: string }
  /** The place of removed cells. */
  | { kind: 'gone' };

/** The first match counts, so the order matters: "LOG10(" would be the cell LOG10 and a bracket. */
const FORMS = [
  String.raw`(\d+(?:[.,]\d+)?(?:e[+-]?\d+)?)`,
  '"([^"]*(?:""[^"]*)*)"',
  String.raw`(?:(?:'((?:[^']|'')+)'|([\p{L}\d_.]+))!)?\$?([a-z]{1,3})\$?(\d+)(?::\$?([a-z]{1,3})\$?(\d+))?`,
  String.raw`([a-zа-яё_][a-zа-яё\d._]*)(?=\s*\()`,
  '(true|истина)',
  '(false|ложь)',
  '(<=|>=|<>|[-+*/^&=<>(),;:%])',
  '(#ref!)',
];
const TOKEN = new RegExp(String.raw`\s*(?:${FORMS.join('|')})`, 'iuy');

/** Splits a formula into tokens. Unknown words and characters fail with "#ИМЯ?". */
export function readTokens(formula: string): Token[] {
  const text = formula.trimEnd();
  const tokens: Token[] = [];
  for (let at = 0; at < text.length; at = TOKEN.lastIndex) {
    TOKEN.lastIndex = at;
    const match = TOKEN.exec(text);
    if (!match) return fail('name');
    tokens.push(toToken(match));
  }
  return tokens;
}

function toToken([
  ,
  number,
  text,
  quoted,
  sheet = quoted?.replaceAll("''", "'"),
  col,
  row,
  col2,
  row2,
  name,
  ,
  no,
  sign,
  gone,
]: RegExpExecArray): Token {
  if (gone !== undefined) return { kind: 'gone' };
  if (col !== undefined) return { kind: 'reference', sheet, from: place(col, row), to: col2 === undefined ? null : place(col2, row2) };
  if (number !== undefined) return { kind: 'value', value: Number(number.replace(',', '.')) };
  if (text !== undefined) return { kind: 'value', value: text.replaceAll('""', '"') };
  if (name !== undefined) return { kind: 'name', name };
  return sign !== undefined ? { kind: 'operator', sign } : { kind: 'value', value: no === undefined };
}

const place = (letters: string, digits: string): CellPlace => ({ c: colIndex(letters), r: Math.min(Number(digits), LAST_ROW) - 1 });
