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
    /** The column that it keeps sealed, and how that goes on when the key is lost for good. */
    sealed?: { table: string; column: string; renew: (db: Database, sealing: Sealing) => void };
  }
}

function makeKey(folder: string): void {
  const file = join(folder, 'secrets.key');
  // The key has its name once it is whole and on the disk: with half of one, nothing could be sealed for good.
  const part = openSync(`${file}.part`, 'w', 0o600);
  writeSync(part, randomBytes(32));
  fsyncSync(part);
  closeSync(part);
  renameSync(`${file}.part`, file);
}

/** So many values are tried: data that once had another key have some of both. */
const TRIED = 100;

/**
 * Sees to it that the data have their key. Only new ones get one, and those of versions that sealed nothing yet: with another key
 * nobody's authenticator, no bot and no copy would work any more. `renew` gives them one all the same.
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
