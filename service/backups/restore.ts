import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { Sealing } from '../base/sealing';

/** Makes a service anew in a folder, from one of its sealed copies and the key that was kept apart from them. */
export async function restore(folder: string, copy: string): Promise<void> {
  const data = join(folder, 'vantiro.db');
  if (existsSync(data)) throw new Error(`${data} is there already: a copy is restored into a new folder`);
  if (!existsSync(join(folder, 'secrets.key'))) throw new Error(`Put the secrets.key of the service into ${folder} first`);
  try {
    await new Sealing({ folder }).openFile(copy, data);
  } catch (error) {
    rmSync(data, { force: true });
    throw new Error(`${copy} can't be opened: it is damaged, or belongs to another secrets.key`, { cause: error });
  }
}
