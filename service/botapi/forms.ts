/*
 * Splits a multipart form that already lies on the disk. `borders` scans the file once for
 * boundaries, then `fieldsOf` reads the head of each part and the content of texts. A file's
 * `stream` opens the path again when called, so the form must stay on the disk until its files
 * have been read.
 */
import { createReadStream } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { refuse } from '../base/refusal';

/** Reads a multipart form from the disk. Only texts are loaded; of a file, the position is kept. */

const LONGEST_HEAD = 16 * 1024;
const LONGEST_TEXT = 1 << 20;
/**
 * Counts boundaries, including the closing one, so a form has at most 99 parts.
 */
const MOST = 100;
const WRONG = 'Неверный запрос';

/** A file in a form. */
export interface SentFile {
  name: string;
  type: string;
  size: number;
  stream: () => AsyncIterable<Uint8Array>;
}

/** The positions of the boundaries between the parts. */
async function borders(path: string, line: Buffer): Promise<number[]> {
  const found: number[] = [];
  // Each boundary begins with a line break. The first one has none, so it is put before the content.
  let rest = Buffer.from('\r\n');
  // The file position of the first byte in `bytes`. It starts at -2 because of the added line
  // break.
  let start = -rest.length;
  for await (const part of createReadStream(path) as AsyncIterable<Buffer>) {
    const bytes = Buffer.concat([rest, part]);
    for (let at = bytes.indexOf(line); at >= 0; at = bytes.indexOf(line, at + line.length)) found.push(start + at);
    if (found.length > MOST) refuse(400, WRONG);
    // Keeps one byte less than a boundary: one that is split between two chunks is still found,
    // and none is found twice. With a boundary of 10 bytes and a first chunk of 100, 9 bytes stay
    // and `start` becomes -2 + 102 - 9 = 91.
    rest = bytes.subarray(Math.max(0, bytes.length - line.length + 1));
    start += bytes.length - rest.length;
  }
  return found;
}

async function read(file: FileHandle, from: number, to: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(to - from), 0, to - from, from);
  return buffer.subarray(0, bytesRead);
}

export async function fieldsOf(path: string, type: string): Promise<[name: string, value: string | SentFile][]> {
  const [, quoted, plain] = /boundary=(?:"([^"]{1,100})"|([^;\s]{1,100}))/i.exec(type) ?? [];
  const line = Buffer.from(`\r\n--${quoted ?? plain ?? refuse(400, WRONG)}`);
  const found = await borders(path, line);
  const fields: [string, string | SentFile][] = [];
  const file = await open(path);
  try {
    // The last boundary closes the form, so no part begins there.
    for (const [at, border] of found.slice(0, -1).entries()) {
      const [from, to] = [border + line.length, found[at + 1]];
      const head = await read(file, from, Math.min(to, from + LONGEST_HEAD));
      const end = head.indexOf('\r\n\r\n');
      const words = head.toString('utf8', 0, Math.max(0, end));
      // The character required before the word keeps `name` from matching inside `filename`. Only
      // escaped quotes and line breaks are decoded; other percent signs stay.
      const named = (what: string) => new RegExp(`[;\\s]${what}="([^"]*)"`, 'i').exec(words)?.[1].replace(/%(22|0D|0A)/gi, unescape);
      const name = named('name');
      if (end < 0 || name === undefined) refuse(400, WRONG);
      const start = from + end + 4;
      const filename = named('filename');
      // Even an empty `filename` makes the part a file.
      if (filename === undefined) {
        if (to - start > LONGEST_TEXT) refuse(413, 'Слишком большой запрос');
        fields.push([name, (await read(file, start, to)).toString()]);
        continue;
      }
      const size = to - start;
      // `end` is inclusive, so for an empty file it would lie before `start`; an empty generator
      // stands in.
      const stream = () => (size ? createReadStream(path, { start, end: to - 1 }) : (async function* () {})());
      fields.push([name, { name: filename, type: /^content-type:\s*(.+)$/im.exec(words)?.[1].trim() ?? '', size, stream }]);
    }
  } finally {
    await file.close();
  }
  return fields;
}
