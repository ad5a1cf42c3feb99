import { eachFilled, type Value } from './lists';
import { Range } from './range';
import { type Scalar, toNumber, toText } from './values';

interface Criterion {
  sign: string;
  /** What values are compared with: a number, or a text in lower case. */
  operand: number | string;
}

/** ">=5" → ">=" and 5; "Да" → "=" and "да". There are no wildcards. */
function readCriterion(text: string): Criterion {
  const sign = /^(?:<=|>=|<>|[<>=])/.exec(text)?.[0] ?? '';
  const operand = text.slice(sign.length);
  const number = operand === '' ? null : toNumber(operand);
  return { sign: sign || '=', operand: number ?? operand.toLowerCase() };
}

/** Compares two numbers, or two texts by their character codes. */
export function compare<T extends number | string>(left: T, sign: string, right: T): boolean {
  if (sign === '=') return left === right;
  if (sign === '<>') return left !== right;
  if (sign === '<') return left < right;
  if (sign === '>') return left > right;
  return sign === '<=' ? left <= right : left >= right;
}

/** The test that a criterion such as ">5" stands for. */
export function critTest(text: string): (value: Scalar) => boolean {
  const { sign, operand } = readCriterion(text);
  if (typeof operand === 'string') return (value) => compare(toText(value).toLowerCase(), sign, operand);
  return (value) => {
    const number = toNumber(value);
    return number === null ? sign === '<>' : compare(number, sign, operand);
  };
}

/** The places of the filled values that pass a criterion, in order, and whether empty ones pass too. */
export function find(list: Value, text: string): { places: readonly number[]; empty: boolean } {
  const { sign, operand } = readCriterion(text);
  const test = critTest(text);
  const empty = test('');
  // Equality is what long columns of formulas ask for, each with another value.
  if (list instanceof Range && sign === '=') return { places: list.placesOf(operand), empty };
  const places: number[] = [];
  eachFilled(list, (value, place) => {
    if (test(value)) places.push(place);
  });
  return { places, empty };
}
