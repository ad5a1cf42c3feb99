import { createHash, timingSafeEqual } from 'node:crypto';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import * as check from './check';
import { runCommand } from './commands';
import { byItself } from './context';
import { Obstacle } from './obstacle';
import { refuse } from './refusal';
import { secret } from './secret';
import type { Service } from './service';

const digest = (text: string): Buffer => createHash('sha256').update(text).digest();

const HEADER = 'x-vantiro-instance';

/** Refuses to start while another service uses the same folder: each would overwrite the other's data. */
export async function aloneIn(folder: string): Promise<void> {
  let url: string;
  let key: string;
  try {
    [url, key] = readFileSync(join(folder, 'running'), 'utf8').split(' ');
  } catch {
    return;
  }
  // The file outlives a service that was killed, and another program may have its port by then.
  const answer = await fetch(`${url}/api/health`, { signal: AbortSignal.timeout(2000) }).catch(() => null);
  if (key && answer?.headers.get(HEADER) === key && !isCopy(folder))
    throw new Obstacle(`The service is already running with these data: ${url}`);
}

/** Whether the folder was copied while the service ran: nobody holds the copy's lock. */
function isCopy(folder: string): boolean {
  if (!existsSync(join(folder, 'lock'))) return false;
  try {
    lockFolder(folder)();
    return true;
  } catch {
    return false;
  }
}

/** Locks the folder, also against a service that is too busy to answer. The system frees the lock however the process ends. */
export function lockFolder(folder: string): () => void {
  const lock = new DatabaseSync(join(folder, 'lock'));
  try {
    lock.exec('PRAGMA locking_mode = EXCLUSIVE; BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    if ((error as { errcode?: number }).errcode === 5) throw new Obstacle('Another service is working with these data');
    throw error;
  }
  return () => lock.close();
}

/** Answers `/api/health`, and leaves the service's address and the key to its console in the file `running`. */
export function instance(service: Service): { note: (url: string) => void; forget: () => void } {
  const { folder, routes } = service;
  const [key, consoleKey] = [secret(), secret()];
  const file = join(folder, 'running');
  routes.open('GET /api/health', ({ response }) => {
    response.setHeader(HEADER, key);
    return { ok: true, region: 'local', region_name: 'Этот компьютер', mirrors: [] };
  });
  routes.openAsync('POST /api/console', async ({ body }) => {
    if (!timingSafeEqual(digest(check.text(body.key, 'Ключ', 100)), digest(consoleKey)))
      refuse(403, 'Это может только тот, кто запустил сервис');
    const line = check.text(body.line, 'Команда', 10_000);
    return { said: byItself(() => runCommand(service, line)) };
  });
  return {
    note(url) {
      rmSync(file, { force: true });
      writeFileSync(file, `${url} ${key} ${consoleKey}`, { mode: 0o600 });
    },
    forget: () => rmSync(file, { force: true }),
  };
}
