/*
 * Runs `Database` against a real file, since several tests need a second connection or a thread to
 * open it by its path. Each test gets a fresh folder and database through the shared `folder` and
 * `db`, and both are gone before the next one starts.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Database, type Tables } from './database';

let folder: string;
let db: Database;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'vantiro-'));
  db = new Database(join(folder, 'vantiro.db'));
  db.define('CREATE TABLE notes (id INTEGER PRIMARY KEY, words TEXT)');
});
afterEach(() => {
  db.close();
  rmSync(folder, { recursive: true });
});

const add = (id: number, words = `note ${id}`): void => void db.run`INSERT INTO notes VALUES (${id}, ${words})`;

test('one query gives the row that was asked for, whatever it gave before', () => {
  for (const id of [1, 2, 3]) add(id);
  // Built by hand so that `all` and `one` get the same query. It matches several rows: with 2 it
  // finds notes 2 and 3, and `one` must give the first.
  const strings = Object.assign(['SELECT * FROM notes WHERE id >= ', ' ORDER BY id'], { raw: [] }) as unknown as TemplateStringsArray;
  expect(db.all(strings, 1)).toHaveLength(3);
  expect(db.one(strings, 2)).toEqual({ id: 2, words: 'note 2' });
  expect(db.all(strings, 3)).toEqual([{ id: 3, words: 'note 3' }]);
  expect(db.one(strings, 4)).toBeUndefined();
  expect(db.one(strings, 1)).toEqual({ id: 1, words: 'note 1' });
});

test('a change that another program holds up fails alone: the next one is kept', () => {
  // With the 5000 ms set by the constructor, each refused write below would wait that long.
  db.define('PRAGMA busy_timeout = 20');
  add(1);
  const other = new DatabaseSync(join(folder, 'vantiro.db'));
  // Takes the write lock at once, though nothing is written.
  other.exec('BEGIN IMMEDIATE');
  expect(() => db.transaction(() => add(2))).toThrow(/locked|busy/);
  expect(() => add(2)).toThrow(/locked|busy/);
  other.exec('COMMIT');
  other.close();
  // Id 2 can be inserted only if both failed tries left no row.
  db.transaction(() => add(2));
  add(3);
  expect(db.number`SELECT count(*) FROM notes`).toBe(3);
});

test('the texts of large tables are read as they were at the beginning, while others write', async () => {
  db.define('CREATE TABLE tags (word TEXT, at INTEGER, PRIMARY KEY (word, at)) WITHOUT ROWID; CREATE TABLE left_out (word TEXT)');
  // At 1000 rows a part, 2500 take three reads: 1000, 1000 and 500.
  const ids = Array.from({ length: 2500 }, (_, at) => at + 1);
  db.transaction(() => {
    for (const id of ids) {
      add(id, `see upload${id}`);
      // Only seven words repeat, so paging must go on by both key columns.
      db.run`INSERT INTO tags VALUES (${`short${id % 7}`}, ${id})`;
    }
    db.run`INSERT INTO left_out VALUES ('upload0')`;
  });
  const found: string[] = [];
  for await (const text of db.texts('left_out' as keyof Tables, 'upload', 10)) {
    // Later parts must still come from the snapshot.
    if (!found.length) db.run`DELETE FROM notes`;
    found.push(text);
  }
  expect(found.filter((text) => text.startsWith('see'))).toEqual(ids.map((id) => `see upload${id}`));
  expect(found.filter((text) => text.startsWith('short'))).toHaveLength(ids.length);
});

test('what follows a change happens, whatever is wrong with other things that follow', () => {
  const faults: unknown[] = [];
  db.onFault = (error) => void faults.push(error);
  const done: string[] = [];
  db.transaction(() => {
    db.afterwards(() => done.push('first'));
    db.afterwards(() => {
      throw new Error('broken');
    });
    db.afterwards(() => done.push('last'));
  });
  expect([done, faults]).toEqual([['first', 'last'], [new Error('broken')]]);
});
