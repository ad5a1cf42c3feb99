import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { UploadResult } from '../../www/app/core/types';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { type UploadRow, uploadFolder, uploadName } from './files';
import { leftovers } from './leftovers';
import { MAX_SIZE, receive, syncFolder } from './receiving';
import { serving } from './serving';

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
    const { 'content-length': length, 'content-type': type = '' } = request.headers;
    if (Number(length) > MAX_SIZE) refuse(413, 'Файл больше 2 ГБ');
    const given = query.get('name') || 'file';
    const name = [...given]
      .filter((sign) => sign >= ' ')
      .slice(0, 200)
      .join('');
    const mime = /^[\w.+-]+\/[\w.+-]+/.exec(type.toLowerCase())?.[0] ?? 'application/octet-stream';
    const id = uploadName(given);
    const { size, virus } = await receive(request, join(folder, id));
    await syncFolder(folder);
    db.add('uploads', { id, name, size, mime, user_id: me.id, virus });
    return { url: `/uploads/${id}`, name, size, mime };
  });
}

export default { needs: ['people'], steps, start } satisfies Area;
