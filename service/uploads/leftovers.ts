import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as pause } from 'node:timers/promises';
import type { Service } from '../base/service';
import { type UploadRow, uploadFolder } from './files';

declare module '../base/timers' {
  interface Due {
    'files looked through': Record<string, never>;
  }
}

const DAY = 86_400_000;
const STAYS = 30 * DAY;

/** So many files are looked for at once. */
const PART = 20_000;

/** What files are known by in any text, whether it holds their address or their name alone. Others aren't looked for. */
const KEY = /(?<![\w-])[\w-]{24}/g;
const keyOf = ({ id }: UploadRow): string | undefined => /^[\w-]{24}(?=\.|$)/.exec(id)?.[0];

/**
 * Takes files off the disk that no row has named for a month. Copies, posts, stickers and covers share files, so all tables
 * are read, as they are at one moment. What is named after it is noted by `uploaded`. A file that nothing here has ever
 * named stays: it has just been uploaded, or a message names it that only two devices can read.
 */
export async function clearLeftovers(service: Service, now = Date.now()): Promise<void> {
  const { db } = service;
  for (let last = ''; ; ) {
    const some = db.all<UploadRow>`SELECT * FROM uploads WHERE id > ${last} ORDER BY id LIMIT ${PART}`;
    if (!some.length) return;
    last = some[some.length - 1].id;
    const left = new Map(some.map((file) => [keyOf(file), file]));
    left.delete(undefined);
    const named: UploadRow[] = [];
    for await (const text of db.texts('uploads', 'upload', 40)) {
      for (const [key] of text.matchAll(KEY)) {
        const file = left.get(key);
        if (file && left.delete(key)) named.push(file);
      }
    }
    for (const file of named) {
      if (file.left_at === 0) continue;
      db.change('uploads', file, { left_at: 0 });
      await pause();
    }
    for (const file of left.values()) {
      // Somebody may have sent it again meanwhile.
      if (file.kept || file.left_at === undefined || db.get('uploads', file.id)?.left_at !== file.left_at) continue;
      if (!file.left_at) db.change('uploads', file, { left_at: now });
      else if (now - file.left_at > STAYS) {
        rmSync(join(uploadFolder(service), file.id), { force: true });
        db.delete('uploads', file.id);
      }
      await pause();
    }
  }
}

/** Does so every day. */
export function leftovers(service: Service): void {
  const { db, timers, print } = service;
  const tomorrow = () => timers.set('files looked through', Date.now() + DAY, {});
  timers.on('files looked through', () => {
    tomorrow();
    db.afterwards(() => {
      clearLeftovers(service).catch((error) => {
        if (!db.closed) print(`Leftover files: ${error.stack}`);
      });
    });
  });
  if (!db.number`SELECT 1 FROM timers WHERE name = 'files looked through'`) tomorrow();
}
