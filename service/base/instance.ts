import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { secret } from './secret';
import type { Service } from './service';

const HEADER = 'x-vantiro-instance';

/** Refuses to start when another service works in the same folder: each would overwrite what the other saved. */
export async function aloneIn(folder: string): Promise<void> {
  let url: string;
  let key: string;
  try {
    [url, key] = readFileSync(join(folder, 'running'), 'utf8').split(' ');
  } catch {
    return;
  }
  // A service that was killed leaves the note behind, and by now another program may have its port.
  const answer = await fetch(`${url}/api/health`, { signal: AbortSignal.timeout(2000) }).catch(() => null);
  if (key && answer?.headers.get(HEADER) === key) throw new Error(`The service is already running with these data: ${url}`);
}

/** Holds the folder, whatever the other service is busy with. The system lets go of it when this one ends, however it ends. */
export function hold(folder: string): () => void {
  const lock = new DatabaseSync(join(folder, 'lock'));
  try {
    lock.exec('PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if ((error as { errcode?: number }).errcode === 5) throw new Error('Another service is working with these data');
    throw error;
  }
  return () => lock.close();
}

/** Answers who asks whether the service is there, and leaves a note of where it is. */
export function instance({ folder, routes }: Service): { note: (url: string) => void; forget: () => void } {
  const key = secret();
  routes.open('GET /api/health', ({ response }) => {
    response.setHeader(HEADER, key);
    return { ok: true, region: 'local', region_name: 'Этот компьютер', mirrors: [] };
  });
  return {
    note: (url) => writeFileSync(join(folder, 'running'), `${url} ${key}`),
    forget: () => rmSync(join(folder, 'running'), { force: true }),
  };
}
