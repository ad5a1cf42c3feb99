/**
 * SQL for a full-text index `<table>_words` that follows the table by triggers. Released steps use it: its result for a table must
 * never change.
 */
export const wordIndex = (table: string, columns: string[]): string => `
    CREATE VIRTUAL TABLE ${table}_words USING fts5(${columns}, content = '', columnsize = 0, prefix = '2 3');
    INSERT INTO ${table}_words (rowid, ${columns}) SELECT id, ${columns.map(plain)} FROM ${table};
    ${following(table, columns)}`;

/**
 * Adds another column to such an index: its words count as part of the first column. The column must still be empty in all rows.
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

/** The emoji of a text as words for the index, without skin tones. They begin with a private character that nobody can type. */
export const emojiWords = (text: string): string[] => [
  ...new Set(
    text
      .match(/\p{Extended_Pictographic}|\p{RI}\p{RI}/gu)
      ?.map((emoji) => `\uE000${Array.from(emoji, (sign) => sign.codePointAt(0)?.toString(16)).join('')}`),
  ),
];

/**
 * A `MATCH` expression for rows that contain all words of the text, or words that begin with them. Null when the text has no words.
 */
export function anyWith(text: string, column?: string): string | null {
  const words = text.replace(/ё/gi, 'е').match(/[\p{L}\p{N}\p{Co}][\p{L}\p{N}\p{Co}\p{M}]*/gu);
  return words && `${column ? `${column} : ` : ''}(${words.map((word) => `"${word}"*`).join(' AND ')})`;
}
