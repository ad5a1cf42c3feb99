/** What cells show when their formula fails. */
export const ERRORS = {
  /** Unknown name. */
  name: '#ИМЯ?',
  /** Something is missing, or left over. */
  syntax: '#ОШИБКА!',
  /** Arithmetic on a text. */
  value: '#ЗНАЧ!',
  divide: '#ДЕЛ/0!',
  /** The average of no numbers. */
  average: '#DIV/0!',
  cycle: '#ЦИКЛ!',
  /** The cells that a formula needs were removed. */
  gone: '#REF!',
} as const;

/** The errors in files, by the names that cells show. Other programs show some in Russian, and people paste these. */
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

/** Whether a value is an error. Formulas that use such a cell fail with the same error. */
export const isError = (value: number | string | boolean): value is string =>
  typeof value === 'string' && value[0] === '#' && ALL.has(value);

/** The name of an error in files. Undefined for other values, and for errors that exist only here. */
export const errorInFile = (value: number | string | boolean): string | undefined =>
  typeof value === 'string' ? IN_FILES.get(value) : undefined;

const BEYOND_US = new Set<unknown>([ERRORS.name, ERRORS.syntax, ERRORS.value]);

/** Whether a formula couldn't be read or computed here. A formula from a file may be right all the same. */
export const isUnknown = (result: number | string | boolean): boolean => BEYOND_US.has(result);

/** Thrown to end a formula. It isn't an `Error`, since thousands of cells may fail and nobody needs the stack. */
export class Failure {
  constructor(readonly text: string) {}
}

export const fail = (kind: keyof typeof ERRORS): never => {
  throw new Failure(ERRORS[kind]);
};
