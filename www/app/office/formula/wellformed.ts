import { toFileFormula } from './fileform';

/** Longer or deeper formulas make other programs call the whole file damaged. */
const MAX_LENGTH = 8192;
const MAX_DEPTH = 64;

/** How many arguments functions take at least and at most, where it isn't one or more. */
const ARGUMENTS: Record<string, [number, number]> = {
  ROUND: [2, 2],
  ABS: [1, 1],
  INT: [1, 1],
  SQRT: [1, 1],
  POWER: [2, 2],
  MOD: [2, 2],
  IF: [2, 3],
  NOT: [1, 1],
  LEN: [1, 1],
  UPPER: [1, 1],
  LOWER: [1, 1],
  TRIM: [1, 1],
  TODAY: [0, 0],
  NOW: [0, 0],
  SUMIF: [2, 3],
  COUNTIF: [2, 2],
  AVERAGEIF: [2, 3],
};
const NOT_EMPTY = /^(?:SUM|AVERAGE|MIN|MAX|COUNT|COUNTA|AND|OR|_xlfn\.CONCAT|CONCATENATE)$/;

const WORD = String.raw`[a-zа-яё_$\\][\wа-яё$.?\\]*`;

/** What stands for a value: a text, a list in braces, an error, a sheet's name before its cell, a cell or name, a number. Functions, blanks and what belongs nowhere, too. */
const VALUES = new RegExp(
  String.raw`"[^"]*(?:""[^"]*)*"|\{[^{}]*\}|#(?:N\/A|[A-Z]+(?:\/0)?[!?])|(?:'((?:[^']|'')+)'|(${WORD}))!|(${WORD})(?=\s*\()|${WORD}|(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?|\s+|([^-+*/^&=<>:,%()])`,
  'gi',
);
/** Values, each written as a blank, with operators between them. */
const EXPRESSION = /^[-+]* %*(?:(?:<=|>=|<>|[-+*/^&=<>:])[-+]* %*)*$/;
const PAIR = /\([^()]*\)/;
const NAMED_PAIR = /([^-+*/^&=<>:,%? ()]*)\(([^()]*)\)/g;

/**
 * Whether a typed formula can stand in a file as one. Other programs refuse to open a file if a formula in it lacks a bracket or an operand,
 * or names a sheet that isn't there. Functions that only the engine here doesn't know do no harm.
 */
export function isWellFormed(typed: string, sheets: readonly string[]): boolean {
  const formula = toFileFormula(typed);
  if (formula.length > MAX_LENGTH) return false;
  const known = new Set(sheets.map((name) => name.toLowerCase()));
  let rest = formula.replace(VALUES, (piece, quotedSheet?: string, plainSheet?: string, name?: string, stray?: string) => {
    const sheet = plainSheet ?? quotedSheet?.replaceAll("''", "'");
    if (sheet !== undefined) return known.has(sheet.toLowerCase()) ? '' : '?';
    return stray ? '?' : (name ?? (piece.trim() && ' '));
  });
  // From the inside out, every pair of brackets becomes a value.
  for (let depth = 0; depth < MAX_DEPTH && PAIR.test(rest); depth++) {
    rest = rest.replace(NAMED_PAIR, (_, name: string, inside: string) =>
      (name ? isCall(name, inside) : EXPRESSION.test(inside)) ? ' ' : '?',
    );
  }
  return EXPRESSION.test(rest);
}

function isCall(name: string, inside: string): boolean {
  const args = inside ? inside.split(',') : [];
  const [least, most] = ARGUMENTS[name] ?? [NOT_EMPTY.test(name) ? 1 : 0, 255];
  return args.length >= least && args.length <= most && args.every((arg) => !arg || EXPRESSION.test(arg));
}
