import { PREFIX, toFileFormula } from './fileform';
import { FUNCTIONS } from './functions';

/** The greatest length and depth that other programs accept. With more, they call the whole file damaged. */
const MAX_LENGTH = 8192;
const MAX_DEPTH = 64;

const WORD = String.raw`[a-zа-яё_$\\][\wа-яё$.?\\]*`;

/** The parts of a formula other than operators, brackets and commas. */
const PIECES = [
  '"[^"]*(?:""[^"]*)*"',
  String.raw`\{[^{}]*\}`,
  String.raw`#(?:N\/A|[A-Z]+(?:\/0)?[!?])`,
  // a sheet's name
  `(?:'((?:[^']|'')+)'|(${WORD}))!`,
  // a function
  String.raw`(${WORD})(?=\s*\()`,
  // a cell or another name
  WORD,
  String.raw`(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?`,
  String.raw`\s+`,
  // anything else: a sign that has no place in a formula
  '([^-+*/^&=<>:,%()])',
];
const PIECE = new RegExp(PIECES.join('|'), 'gi');
/** Values, each replaced by a space, with operators between them. */
const EXPRESSION = /^[-+]* %*(?:(?:<=|>=|<>|[-+*/^&=<>:])[-+]* %*)*$/;
const PAIR = /\([^()]*\)/;
const NAMED_PAIR = /([^-+*/^&=<>:,%? ()]*)\(([^()]*)\)/g;

/**
 * Whether a typed formula can be saved as one. Other programs refuse to open a file in which a formula lacks a bracket or an operand, or
 * names a missing sheet. Unknown functions do no harm.
 */
export function isWellFormed(typed: string, sheets: readonly string[]): boolean {
  const formula = toFileFormula(typed);
  if (formula.length > MAX_LENGTH) return false;
  const known = new Set(sheets.map((name) => name.toLowerCase()));
  let rest = formula.replace(PIECE, (piece, quotedSheet?: string, plainSheet?: string, name?: string, stray?: string) => {
    const sheet = plainSheet ?? quotedSheet?.replaceAll("''", "'");
    if (sheet !== undefined) return known.has(sheet.toLowerCase()) ? '' : '?';
    return stray ? '?' : (name ?? (piece.trim() && ' '));
  });
  // Replaces pairs of brackets by a value, from the inside out.
  for (let depth = 0; depth < MAX_DEPTH && PAIR.test(rest); depth++) {
    rest = rest.replace(NAMED_PAIR, (_, name: string, inside: string) =>
      (name ? isCall(name, inside) : EXPRESSION.test(inside)) ? ' ' : '?',
    );
  }
  return EXPRESSION.test(rest);
}

function isCall(name: string, inside: string): boolean {
  const args = inside ? inside.split(',') : [];
  const [least, most] = FUNCTIONS.get(name.replace(PREFIX, ''))?.takes ?? [0, 255];
  return args.length >= least && args.length <= most && args.every((arg) => !arg || EXPRESSION.test(arg));
}
