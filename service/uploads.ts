import { rmSync } from 'node:fs';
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

export async function uploads(service: Service): Promise<void> {
  const { data, routes } = service;
  const folder = uploadFolder(service);
  await mkdir(folder, { recursive: true });
  for (const name of await readdir(folder)) if (name.endsWith('.part')) rmSync(join(folder, name));

  const receive = async ({ me, request, query }: Parameters<Parameters<typeof routes.on>[1]>[0]): Promise<UploadResult> => {
    if (Number(request.headers['content-length']) > MAX_SIZE) refuse(413, 'Файл больше 2 ГБ');
    const name = [...(query.get('name') || 'file')]
      .filter((sign) => sign >= ' ')
      .join('')
      .slice(0, 255);
    const mime = (request.headers['content-type'] ?? '').split(';')[0].trim().toLowerCase();
    const id = uploadName(name);
    const path = join(folder, id);
    const file = await open(`${path}.part`, 'w');
    let size = 0;
    let virus: string | undefined;
    try {
      for await (const part of request as AsyncIterable<Buffer>) {
        if (!size && part.subarray(0, 128).includes(TEST_VIRUS)) virus = 'EICAR-Test-File';
        size += part.length;
        if (size > MAX_SIZE) refuse(413, 'Файл больше 2 ГБ');
        await file.write(part);
      }
      await file.sync();
      await file.close();
      if (virus) await rm(`${path}.part`);
      else await rename(`${path}.part`, path);
      await syncFolder(folder);
    } catch (error) {
      await file.close().catch(() => {});
      await rm(`${path}.part`, { force: true });
      throw error;
    }
    data.uploads.put({
      id,
      name,
      size,
      mime: /^[\w.+-]+\/[\w.+-]+$/.test(mime) ? mime : 'application/octet-stream',
      user_id: me.id,
      virus,
    });
    return { url: `/uploads/${id}`, name, size, mime };
  };
  routes.on('PUT /api/upload', receive, { stream: true });
}
