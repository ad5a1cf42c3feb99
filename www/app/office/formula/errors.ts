/** What a cell shows when its formula fails. */
export const ERRORS = {
  /** A word that the formula language doesn't know. */
  name: '#ИМЯ?',
  /** A value or a bracket is missing, or something is left over. */
  syntax: '#ОШИБКА!',
  /** Arithmetic on a text that isn't a number. */
  value: '#ЗНАЧ!',
  divide: '#ДЕЛ/0!',
  /** An average of nothing. */
  average: '#DIV/0!',
  cycle: '#ЦИКЛ!',
} as const;

/** The errors that files know, by the names that cells show. Other programs show some in Russian, which people paste. */
const IN_FILES = new Map([
  ...['#N/A', '#REF!', '#NAME?', '#VALUE!', '#DIV/0!', '#NUM!', '#NULL!'].map((name): [string, string] => [name, name]),
  ['#Н/Д', '#N/A'],
  ['#ССЫЛКА!', '#REF!'],
  [ERRORS.name, '#NAME?'],
  [ERRORS.value, '#VALUE!'],
  [ERRORS.divide, '#DIV/0!'],
  ['#ЧИСЛО!', '#NUM!'],
  ['#ПУСТО!', '#NULL!'],
]);

const ALL = new Set<unknown>([...IN_FILES.keys(), ...Object.values(ERRORS), '#SPILL!', '#ПЕРЕНОС!', '#CALC!', '#ВЫЧИСЛ!']);

/** Whether a cell's value says that there is none. Whatever reckons with such a cell fails in the same way: a total without it would be wrong. */
export const isError = (value: number | string | boolean): value is string =>
  typeof value === 'string' && value[0] === '#' && ALL.has(value);

/** The name that files have for an error; undefined for other values, and for errors that only we know. */
export const errorInFile = (value: number | string | boolean): string | undefined =>
  typeof value === 'string' ? IN_FILES.get(value) : undefined;

const BEYOND_US = new Set<unknown>([ERRORS.name, ERRORS.syntax, ERRORS.value]);

/** Whether a formula could not be read or computed here. One that comes from a file may be right all the same: other programs know more. */
export const isUnknown = (result: number | string | boolean): boolean => BEYOND_US.has(result);

/** Thrown to end the evaluation of one formula. Not an `Error`: nobody reads its stack, and thousands of cells may fail. */
export class Failure {
  constructor(readonly text: string) {}
}

export const fail = (kind: keyof typeof ERRORS): never => {
  throw new Failure(ERRORS[kind]);
};
