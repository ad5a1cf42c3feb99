import { mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { inspect } from 'node:util';
import type { BackupFile } from '#common/records/admin';
import { isFull } from '../base/full';
import { refuse } from '../base/refusal';
import { Sealing } from '../base/sealing';
import type { Area, Service } from '../base/service';
import { sendFile } from '../base/web';
import { logForStaff } from '../duty/log';

/** Daily backups of the database, sealed with `secrets.key`. Uploaded files aren't part of them. */

declare module '../base/timers' {
  interface Due {
    'daily backup': Record<string, never>;
  }
}

const DAY = 86_400_000;
/** How many daily backups are kept, and how many made by hand. They are counted apart, so that neither pushes out the other. */
const KEEP = 7;
const KEEP_OWN = 3;
const NAME = /^vantiro-[\d-]+(?<own>own)?\.sealed$/;
/** A copy that isn't sealed yet. */
const PLAIN = /^vantiro-[\d-]+(?:own)?\.db$/;

function start(service: Service): void {
  const { db, folder, print, routes, timers } = service;
  const place = join(folder, 'backups');
  /** The files in the backup folder. Somebody may have moved it away, so it is made anew. */
  const files = (): string[] => {
    mkdirSync(place, { recursive: true });
    return readdirSync(place);
  };

  // Backups that were interrupted when the service was killed.
  for (const name of files()) if (name.includes('.part')) rmSync(join(place, name));

  const list = (): BackupFile[] => {
    const told = files()
      .filter((name) => NAME.test(name))
      .map((name): BackupFile => {
        const { size, mtimeMs } = statSync(join(place, name));
        return { name, size, created_at: Math.round(mtimeMs) };
      });
    return told.sort((a, b) => b.name.localeCompare(a.name));
  };
  const isOwn = ({ name }: BackupFile): boolean => !!NAME.exec(name)?.groups?.own;
  const isDaily = (copy: BackupFile): boolean => !isOwn(copy);

  const seal = async (name: string) => {
    const file = join(place, name);
    const sealed = file.replace(/db$/, 'sealed');
    try {
      await new Sealing(service).sealFile(file, `${sealed}.part`);
      renameSync(`${sealed}.part`, sealed);
      rmSync(file);
    } catch (error) {
      rmSync(`${sealed}.part`, { force: true });
      throw error;
    }
  };
  const copy = async (own?: string) => {
    const time = new Date().toISOString().replace(/\D/g, '-').slice(0, 23);
    const plain = `vantiro-${time}${own ? `-${own}` : ''}.db`;
    try {
      files();
      await db.copyTo(join(place, plain));
      for (const name of files()) if (PLAIN.test(name)) await seal(name);
    } catch (error) {
      rmSync(join(place, plain), { force: true });
      throw error;
    }
    const all = list();
    const old = [all.filter(isDaily).slice(KEEP), all.filter(isOwn).slice(KEEP_OWN)].flat();
    for (const { name } of old) rmSync(join(place, name));
  };
  let last: Promise<void> = Promise.resolve();
  /** Makes a backup after the one that is running: each seals all copies that it finds. */
  const make = (own?: string): Promise<void> => {
    last = last.catch(() => {}).then(() => copy(own));
    return last;
  };

  timers.every('daily backup', DAY, () => {
    db.afterwards(() => {
      make().catch((error) => print(`Backup: ${inspect(error)}`));
    });
  });

  routes.on('GET /api/admin/backups', () => ({ list: list(), keep: KEEP, keep_own: KEEP_OWN }));
  routes.async(
    'POST /api/admin/backups',
    async () => {
      await make('own').catch((error) => {
        print(`Backup: ${inspect(error)}`);
        if (isFull(error)) throw error;
        refuse(500, `Копия не сделана: ${error.message}`);
      });
    },
    ({ me }) => logForStaff(db, 'backup', { by: me }),
  );
  routes.on('GET /api/admin/backups/:name', ({ me, name, request, response }) => {
    if (!list().some((file) => file.name === name)) refuse(404, 'Такой копии нет');
    logForStaff(db, 'backup_fetched', { by: me, details: [name] });
    return () =>
      sendFile({ request, response }, join(place, name), { 'Content-Type': 'application/octet-stream', 'Cache-Control': 'no-store' });
  });
}

export default { start } satisfies Area;
