import { readDay } from '../book';
import { isError } from './errors';
import { eachFilled, type Value } from './lists';
import { Range } from './range';
import { type Scalar, toNumber, toText } from './values';

interface Criterion {
  sign: string;
  /** The value to compare with: a number, a text in lower case, or a pattern. */
  operand: number | string | RegExp;
}

/** ">=5" → ">=" and 5; "Да" → "=" and "да". In texts, "*" matches any characters, "?" a single one, and "~" escapes them. */
function readCriterion(text: string): Criterion {
  const sign = /^(?:<=|>=|<>|[<>=])/.exec(text)?.[0] ?? '';
  const operand = text.slice(sign.length);
  const number = operand === '' ? null : (toNumber(operand) ?? readDay(operand)?.v ?? null);
  const isPattern = /[*?]/.test(operand) && /^(?:=|<>)?$/.test(sign);
  return { sign: sign || '=', operand: number ?? (isPattern ? patternOf(operand) : operand.toLowerCase()) };
}

const PIECE = /~([*?~])|([*?])|[^*?~]+|~/g;

const patternOf = (text: string): RegExp =>
  new RegExp(
    `^${text.replace(PIECE, (piece, plain?: string, any?: string) => (any ? (any === '*' ? '.*' : '.') : (plain ?? piece).replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')))}$`,
    'isu',
  );

/** Compares two numbers, or two texts by character code. */
export function compare<T extends number | string>(left: T, sign: string, right: T): boolean {
  if (sign === '=') return left === right;
  if (sign === '<>') return left !== right;
  if (sign === '<') return left < right;
  if (sign === '>') return left > right;
  return sign === '<=' ? left <= right : left >= right;
}

/** Turns a criterion into a test. */
function testOf({ sign, operand }: Criterion): (value: Scalar) => boolean {
  const isText = (value: Scalar): value is string => typeof value === 'string' && value !== '' && !isError(value);
  if (operand instanceof RegExp) return (value) => (isText(value) && operand.test(value)) === (sign === '=');
  const isOrder = /^[<>]=?$/.test(sign);
  if (typeof operand === 'string') return (value) => (!isOrder || isText(value)) && compare(toText(value).toLowerCase(), sign, operand);
  return (value) => {
    // A text of digits equals the number, but is neither greater nor less.
    const number = typeof value === 'number' ? value : isText(value) && !isOrder ? toNumber(value) : null;
    return number === null ? sign === '<>' : compare(number, sign, operand);
  };
}

/** The places of the non-empty values that pass a criterion, and whether empty ones pass. */
export function find(list: Value, text: string): { places: readonly number[]; empty: boolean } {
  const criterion = readCriterion(text);
  const { sign, operand } = criterion;
  const test = testOf(criterion);
  const empty = test('');
  // Long columns of formulas look for equal values, each for another one. So these are indexed.
  if (list instanceof Range && sign === '=' && !(operand instanceof RegExp)) return { places: list.placesOf(operand), empty };
  const places: number[] = [];
  eachFilled(list, (value, place) => {
    if (test(value)) places.push(place);
  });
  return { places, empty };
}
