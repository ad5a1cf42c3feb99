import { DAYS, DAYS_AND_TIMES, serialOf } from '../book';
import { find } from './criteria';
import { Failure, fail } from './errors';
import { eachFilled, entry, first, sizeOf, type Value } from './lists';
import { OTHERS } from './others';
import { Range } from './range';
import { Totals } from './totals';
import { join, round, type Scalar, sure, toNumber, toText, truthy } from './values';

interface Fn {
  /** The Russian name. */
  ru: string;
  /** The least and the greatest number of arguments that other programs accept. */
  takes: [least: number, most: number];
  /** Null for functions that only other programs compute, and for IF, which doesn't compute all of its arguments. */
  run: ((args: Value[]) => Scalar) | null;
  /** The description in the list of functions. Others are not in the list. */
  about?: string;
  /** The prefix of its name in files. */
  prefix?: string;
  /** The result changes with time. */
  timely?: true;
  /** The format of the result: that of the arguments (`SAME`), or a fixed one. */
  looks?: typeof SAME | string;
  /** The function skips, counts or chooses errors among its values. Others fail with them. */
  takesErrors?: true;
  /** The third argument has the values for the cells of the first one. */
  pairs?: true;
}

export const SAME = 'same';

const ANY: Fn['takes'] = [1, 255];

/** The functions that are computed here, by their names in files, in the order of the list. */
const COMPUTED: [name: string, Fn][] = Object.entries({
  SUM: { ru: 'СУММ', about: 'Сумма', takes: ANY, looks: SAME, run: (args) => totals(args).sum },
  AVERAGE: { ru: 'СРЗНАЧ', about: 'Среднее', takes: ANY, looks: SAME, run: average },
  SUMPRODUCT: { ru: 'СУММПРОИЗВ', takes: ANY, run: sumProduct },
  MIN: { ru: 'МИН', about: 'Минимум', takes: ANY, looks: SAME, run: (args) => (totals(args).numbers ? totals(args).min : 0) },
  MAX: { ru: 'МАКС', about: 'Максимум', takes: ANY, looks: SAME, run: (args) => (totals(args).numbers ? totals(args).max : 0) },
  COUNT: { ru: 'СЧЁТ', about: 'Количество чисел', takes: ANY, takesErrors: true, run: (args) => totals(args).numbers },
  COUNTA: { ru: 'СЧЁТЗ', takes: ANY, takesErrors: true, run: (args) => totals(args).filled },

  IF: { ru: 'ЕСЛИ', about: 'Условие', takes: [2, 3], run: null },
  AND: { ru: 'И', takes: ANY, run: (args) => args.every(allTrue) },
  OR: { ru: 'ИЛИ', takes: ANY, run: (args) => args.some(anyTrue) },
  NOT: { ru: 'НЕ', takes: [1, 1], run: (args) => !truthy(nth(args, 0) ?? '') },

  ROUND: { ru: 'ОКРУГЛ', about: 'Округление', takes: [2, 2], looks: SAME, run: (args) => round(number(args, 0), number(args, 1)) },
  ABS: { ru: 'ABS', takes: [1, 1], looks: SAME, run: (args) => Math.abs(number(args, 0)) },
  INT: { ru: 'ЦЕЛОЕ', takes: [1, 1], run: (args) => Math.floor(sure(number(args, 0))) },
  SQRT: { ru: 'КОРЕНЬ', takes: [1, 1], run: (args) => Math.sqrt(number(args, 0)) },
  POWER: { ru: 'СТЕПЕНЬ', takes: [2, 2], run: (args) => strictNumber(args, 0) ** strictNumber(args, 1) },
  MOD: { ru: 'ОСТАТ', takes: [2, 2], run: (args) => modulo(strictNumber(args, 0), strictNumber(args, 1)) },

  SUMIF: { ru: 'СУММЕСЛИ', about: 'Сумма по условию', takes: [2, 3], looks: SAME, takesErrors: true, pairs: true, run: sumIf },
  COUNTIF: { ru: 'СЧЁТЕСЛИ', about: 'Количество по условию', takes: [2, 2], takesErrors: true, run: countIf },
  AVERAGEIF: { ru: 'СРЗНАЧЕСЛИ', takes: [2, 3], looks: SAME, takesErrors: true, pairs: true, run: averageIf },

  CONCAT: { ru: 'СЦЕП', about: 'Склеить текст', takes: ANY, run: concat },
  CONCATENATE: { ru: 'СЦЕПИТЬ', takes: ANY, run: concat },
  LEN: { ru: 'ДЛСТР', takes: [1, 1], run: (args) => text(args).length },
  UPPER: { ru: 'ПРОПИСН', takes: [1, 1], run: (args) => text(args).toUpperCase() },
  LOWER: { ru: 'СТРОЧН', takes: [1, 1], run: (args) => text(args).toLowerCase() },
  TRIM: { ru: 'СЖПРОБЕЛЫ', takes: [1, 1], run: (args) => text(args).trim().replace(/ +/g, ' ') },

  TODAY: {
    ru: 'СЕГОДНЯ',
    about: 'Сегодняшняя дата',
    takes: [0, 0],
    looks: DAYS,
    run: () => Math.floor(serialOf(new Date())),
    timely: true,
  },
  NOW: { ru: 'ТДАТА', takes: [0, 0], looks: DAYS_AND_TIMES, run: () => now(), timely: true },
} satisfies Record<string, Fn>);

