import { createReadStream } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { pipeline } from 'node:stream';
import { createInflateRaw } from 'node:zlib';
import { Refusal, refuse } from '../base/refusal';

/** The most bytes that an archive may unpack to: a few kilobytes can hold gigabytes of zeros. */
const MOST_BYTES = 2 * 1024 ** 3;
const LONGEST_LIST = 32 * 1024 * 1024;
const DAMAGED = 'Архив повреждён. Создайте его ещё раз';

const END = { signature: 0x06054b50, length: 22, longestComment: 0xffff };
const HEADER = { signature: 0x02014b50, length: 46 };
const LOCAL = { signature: 0x04034b50, length: 30 };

const [STORED, DEFLATED] = [0, 8];
const ENCRYPTED = 1;
const LINK = 0xa000;

/** A file in an archive. */
export interface ArchiveEntry {
  path: string;
  size: number;
  packed: number;
  method: number;
  /** Where its local header begins. */
  at: number;
}

/** Decodes a file name: UTF-8, or CP866, which Windows uses in Russia. `normalize`, since macOS writes "й" as two characters. */
function nameIn(bytes: Buffer): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes).normalize();
  } catch {
    return new TextDecoder('ibm866').decode(bytes);
  }
}

/**
 * A ZIP archive on the disk. The directory is read at once, the files as streams, so a large archive needs little memory. Files are
 * never written under their names in the archive, which could lead anywhere.
 */
export class Archive {
  readonly entries = new Map<string, ArchiveEntry>();

  private constructor(private file: string) {}

  static async open(file: string): Promise<Archive> {
    const archive = new Archive(file);
    const handle = await open(file);
    try {
      await archive.readList(handle);
    } catch (error) {
      // The directory points to a place outside the file.
      if (error instanceof RangeError) refuse(400, DAMAGED);
      throw error;
    } finally {
      await handle.close();
    }
    return archive;
  }

  private async readList(handle: FileHandle): Promise<void> {
    const { size } = await handle.stat();
    const tail = await part(handle, Math.max(0, size - END.length - END.longestComment), size);
    let end = tail.length - END.length;
    while (end >= 0 && tail.readUInt32LE(end) !== END.signature) end--;
    if (end < 0) refuse(400, DAMAGED);
    const [count, length, start] = [tail.readUInt16LE(end + 10), tail.readUInt32LE(end + 12), tail.readUInt32LE(end + 16)];
    if (length > LONGEST_LIST || count === 0xffff) refuse(400, 'В архиве слишком много файлов');
    if (start + length > size) refuse(400, DAMAGED);

    const list = await part(handle, start, start + length);
    const all: ArchiveEntry[] = [];
    for (let at = 0; all.length < count; ) {
      if (list.readUInt32LE(at) !== HEADER.signature) refuse(400, DAMAGED);
      const nameEnd = at + HEADER.length + list.readUInt16LE(at + 28);
      if (list.readUInt16LE(at + 8) & ENCRYPTED) refuse(400, 'Архив защищён паролем. Создайте его без пароля');
      const path = nameIn(list.subarray(at + HEADER.length, nameEnd)).replaceAll('\\', '/');
      const leadsOut = /^\/|^[a-z]:|(?:^|\/)\.\.(?:\/|$)|\0/i.test(path) || ((list.readUInt32LE(at + 38) >>> 16) & 0xf000) === LINK;
      if (leadsOut) refuse(400, 'В архиве есть пути, которые ведут за его пределы. Такой архив не открыть');
      all.push({
        path,
        method: list.readUInt16LE(at + 10),
        packed: list.readUInt32LE(at + 20),
        size: list.readUInt32LE(at + 24),
        at: list.readUInt32LE(at + 42),
      });
      at = nameEnd + list.readUInt16LE(at + 30) + list.readUInt16LE(at + 32);
    }
    checkSizes(all, start);
    for (const entry of all) if (!entry.path.endsWith('/')) this.entries.set(entry.path, entry);
  }

  /** The content of a file as a stream. */
  async *read({ at, packed, size, method }: ArchiveEntry): AsyncGenerator<Buffer> {
    if (!size) return;
    if (method !== STORED && method !== DEFLATED) refuse(400, 'Архив сжат необычным способом. Упакуйте папку в обычный ZIP');
    const handle = await open(this.file);
    const header = await part(handle, at, at + LOCAL.length).finally(() => handle.close());
    if (header.length < LOCAL.length || header.readUInt32LE() !== LOCAL.signature) refuse(400, DAMAGED);
    // The lengths in the local header may differ from those in the directory.
    const start = at + LOCAL.length + header.readUInt16LE(26) + header.readUInt16LE(28);
    const source = createReadStream(this.file, { start, end: start + packed - 1 });
    let length = 0;
    try {
      for await (const bytes of method === STORED ? source : pipeline(source, createInflateRaw(), () => {})) {
        length += bytes.length;
        if (length > size) break;
        yield bytes;
      }
    } catch (error) {
      if (error instanceof Refusal) throw error;
      refuse(400, DAMAGED);
    }
    if (length !== size) refuse(400, DAMAGED);
  }

  /** The whole content, for small files. */
  async whole(entry: ArchiveEntry): Promise<Buffer> {
    const parts: Buffer[] = [];
    for await (const bytes of this.read(entry)) parts.push(bytes);
    return Buffer.concat(parts);
  }
}

/** Refuses archives made to fill the disk: with overlapping files, or too much content. */
function checkSizes(entries: ArchiveEntry[], end: number): void {
  const ordered = entries.toSorted((a, b) => a.at - b.at);
  const overlap = ordered.some(({ at, packed }, i) => at + LOCAL.length + packed > (ordered[i + 1]?.at ?? end));
  const size = entries.reduce((sum, entry) => sum + entry.size, 0);
  if (overlap || size > MOST_BYTES) refuse(400, 'Архив распаковывается в слишком большие файлы. Экспортируйте чат без видео');
}

async function part(handle: FileHandle, from: number, to: number): Promise<Buffer> {
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(to - from), 0, to - from, from);
  return buffer.subarray(0, bytesRead);
}
