import { randomBytes } from 'node:crypto';
import { closeSync, existsSync, fsyncSync, openSync, renameSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from './database';
import { Obstacle } from './obstacle';
import { Sealing } from './sealing';
import type { Area } from './service';
import { Sql } from './sql';

declare module './service' {
  interface Area {
    /** The column whose values are sealed. `renew` deals with them when the key is lost. */
    sealed?: { table: string; column: string; renew: (db: Database, sealing: Sealing) => void };
  }
}

function makeKey(folder: string): void {
  const file = join(folder, 'secrets.key');
  // Written under another name first: half a key would lose everything that it seals.
  const part = openSync(`${file}.part`, 'w', 0o600);
  writeSync(part, randomBytes(32));
  fsyncSync(part);
  closeSync(part);
  renameSync(`${file}.part`, file);
}

/** So many sealed values are tried with the key: after a change of keys, a column has values of both. */
const TRIED = 100;

/**
 * Makes a key for new data and for those of versions that sealed nothing. Other data must come with theirs: without it no
 * authenticator, bot or backup works. `renew` makes a new key even so.
 */
export function needKey(db: Database, folder: string, areas: readonly Area[], renew = false): void {
  const file = join(folder, 'secrets.key');
  const sealed = areas.flatMap((area) => area.sealed ?? []);
  const known = sealed.filter(({ table, column }) => db.number`SELECT 1 FROM pragma_table_info(${table}) WHERE name = ${column}`);
  if (!known.length && !existsSync(file)) return makeKey(folder);
  const values = known.flatMap(({ table, column }) => {
    const newest = new Sql([`SELECT ${column} FROM ${table} WHERE ${column} IS NOT NULL ORDER BY rowid DESC LIMIT ${TRIED}`], []);
    return db.values<string>`${newest}`;
  });
  if (existsSync(file)) {
    const sealing = new Sealing({ folder });
    if (!values.length || values.some((value) => sealing.opens(value))) return;
  }
  if (!renew)
    throw new Obstacle(
      `${file} is ${existsSync(file) ? 'the key of other data' : 'missing'}: put the one there that belongs to these data, or start once with NEW_KEY=1 if that is lost for good`,
    );
  if (existsSync(file)) renameSync(file, `${file}.other`);
  makeKey(folder);
  const sealing = new Sealing({ folder });
  db.transaction(() => {
    for (const one of known) one.renew(db, sealing);
  });
}
