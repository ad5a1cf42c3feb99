import { mkdir, open, readdir, rename, rm } from 'node:fs/promises';
import { extname, join } from 'node:path';
import type { UploadResult } from '../www/app/core/types';
import { refuse } from './http';
import type { Service } from './service';
import { secret } from './sessions';
import { syncFolder } from './store';

const MAX_SIZE = 2 * 1024 ** 3;
/** The text by which every virus scanner can be tried out. Written whole, scanners would take this file for one. */
const TEST_VIRUS = ['EICAR', 'STANDARD', 'ANTIVIRUS', 'TEST', 'FILE!'].join('-');

export const uploadFolder = ({ folder }: Service): string => join(folder, 'uploads');

/** A name that nobody can guess, with an ending that tools understand. */
export const uploadName = (name: string): string => secret(18) + (/^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? '');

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

export async function uploads(service: Service): Promise<void> {
  const { data, routes } = service;
  const folder = uploadFolder(service);
  await mkdir(folder, { recursive: true });
  // What was on its way when the service was killed. People upload files with this ending too.
  for (const name of await readdir(folder)) if (name.endsWith('.part') && !data.uploads.get(name)) await rm(join(folder, name));

  const store = async (request: AsyncIterable<Buffer>, given: string, type: string, user_id: number): Promise<UploadResult> => {
    const name = [...given].filter((sign) => sign >= ' ').slice(0, 200);
    const mime = /^[\w.+-]+\/[\w.+-]+/.exec(type.toLowerCase())?.[0] ?? 'application/octet-stream';
    const id = uploadName(given);
    const { size, virus } = await receive(request, join(folder, id));
    await syncFolder(folder);
    data.uploads.put({ id, name: name.join(''), size, mime, user_id, virus });
    return { url: `/uploads/${id}`, name: name.join(''), size, mime };
  };

  routes.on(
    'PUT /api/upload',
    ({ me, request, query }) => {
      const { 'content-length': length, 'content-type': type = '' } = request.headers;
      if (Number(length) > MAX_SIZE) refuse(413, 'Файл больше 2 ГБ');
      return store(request, query.get('name') || 'file', type, me.id);
    },
    { stream: true },
  );
}
