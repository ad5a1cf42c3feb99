import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { UploadResult } from '../../www/app/core/types';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { type UploadRow, uploadFolder, uploadName } from './files';

const MAX_SIZE = 2 * 1024 ** 3;
/** The text by which every virus scanner can be tried out. Written whole, scanners would take this file for one. */
const TEST_VIRUS = ['EICAR', 'STANDARD', 'ANTIVIRUS', 'TEST', 'FILE!'].join('-');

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
];

/** Makes new names in a folder outlast a power cut. */
async function syncFolder(folder: string): Promise<void> {
  // Some systems don't open folders; there a rename is safe without it.
  const handle = await open(folder).catch(() => null);
  await handle?.sync().catch(() => {});
  await handle?.close();
}

/** Writes what arrives to the disk. The file has its name only once it is whole. */
async function receive(stream: AsyncIterable<Buffer>, path: string): Promise<{ size: number; virus?: string }> {
  const file = await open(`${path}.part`, 'w');
  let size = 0;
  let virus: string | undefined;
  try {
    for await (const part of stream) {
      if (!size && part.subarray(0, 128).includes(TEST_VIRUS)) virus = 'EICAR-Test-File';
      size += part.length;
      if (size > MAX_SIZE) refuse(413, 'Файл больше 2 ГБ');
      await file.appendFile(part);
    }
    await file.sync();
    await file.close();
    if (!virus) await rename(`${path}.part`, path);
  } finally {
    await file.close().catch(() => {});
    await rm(`${path}.part`, { force: true });
  }
  return { size, virus };
}

function start(service: Service): void {
  const { db, routes } = service;
  const folder = uploadFolder(service);
  mkdirSync(folder, { recursive: true });
  // What was on its way when the service was killed. People upload files with this ending too.
  for (const name of readdirSync(folder)) if (name.endsWith('.part') && !db.get('uploads', name)) rmSync(join(folder, name));

  routes.async(
    'PUT /api/upload',
    async ({ me, request, query }): Promise<UploadResult> => {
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
    },
    { stream: true },
  );
}

export default { needs: ['people'], steps, start } satisfies Area;
