import { find } from './criteria';
import { fail } from './errors';
import { eachFilled, entry, first, sizeOf, type Value } from './lists';
import { Range } from './range';
import { Totals } from './totals';
import { join, round, type Scalar, sure, toNumber, toText, truthy } from './values';

/** The functions that formulas can call. IF is part of the language itself, because it leaves arguments out. */
export const FN: Record<string, (args: Value[]) => Scalar> = {
  SUM: (args) => totals(args).sum,
  AVERAGE(args) {
    const { sum, numbers } = totals(args);
    return numbers ? sum / numbers : fail('average');
  },
  MIN(args) {
    const { min, numbers } = totals(args);
    return numbers ? min : 0;
  },
  MAX(args) {
    const { max, numbers } = totals(args);
    return numbers ? max : 0;
  },
  COUNT: (args) => totals(args).numbers,
  COUNTA: (args) => totals(args).filled,

  ROUND: (args) => round(number(args, 0), number(args, 1)),
  ABS: (args) => Math.abs(number(args, 0)),
  INT: (args) => Math.floor(sure(number(args, 0))),
  SQRT: (args) => Math.sqrt(number(args, 0)),
  POWER: (args) => strictNumber(args, 0) ** strictNumber(args, 1),
  MOD: (args) => strictNumber(args, 0) % strictNumber(args, 1),

  AND: (args) => args.every(allTrue),
  OR: (args) => args.some(anyTrue),
  NOT: (args) => !truthy(nth(args, 0) ?? ''),

  CONCAT: concat,
  CONCATENATE: concat,
  LEN: (args) => text(args).length,
  UPPER: (args) => text(args).toUpperCase(),
  LOWER: (args) => text(args).toLowerCase(),
  TRIM: (args) => text(args).trim(),

  TODAY: () => new Date().toISOString().slice(0, 10),
  NOW: () => new Date().toISOString().slice(0, 16).replace('T', ' '),

  SUMIF([list = '', criterion = '', sums]) {
    const addends = sums || list;
    const { places, empty } = find(list, toText(first(criterion)));
    let sum = 0;
    for (const place of places) sum += toNumber(entry(addends, place)) ?? 0;
    if (!empty || addends === list) return sum;
    eachFilled(addends, (value, place) => {
      if (place < sizeOf(list) && entry(list, place) === '') sum += toNumber(value) ?? 0;
    });
    return sum;
  },
  COUNTIF([list = '', criterion = '']) {
    const { places, empty } = find(list, toText(first(criterion)));
    return places.length + (empty ? emptyCount(list) : 0);
  },
  AVERAGEIF([list = '', criterion = '']) {
    const { places, empty } = find(list, toText(first(criterion)));
    let sum = 0;
    let count = empty ? emptyCount(list) : 0;
    for (const place of places) {
      const value = toNumber(entry(list, place));
      if (value === null) continue;
      sum += value;
      count++;
    }
    return count ? sum / count : fail('average');
  },
};

function totals(args: Value[]): Totals {
  if (args.length === 1 && args[0] instanceof Range) return args[0].totals();
  const all = new Totals();
  for (const arg of args) {
    if (arg instanceof Range) all.addAll(arg.totals());
    else all.add(arg);
  }
  return all;
}

/** The n-th of all the arguments' values: a range supplies as many as it has cells. */
function nth(args: Value[], n: number): Scalar | undefined {
  let left = n;
  for (const arg of args) {
    if (left < sizeOf(arg)) return entry(arg, left);
    left -= sizeOf(arg);
  }
  return undefined;
}

const text = (args: Value[]): string => toText(nth(args, 0) ?? '');

/** What isn't a number counts as 0. */
const number = (args: Value[], n: number): number => toNumber(nth(args, n) ?? '') ?? 0;

const strictNumber = (args: Value[], n: number): number => toNumber(nth(args, n) ?? '?') ?? Number.NaN;

const emptyCount = (list: Value): number => sizeOf(list) - totals([list]).filled;

function concat(args: Value[]): string {
  const texts: string[] = [];
  for (const arg of args) eachFilled(arg, (value) => texts.push(toText(value)));
  return join(texts);
}

function anyTrue(list: Value): boolean {
  let found = false;
  eachFilled(list, (value) => {
    found ||= truthy(value);
  });
  return found;
}

/** An empty cell isn't true. */
function allTrue(list: Value): boolean {
  let all = emptyCount(list) === 0;
  eachFilled(list, (value) => {
    all &&= truthy(value);
  });
  return all;
}
