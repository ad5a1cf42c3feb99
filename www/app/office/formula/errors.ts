/** What a cell shows when its formula fails. To other cells it is a text like any other. */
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
