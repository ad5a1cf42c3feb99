import { mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { BackupFile } from '#common/records/admin';
import { refuse } from '../base/refusal';
import { Sealing } from '../base/sealing';
import type { Area, Service } from '../base/service';
import { sendFile } from '../base/web';
import { logForStaff } from '../duty/log';
import { onDuty } from '../duty/roles';

/**
 * Copies of everything that people have written, made every day and sealed: whoever gets hold of one needs `secrets.key`, too.
 * The files that they sent lie beside the data.
 */

declare module '../base/timers' {
  interface Due {
    'daily backup': Record<string, never>;
  }
}

const DAY = 86_400_000;
const KEEP = 7;
const NAME = /^vantiro-[\d-]+\.sealed$/;
/** A copy that nobody has sealed yet. */
const PLAIN = /^vantiro-[\d-]+\.db$/;

function start(service: Service): void {
  const { db, folder, print, routes, timers } = service;
  const place = join(folder, 'backups');

  mkdirSync(place, { recursive: true });
  // A copy that was under way when the service was killed.
  for (const name of readdirSync(place)) if (name.includes('.part')) rmSync(join(place, name));

  const list = (): BackupFile[] => {
    const files = readdirSync(place).filter((name) => NAME.test(name));
    const told = files.map((name): BackupFile => {
      const { size, mtimeMs } = statSync(join(place, name));
      return { name, size, created_at: Math.round(mtimeMs) };
    });
    return told.sort((a, b) => b.name.localeCompare(a.name));
  };
  const seal = async () => {
    for (const name of readdirSync(place)) {
      if (!PLAIN.test(name)) continue;
      const file = join(place, name);
      const sealed = file.replace(/db$/, 'sealed');
      await new Sealing(service).sealFile(file, `${sealed}.part`);
      renameSync(`${sealed}.part`, sealed);
      rmSync(file);
    }
  };
  let last: Promise<void> = Promise.resolve();
  /** Makes a copy. One is made after the other, as each seals whatever copies it finds. */
  const make = (): Promise<void> => {
    last = last
      .catch(() => {})
      .then(async () => {
        await db.copyTo(join(place, `vantiro-${new Date().toISOString().replace(/\D/g, '-').slice(0, 23)}.db`));
        await seal();
        for (const old of list().slice(KEEP)) rmSync(join(place, old.name));
      });
    return last;
  };

  timers.every('daily backup', DAY, () => {
    db.afterwards(() => {
      make().catch((error) => print(`Backup: ${error.message}`));
    });
  });

  routes.on('GET /api/admin/backups', ({ me }) => {
    onDuty(me, 'service');
    return { list: list(), keep: KEEP };
  });
  routes.async(
    'POST /api/admin/backups',
    async ({ me }) => {
      onDuty(me, 'service');
      await make();
    },
    ({ me }) => logForStaff(db, 'backup', { by: me }),
  );
  routes.on('GET /api/admin/backups/:name', ({ me, name, request, response }) => {
    onDuty(me, 'service');
    if (!list().some((file) => file.name === name)) refuse(404, 'Такой копии нет');
    logForStaff(db, 'backup_fetched', { by: me, details: [name] });
    return () =>
      sendFile({ request, response }, join(place, name), { 'Content-Type': 'application/octet-stream', 'Cache-Control': 'no-store' });
  });
}

export default { start } satisfies Area;
