import { open, rename, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { dirname } from 'node:path';
import { Allowance } from '../base/allowance';
import { causer } from '../base/context';
import { refuse } from '../base/refusal';
import { needPatience } from '../base/shares';

export const MAX_SIZE = 2 * 1024 ** 3;
/** The EICAR test file, which stands for a virus. Written in one piece, it would make scanners report this source file. */
const TEST_VIRUS = ['EICAR', 'STANDARD', 'ANTIVIRUS', 'TEST', 'FILE!'].join('-');

/** Files of each account, bot or address, however small: some at once, as a pack of stickers, and then two a second. */
const arriving = new Allowance<string>(150, 2);

/** Flushes a folder to the disk, so that new names in it survive a power cut. */
export async function syncFolder(folder: string): Promise<void> {
  // Windows can't open folders, and doesn't need this.
  const handle = await open(folder).catch(() => null);
  await handle?.sync().catch(() => {});
  await handle?.close();
}

/** Writes a stream to a file, which gets its name once it is complete. */
export async function receive(stream: AsyncIterable<Uint8Array>, path: string, most = MAX_SIZE): Promise<{ size: number; virus?: string }> {
  const by = causer();
  if (by !== undefined) {
    // Several services may run in one process, as in tests.
    const key = `${by} ${dirname(path)}`;
    needPatience(arriving.wait(key));
    arriving.take(key);
  }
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

/**
 * `receive` for the body of a request. After an error, the rest of the body is read and dropped, so that the client gets the
 * answer.
 */
export function receiveBody(request: IncomingMessage, path: string, most = MAX_SIZE): Promise<{ size: number; virus?: string }> {
  if (Number(request.headers['content-length']) > most) refuse(413, tooLarge(most));
  return receive(request.iterator({ destroyOnReturn: false }), path, most).finally(() => request.resume());
}
