import { open, rename, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { refuse } from '../base/refusal';

export const MAX_SIZE = 2 * 1024 ** 3;
/** The text by which every virus scanner can be tried out. Written whole, scanners would take this file for one. */
const TEST_VIRUS = ['EICAR', 'STANDARD', 'ANTIVIRUS', 'TEST', 'FILE!'].join('-');

/** Makes new names in a folder outlast a power cut. */
export async function syncFolder(folder: string): Promise<void> {
  // Some systems don't open folders; there a rename is safe without it.
  const handle = await open(folder).catch(() => null);
  await handle?.sync().catch(() => {});
  await handle?.close();
}

/** Writes what arrives to the disk. The file has its name only once it is whole. */
export async function receive(stream: AsyncIterable<Uint8Array>, path: string, most = MAX_SIZE): Promise<{ size: number; virus?: string }> {
  const file = await open(`${path}.part`, 'w');
  let size = 0;
  let virus: string | undefined;
  try {
    for await (const part of stream) {
      if (!size && Buffer.from(part.subarray(0, 128)).includes(TEST_VIRUS)) virus = 'EICAR-Test-File';
      size += part.length;
      if (size > most) refuse(413, tooLarge(most));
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

const tooLarge = (most: number): string =>
  `Файл больше ${most < 1024 ** 3 ? `${Math.floor(most / 1024 ** 2)} МБ` : `${Math.floor(most / 1024 ** 3)} ГБ`}`;

/** The same with what a request brings along. Whatever ends it early is answered: the rest runs into nothing. */
export function receiveBody(request: IncomingMessage, path: string, most = MAX_SIZE): Promise<{ size: number; virus?: string }> {
  if (Number(request.headers['content-length']) > most) refuse(413, tooLarge(most));
  return receive(request.iterator({ destroyOnReturn: false }), path, most).finally(() => request.resume());
}
