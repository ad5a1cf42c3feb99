import { existsSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { isFull } from '../base/full';
import { Obstacle } from '../base/obstacle';
import { Sealing } from '../base/sealing';

const DATA = 'vantiro.db';
const PART = `${DATA}.part`;

/** Restores a sealed backup into a folder that has its key. */
export async function restore(folder: string, copy: string): Promise<void> {
  // SQLite would apply a leftover log beside the new database to it.
  const there = readdirSync(folder).find((name) => name.startsWith(DATA) && name !== PART);
  if (there)
    throw new Obstacle(`${join(folder, there)} is there already: start without RESTORE to go on with it, or move it elsewhere first`);
  if (!existsSync(join(folder, 'secrets.key'))) throw new Obstacle(`Put the secrets.key of the service into ${folder} first`);
  if (!existsSync(copy)) throw new Obstacle(`RESTORE=${copy}: there is no such file`);
  const sealing = new Sealing({ folder });
  const part = join(folder, PART);
  try {
    await sealing.openFile(copy, part);
  } catch (error) {
    rmSync(part, { force: true });
    if (isFull(error)) throw error;
    throw new Obstacle(`${copy} can't be opened: it is damaged, or belongs to another secrets.key`, { cause: error });
  }
  // The database gets its name once it is complete.
  renameSync(part, join(folder, DATA));
}
