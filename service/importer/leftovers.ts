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
    /** An uploaded export wasn't imported in time. */
    'export forgotten': { upload: string };
  }
}

const DAY = 86_400_000;

/** Exports are large and private, so they are deleted after a day, or after a month while the other person is asked. */
export const keepExport = ({ timers }: Service, upload: string, days: number): void =>
  timers.set('export forgotten', Date.now() + days * DAY, { upload }, upload);

/** Deletes a file once the transaction is kept. */
const remove = ({ db }: Service, path: string): void => db.afterwards(() => rmSync(path, { force: true }));

/** Deletes an export with everything read from it, unless another chat of it is still to be imported. */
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

/** Removes the messages of an import that has failed. */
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
  // Drafts of exports that were being read when the service was killed.
  try {
    for (const name of readdirSync(draftFolder(service)))
      if (!db.number`SELECT 1 FROM imports WHERE token = ${name.replace('.jsonl', '')}`) rmSync(join(draftFolder(service), name));
  } catch {
    // The folder is made with the first export.
  }
}
