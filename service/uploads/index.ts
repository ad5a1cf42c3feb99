/*
 * Receives uploaded files, keeps a row about each in the table `uploads`, and starts the parts
 * that serve files and delete unused ones. An upload takes two stages: the first writes the body
 * into the folder, checks what it is and flushes the folder, and the second adds the row and
 * answers with the address. Both use one id, which is the file's name on the disk, the key of its
 * row and the end of its address.
 */
import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { UploadResult } from '#common/types';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { type UploadRow, uploadFolder, uploadName } from './files';
import { leftovers } from './leftovers';
import { receiveBody, syncFolder } from './receiving';
import { serving } from './serving';
import { described, plainName } from './telling';

const DAY = 86_400_000;
/** Bytes that one person can upload without using them: enough for some very large videos being sent. */
const MOST_UNSENT = 10 * 1024 ** 3;

/**
 * `left_at` tells whether a file is in use: 0 means that it is, a time that it was found unnamed
 * then, and NULL that neither is known yet. The partial index has the same condition as the query
 * for the upload limit, so SQLite can use it there.
 */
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
  // Older secret messages don't name their files.
  "UPDATE uploads SET kept = 1 WHERE left_at IS NULL AND name = 'secret.bin'",
  'ALTER TABLE uploads ADD COLUMN hidden BOOL',
  'CREATE INDEX uploads_unsent ON uploads (user_id) WHERE left_at IS NOT 0',
  'ALTER TABLE uploads ADD COLUMN sold BOOL',
  'ALTER TABLE uploads ADD COLUMN pixels INTEGER',
];

function start(service: Service): void {
  const { db, routes } = service;
  leftovers(service);
  serving(service);
  const folder = uploadFolder(service);
  // Must come before the folder is read, which throws if there is none. With `recursive`, an
  // existing folder is no error.
  mkdirSync(folder, { recursive: true });
  // Uploads that were interrupted when the service was killed. A complete file may also end in ".part".
  for (const name of readdirSync(folder)) if (name.endsWith('.part') && !db.get('uploads', name)) rmSync(join(folder, name));

  routes.stream(
    'PUT /api/upload',
    async ({ me, request, query, undo }) => {
      // `IS NOT 0` also counts rows where `left_at` is NULL, which `<> 0` would miss. `total`
      // gives 0 without rows, where `sum` gives NULL.
      const unsent = db.number`SELECT total(size) FROM uploads WHERE user_id = ${me.id} AND left_at IS NOT 0`;
      if (unsent > MOST_UNSENT)
        refuse(429, 'Вы загрузили слишком много файлов и не отправили их. Продолжите завтра', { retry_at: Date.now() + DAY });
      const name = plainName(query.get('name') || 'file');
      const id = uploadName(name);
      // Registered before the body arrives, so that a failure in any later step is covered.
      // `force` is needed since the file may not exist: `receive` gives it its name only when
      // complete, and never if it has a virus.
      undo(() => rmSync(join(folder, id), { force: true }));
      const { size, virus } = await receiveBody(request, join(folder, id));
      const { mime, pixels } = await described(join(folder, id), { mime: request.headers['content-type'], virus, name });
      // The new name must be on the disk before the row is added, or a power cut could leave a row
      // without its file.
      await syncFolder(folder);
      return { id, name, size, mime, virus, pixels };
    },
    ({ me }, file): UploadResult => {
      const { id, name, size, mime } = db.add('uploads', { ...file, user_id: me.id });
      return { url: `/uploads/${id}`, name, size, mime };
    },
  );
}

export default { needs: ['people'], steps, start } satisfies Area;
