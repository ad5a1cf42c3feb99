import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as pause } from 'node:timers/promises';
import type { Service } from '../base/service';
import { changeMedia } from '../messages/posting';
import type { MessageRow } from '../messages/tables';
import { letGo } from '../uploads/files';
import { draftFolder, draftPath } from './reading';
import type { ImportRow } from './tables';

declare module '../base/timers' {
  interface Due {
    /** Nobody has gone on with an exported file. */
    'export forgotten': { upload: string };
  }
}

const DAY = 86_400_000;

/** An export is private and large: it stays for a day, or for a month while the other person is asked. */
export const keepExport = ({ timers }: Service, upload: string, days: number): void =>
  timers.set('export forgotten', Date.now() + days * DAY, { upload }, upload);

/** What is undone takes no file with it. */
const remove = ({ db }: Service, path: string): void => db.afterwards(() => rmSync(path, { force: true }));

/** Lets go of an export, with all that was read from it, unless another of its chats is still to come. */
export function dropExport(service: Service, upload: string): void {
  const { db, timers } = service;
  const rows = db.all<ImportRow>`SELECT * FROM imports WHERE upload = ${upload}`;
  if (rows.some(({ state }) => state === 'asked' || state === 'coming')) return;
  timers.cancel('export forgotten', upload);
  letGo(service, `/uploads/${upload}`);
  for (const row of rows) {
    remove(service, draftPath(service, row.token));
    if (row.state === 'read') db.delete('imports', row.id);
    else db.change('imports', row, { upload: '' });
  }
}

/** Takes back what has come of a history that can't come whole. */
export async function takeBack(service: Service, { id }: ImportRow): Promise<void> {
  const { db } = service;
  for (;;) {
    const some = db.all<MessageRow>`SELECT * FROM messages WHERE import_id = ${id} ORDER BY id DESC LIMIT 200`;
    if (!some.length) return;
    db.transaction(() => {
      for (const { id } of some) db.delete('messages', id);
    });
    await pause();
  }
}

export function leftovers(service: Service): void {
  const { db, timers } = service;
  timers.on('export forgotten', ({ upload }) => {
    for (const row of db.all<ImportRow>`SELECT * FROM imports WHERE upload = ${upload} AND state = 'asked'`) {
      changeMedia(service, row.message_id, { status: 'cancelled' });
      db.change('imports', row, { state: 'read' });
    }
    dropExport(service, upload);
  });
  // Exports that were being read when the service was killed.
  try {
    for (const name of readdirSync(draftFolder(service)))
      if (!db.number`SELECT 1 FROM imports WHERE token = ${name.replace('.jsonl', '')}`) rmSync(join(draftFolder(service), name));
  } catch {
    // The folder comes with the first export.
  }
}
