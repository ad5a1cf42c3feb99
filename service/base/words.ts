/**
 * SQL that keeps the words of a table in an index, `<table>_words`, which changes along with the table. It is part of
 * steps that were released: what it gives for a table must stay the same.
 */
export const wordIndex = (table: string, columns: string[]): string => `
    CREATE VIRTUAL TABLE ${table}_words USING fts5(${columns}, content = '', columnsize = 0, prefix = '2 3');
    INSERT INTO ${table}_words (rowid, ${columns}) SELECT id, ${columns.map(plain)} FROM ${table};
    ${following(table, columns)}`;

/**
 * The same for a table that has such an index: from now on, the words of another column count as if they stood in the first
 * of these. It must be empty in all rows.
 */
export const widerWordIndex = (table: string, columns: string[], another: string): string => `
    DROP TRIGGER ${table}_words_add;
    DROP TRIGGER ${table}_words_remove;
    DROP TRIGGER ${table}_words_change;
    ${following(table, columns, another)}`;

const plain = (words: string): string => `replace(replace(${words}, 'ё', 'е'), 'Ё', 'Е')`;

function following(table: string, columns: string[], another?: string): string {
  const words = (row: string) =>
    columns.map((name, at) => plain(another && !at ? `${row}${name} || ' ' || coalesce(${row}${another}, '')` : row + name));
  const add = `INSERT INTO ${table}_words (rowid, ${columns}) VALUES (new.id, ${words('new.')});`;
  const remove = `INSERT INTO ${table}_words (${table}_words, rowid, ${columns}) VALUES ('delete', old.id, ${words('old.')});`;
  return `
    CREATE TRIGGER ${table}_words_add AFTER INSERT ON ${table} BEGIN ${add} END;
    CREATE TRIGGER ${table}_words_remove AFTER DELETE ON ${table} BEGIN ${remove} END;
    CREATE TRIGGER ${table}_words_change AFTER UPDATE OF ${another ? [...columns, another] : columns} ON ${table} BEGIN ${remove} ${add} END;`;
}

/** The emoji of a text as words that an index can hold, whatever their skin tone. They begin with a sign that nobody types. */
export const emojiWords = (text: string): string[] => [
  ...new Set(
    text
      .match(/\p{Extended_Pictographic}|\p{RI}\p{RI}/gu)
      ?.map((emoji) => `\uE000${Array.from(emoji, (sign) => sign.codePointAt(0)?.toString(16)).join('')}`),
  ),
];

/**
 * What `<table>_words MATCH` wants in order to find rows that have every word of a text, or a longer one that begins
 * with it, in any letter case. Null when the text has no word.
 */
export function anyWith(text: string, column?: string): string | null {
  const words = text.replace(/ё/gi, 'е').match(/[\p{L}\p{N}\p{Co}][\p{L}\p{N}\p{Co}\p{M}]*/gu);
  return words && `${column ? `${column} : ` : ''}(${words.map((word) => `"${word}"*`).join(' AND ')})`;
}
