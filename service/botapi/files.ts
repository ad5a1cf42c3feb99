import { createHash } from 'node:crypto';
import { extname, join } from 'node:path';
import { Readable } from 'node:stream';
import * as check from '../base/check';
import { reach } from '../base/outside';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';
import { mimeOf, uploadFolder } from '../uploads/files';
import { measure } from '../uploads/measure';
import { receive } from '../uploads/receiving';

export const LARGEST = 50 << 20;

/** The fields of a request that can carry a file. */
const FILES = ['photo', 'document', 'audio', 'video', 'animation', 'voice'];

interface Sent {
  name: string;
  bytes: Uint8Array;
  mime?: string;
}

/** What a bot sends along: bytes, an address in the web, or a file that lies here already. */
async function contentOf(value: unknown): Promise<Sent | string> {
  if (typeof value !== 'string') {
    const { name, bytes, mime } = check.fields(value, 'Файл');
    if (!(bytes instanceof Uint8Array)) refuse(400, 'Файл: нужны его байты, ссылка или file_id');
    return { name: check.text(name, 'Имя файла', 200) || 'file', bytes, mime: typeof mime === 'string' ? mime : undefined };
  }
  if (!/^https?:/i.test(value)) return value;
  const { url, status, headers, bytes } = await reach(value, { most: LARGEST });
  if (status !== 200) refuse(502, `Файл не скачался: сервер ответил ${status}`);
  const name = decodeURIComponent(
    new URL(url).pathname
      .split('/')
      .at(-1)
      ?.replace(/%(?![\da-f]{2})/gi, '') || 'file',
  );
  return { name: name.slice(-200), bytes, mime: headers['content-type'] };
}

/** Puts a file among the uploaded ones. A bot that sends the same one to everybody has it there once. */
async function keep(service: Service, bot: UserRow, { name, bytes, mime = '' }: Sent): Promise<string> {
  const { db } = service;
  if (bytes.length > LARGEST) refuse(413, 'Файл больше 50 МБ');
  const ending = /^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? '';
  const mark = createHash('sha256').update(`${bot.id} ${bot.username} ${name}\n`).update(bytes).digest('base64url');
  const id = mark.slice(0, 24) + ending;
  if (!db.get('uploads', id)) {
    const { size, virus } = await receive(Readable.from([Buffer.from(bytes)]), join(uploadFolder(service), id));
    const told = /^[\w.+-]+\/[\w.+-]+/.exec(mime.toLowerCase())?.[0];
    db.put('uploads', { id, name, size, mime: mimeOf(name) ?? told ?? 'application/octet-stream', user_id: bot.id, virus });
  }
  return `/uploads/${id}`;
}

/** The same parameters with files that lie here, each as what a message carries. */
export async function withFiles(service: Service, bot: UserRow, params: Body): Promise<Body> {
  const ready = { ...params };
  for (const field of FILES) {
    if (!params[field]) continue;
    const content = await contentOf(params[field]);
    const url = typeof content === 'string' ? content : await keep(service, bot, content);
    const known = service.db.get('uploads', url.replace('/uploads/', '')) ?? refuse(400, 'Файл не найден');
    ready[field] = { url, mime: known.mime, ...(!known.virus && (await measure(join(uploadFolder(service), known.id)))) };
  }
  return ready;
}
