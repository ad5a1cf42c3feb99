import type { Database } from './database';
import type { Journal } from './journal';

/**
 * One change to an area's tables: SQL, or a function. `journal` has the data of the first version: the step that makes a table
 * copies its rows from there.
 */
export type Step = string | ((db: Database, journal?: Journal) => void);

interface Stepped {
  name: string;
  steps?: Step[];
}

const BASE: Stepped = {
  name: 'base',
  steps: [
    `CREATE TABLE timers (
       id INTEGER PRIMARY KEY AUTOINCREMENT,
       name TEXT NOT NULL,
       key TEXT,
       at INTEGER NOT NULL,
       data JSON,
       UNIQUE (name, key)
     );
     CREATE INDEX timers_by_time ON timers (at);`,
    `CREATE TABLE keyed (
       user_id INTEGER NOT NULL,
       key TEXT NOT NULL,
       path TEXT NOT NULL,
       made TEXT,
       at INTEGER NOT NULL,
       PRIMARY KEY (user_id, key, path)
     ) WITHOUT ROWID;
     CREATE INDEX keyed_by_time ON keyed (at);`,
    // The steps of the area "liveplaces" are stored under its earlier name "places".
    `UPDATE steps SET area = 'liveplaces' WHERE area = 'places'`,
    'ALTER TABLE timers ADD COLUMN failed INTEGER NOT NULL DEFAULT 0',
  ],
};

/** Takes all steps that this data folder hasn't taken yet, or none if one fails. Tables of a newer version are left alone. */
export function takeSteps(db: Database, areas: Stepped[], journal?: Journal): void {
  db.rebuild(() => {
    db.define('CREATE TABLE IF NOT EXISTS steps (area TEXT PRIMARY KEY, done INTEGER NOT NULL) WITHOUT ROWID');
    for (const { name, steps = [] } of [BASE, ...areas]) {
      const done = db.number`SELECT done FROM steps WHERE area = ${name}`;
      if (done >= steps.length) continue;
      for (const step of steps.slice(done)) {
        if (typeof step === 'string') db.define(step);
        else step(db, journal);
      }
      db.run`INSERT OR REPLACE INTO steps VALUES (${name}, ${steps.length})`;
    }
  });
}
