import { FUNCTIONS, functionName } from './functions';

/** The prefix in files of functions that are newer than the format. */
export const PREFIX = /^_xlfn\.(?:_xlws\.)?/;
const BOOLEANS = new Map([
  ['ИСТИНА', 'TRUE'],
  ['ЛОЖЬ', 'FALSE'],
]);

/**
 * The pieces that must be kept or translated: texts, quoted names, lists in braces, words (functions with their bracket, sheets with their
 * "!"), numbers, separators.
 */
const PIECES = /"[^"]*"|'[^']*'|\{[^{}]*\}|([a-zа-яё_$][\wа-яё$.]*)(\s*\(|!)?|\d+(?:[.,]\d+)?|;/gi;

/** Translates a typed formula into the form of files: "СУММ(A1;1,5)" → "SUM(A1,1.5)". */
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

/** Prepares a formula from a file for the parser, which reads "1,2" as one number: "SUM(1,2)" → "SUM(1, 2)". */
export const fromFileFormula = (formula: string): string =>
  formula.replace(FILE_PIECES, (piece, late?: string, boolean?: string, digit?: string) => {
    if (digit) return `${digit}, `;
    return boolean ?? (late && FUNCTIONS.has(late.toUpperCase()) ? late : piece);
  });
