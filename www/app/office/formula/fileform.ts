import { FUNCTIONS, functionName } from './functions';

/** What functions that came after the file format carry in files. */
export const PREFIX = /^_xlfn\.(?:_xlws\.)?/;
const BOOLEANS = new Map([
  ['ИСТИНА', 'TRUE'],
  ['ЛОЖЬ', 'FALSE'],
]);

/** Quoted texts and names, lists in braces, words (a function's up to its bracket, a sheet's up to its "!"), numbers, separators. */
const PIECES = /"[^"]*"|'[^']*'|\{[^{}]*\}|([a-zа-яё_$][\wа-яё$.]*)(\s*\(|!)?|\d+(?:[.,]\d+)?|;/gi;

/** A formula as people type it in the form that files have: "СУММ(A1;1,5)" → "SUM(A1,1.5)". */
export function toFileFormula(formula: string): string {
  return formula.replace(PIECES, (piece, word?: string, after = '') => {
    if (piece === ';') return ',';
    if (/^\d/.test(piece)) return piece.replace(',', '.');
    if (!word || after === '!') return piece;
    if (!after) return BOOLEANS.get(word.toUpperCase()) ?? word;
    if (/^[_$]/.test(word)) return piece;
    const name = functionName(word);
    return (FUNCTIONS.get(name)?.prefix ?? '') + name + after;
  });
}

const FILE_PIECES = /"[^"]*"|'[^']*'|_xlfn\.(?:_xlws\.)?([a-z][a-z\d.]*)(?=\s*\()|\b(TRUE|FALSE)\(\)|(\d),(?=\d)/gi;

/** A file's formula as the engine reads it, to which "1,2" is one number: "SUM(1,2)" → "SUM(1, 2)". */
export const fromFileFormula = (formula: string): string =>
  formula.replace(FILE_PIECES, (piece, late?: string, boolean?: string, digit?: string) => {
    if (digit) return `${digit}, `;
    return boolean ?? (late && FUNCTIONS.has(late.toUpperCase()) ? late : piece);
  });
