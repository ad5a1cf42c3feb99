/**
 * SQL that keeps the words of a table in an index, `<table>_words`, which changes along with the table. It is part of
 * steps that were released: what it gives for a table must stay the same.
 */
export function wordIndex(table: string, columns: string[]): string {
  const words = (row: string) => columns.map((name) => `replace(replace(${row}${name}, 'ё', 'е'), 'Ё', 'Е')`);
  const add = `INSERT INTO ${table}_words (rowid, ${columns}) VALUES (new.id, ${words('new.')});`;
  const remove = `INSERT INTO ${table}_words (${table}_words, rowid, ${columns}) VALUES ('delete', old.id, ${words('old.')});`;
  return `
    CREATE VIRTUAL TABLE ${table}_words USING fts5(${columns}, content = '', columnsize = 0, prefix = '2 3');
    INSERT INTO ${table}_words (rowid, ${columns}) SELECT id, ${words('')} FROM ${table};
    CREATE TRIGGER ${table}_words_add AFTER INSERT ON ${table} BEGIN ${add} END;
    CREATE TRIGGER ${table}_words_remove AFTER DELETE ON ${table} BEGIN ${remove} END;
    CREATE TRIGGER ${table}_words_change AFTER UPDATE OF ${columns} ON ${table} BEGIN ${remove} ${add} END;`;
}

/**
 * What `<table>_words MATCH` wants in order to find rows that have every word of a text, or a longer one that begins
 * with it, in any letter case. Null when the text has no word.
 */
export function anyWith(text: string, column?: string): string | null {
  const words = text.replace(/ё/gi, 'е').match(/[\p{L}\p{N}\p{M}]+/gu);
  return words && `${column ? `${column} : ` : ''}(${words.map((word) => `"${word}"*`).join(' AND ')})`;
}
