/** Looks up in a table what a word from outside stands for. `table[word]` alone also finds what every object has, as `constructor`. */
export const own = <T>(table: { [word: string]: T }, word: unknown): T | undefined =>
  typeof word === 'string' && Object.hasOwn(table, word) ? table[word] : undefined;
