import { open, rename, rm } from 'node:fs/promises';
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
export async function receive(stream: AsyncIterable<Buffer>, path: string): Promise<{ size: number; virus?: string }> {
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