const LINE = /^((?:_xl\w+\.)*)(\S+) (\S+) (\d+) (\d+)$/gm;

/** All known functions. For those that are computed here and stand in `OTHERS` as well, names and arguments are taken from there. */
export const FUNCTIONS = new Map(COMPUTED);
for (const [, prefix, name, ru, least, most] of OTHERS.matchAll(LINE)) {
  FUNCTIONS.set(name, { run: null, ...FUNCTIONS.get(name), ru, prefix, takes: [Number(least), Number(most)] });
}

/** Ё is often typed as Е, and the Latin X in some names as the Russian Х. */
const plain = (name: string): string => name.replaceAll('Ё', 'Е').replaceAll('X', 'Х');
const RUSSIAN = new Map([...FUNCTIONS].map(([name, { ru }]) => [plain(ru), name]));

/** "сумм" and "sum" → "SUM" */
export function functionName(typed: string): string {
  const name = typed.toUpperCase();
  return RUSSIAN.get(plain(name)) ?? name;
}

/** The present date and time, to the minute. */
const now = (): number => Math.floor(serialOf(new Date()) * 1440) / 1440;

/** The remainder of a division, with the sign of the divisor: −7 modulo 3 is 2. */
function modulo(value: number, divisor: number): number {
  const rest = value % divisor;
  return rest && rest < 0 !== divisor < 0 ? rest + divisor : rest;
}

function average(args: Value[]): number {
  const { sum, numbers } = totals(args);
  return numbers ? sum / numbers : fail('average');
}

/** Other programs also accept arguments such as A1:A9*2, computed for each cell. */
function sumProduct([list, ...others]: Value[]): number {
  const isLike = (other: Value) => other instanceof Range && list instanceof Range && other.hasShapeOf(list);
  if (!(list instanceof Range && others.every(isLike))) return fail('name');
  const numberAt = (other: Value, place: number) => {
    const value = entry(other, place);
    return typeof value === 'number' ? value : 0;
  };
  let sum = 0;
  list.each((value, place) => {
    if (typeof value === 'number') sum += others.reduce<number>((product, other) => product * numberAt(other, place), value);
  });
  return sum;
}

function sumIf(args: Value[]): number {
  return chosen(args).sum;
}

function averageIf(args: Value[]): number {
  const { sum, numbers } = chosen(args);
  return numbers ? sum / numbers : fail('average');
}

/** The sum of `values`, or of the list itself, where the list passes the criterion. */
function chosen([list = '', criterion = '', values]: Value[]): Totals {
  const addends = values || list;
  const { places, empty } = find(list, toText(first(criterion)));
  const all = new Totals();
  for (const place of places) all.add(entry(addends, place));
  if (empty && addends !== list) {
    eachFilled(addends, (value, place) => {
      if (place < sizeOf(list) && entry(list, place) === '') all.add(value);
    });
  }
  if (all.error) throw new Failure(all.error);
  return all;
}

function countIf([list = '', criterion = '']: Value[]): number {
  const { places, empty } = find(list, toText(first(criterion)));
  return places.length + (empty ? emptyCount(list) : 0);
}

function totals(args: Value[]): Totals {
  if (args.length === 1 && args[0] instanceof Range) return args[0].totals();
  const all = new Totals();
  for (const arg of args) {
    if (arg instanceof Range) all.addAll(arg.totals());
    else all.add(arg);
  }
  return all;
}

/** The n-th value of all arguments. Each cell of a range counts. */
function nth(args: Value[], n: number): Scalar | undefined {
  let left = n;
  for (const arg of args) {
    if (left < sizeOf(arg)) return entry(arg, left);
    left -= sizeOf(arg);
  }
  return undefined;
}

const text = (args: Value[]): string => toText(nth(args, 0) ?? '');

/** Anything but a number counts as 0. */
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
    found ||= counts(list, value) && truthy(value);
  });
  return found;
}

function allTrue(list: Value): boolean {
  let all = true;
  eachFilled(list, (value) => {
    all &&= !counts(list, value) || truthy(value);
  });
  return all;
}

/** In a range, texts are neither true nor false. */
const counts = (list: Value, value: Scalar): boolean => !(list instanceof Range && typeof value === 'string');
