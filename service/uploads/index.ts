import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { UploadResult } from '../../www/app/core/types';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { type UploadRow, uploadFolder, uploadName } from './files';
import { leftovers } from './leftovers';
import { measure } from './measure';
import { receiveBody, syncFolder } from './receiving';
import { serving } from './serving';

/** Of phones' photos even the largest arrive smaller. */
const MOST_PIXELS = 50_000_000;

const steps: Step[] = [
  `CREATE TABLE uploads (
     id TEXT PRIMARY KEY,
     name TEXT NOT NULL,
     size INTEGER NOT NULL,
     mime TEXT NOT NULL,
     user_id INTEGER NOT NULL,
     virus TEXT
   ) WITHOUT ROWID;`,
  (db, journal) => {
    for (const row of journal?.rows<UploadRow>('uploads') ?? []) db.add('uploads', row);
  },
  `ALTER TABLE uploads ADD COLUMN left_at INTEGER;
   ALTER TABLE uploads ADD COLUMN kept BOOL;`,
  // Secret messages didn't tell yet which files they have.
  "UPDATE uploads SET kept = 1 WHERE left_at IS NULL AND name = 'secret.bin'",
  'ALTER TABLE uploads ADD COLUMN hidden BOOL',
];

function start(service: Service): void {
  const { db, routes } = service;
  leftovers(service);
  serving(service);
  const folder = uploadFolder(service);
  mkdirSync(folder, { recursive: true });
  // Uploads that were under way when the service was killed. Whole files may have this ending, too.
  for (const name of readdirSync(folder)) if (name.endsWith('.part') && !db.get('uploads', name)) rmSync(join(folder, name));

  routes.stream('PUT /api/upload', async ({ me, request, query }): Promise<UploadResult> => {
    const { 'content-type': type = '' } = request.headers;
    const given = query.get('name') || 'file';
    const name =
      [...given]
        // Signs that turn the direction make "exe.pdf" of a program.
        .filter((sign) => !/[\p{Cc}\u200e\u200f\u2028-\u202e\u2066-\u2069]/u.test(sign))
        .slice(0, 200)
        .join('')
        // Systems leave these out, and so does whoever looks for a program's ending.
        .replace(/[\s.]+$/, '') || 'file';
    const told = /^[\w.+-]+\/[\w.+-]+/.exec(type.toLowerCase())?.[0] ?? 'application/octet-stream';
    const id = uploadName(given);
    const { size, virus } = await receiveBody(request, join(folder, id));
    // A few kilobytes may draw a gigabyte. Who wants to send one can do so as a file.
    const { w = 0, h = 0 } = virus ? {} : await measure(join(folder, id));
    const mime = w * h > MOST_PIXELS && told.startsWith('image/') ? 'application/octet-stream' : told;
    await syncFolder(folder);
    db.add('uploads', { id, name, size, mime, user_id: me.id, virus });
    return { url: `/uploads/${id}`, name, size, mime };
  });
}

export default { needs: ['people'], steps, start } satisfies Area;
