/** Looks up a key that comes from outside. Plain `table[word]` would also find `constructor` and the like. */
export const own = <T>(table: { [word: string]: T }, word: unknown): T | undefined =>
  typeof word === 'string' && Object.hasOwn(table, word) ? table[word] : undefined;
