import { createHash } from 'node:crypto';
import { extname, join } from 'node:path';
import { Readable } from 'node:stream';
import { atMost } from '../../www/app/core/async';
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
/** Of files that are fetched from elsewhere. */
const LARGEST_FETCHED = 20 << 20;
/** What a bot puts on the disk within an hour, at most. */
const MOST_AN_HOUR = 500 << 20;
const HOUR = 3_600_000;

/** The fields of a request that can carry a file. */
export const FILES = ['photo', 'document', 'audio', 'video', 'animation', 'voice'];

interface Sent {
  name: string;
  bytes: Uint8Array;
  mime?: string;
}

/** They are in memory while they come, and a bot may want many at once. */
const fetching = atMost(6);

/** The name at the end of an address, as far as it can be read. */
function nameIn(address: string): string {
  const end = new URL(address).pathname.split('/').at(-1) || 'file';
  try {
    return decodeURIComponent(end).slice(-200);
  } catch {
    return end.slice(-200);
  }
}

async function fetched(address: string): Promise<Sent> {
  const { url, status, headers, bytes } = await fetching(() => reach(address, { most: LARGEST_FETCHED }));
  if (status !== 200) refuse(502, `Файл не скачался: сервер ответил ${status}`);
  return { name: nameIn(url), bytes, mime: headers['content-type'] };
}

/** What a bot sends along: bytes, an address in the web, or a file that lies here already. */
async function contentOf(value: unknown): Promise<Sent | string> {
  if (typeof value === 'string') return /^https?:/i.test(value) ? fetched(value) : value;
  const { name, bytes, mime } = check.fields(value, 'Файл');
  if (!(bytes instanceof Uint8Array)) refuse(400, 'Файл: нужны его байты, ссылка или file_id');
  if (bytes.length > LARGEST) refuse(413, 'Файл больше 50 МБ');
  return { name: check.text(name, 'Имя файла', 200) || 'file', bytes, mime: typeof mime === 'string' ? mime : undefined };
}

const written = new Map<number, { since: number; bytes: number }>();

function count(bot: UserRow, bytes: number): void {
  const now = Date.now();
  const before = written.get(bot.id);
  const one = before && before.since > now - HOUR ? before : { since: now, bytes: 0 };
  written.set(bot.id, one);
  one.bytes += bytes;
  if (one.bytes > MOST_AN_HOUR) refuse(429, 'Бот отправил слишком много новых файлов за час');
}

const coming = new Map<string, Promise<void>>();

/** Puts a file among the uploaded ones. A bot that sends the same one to everybody has it there once. */
async function keep(service: Service, bot: UserRow, { name, bytes, mime = '' }: Sent): Promise<string> {
  const { db } = service;
  const ending = /^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? '';
  const mark = createHash('sha256').update(`${service.folder} ${bot.id} ${name}\n`).update(bytes).digest('base64url');
  const id = mark.slice(0, 24) + ending;
  const write = async () => {
    count(bot, bytes.length);
    const { size, virus } = await receive(Readable.from([Buffer.from(bytes)]), join(uploadFolder(service), id));
    const told = /^[\w.+-]+\/[\w.+-]+/.exec(mime.toLowerCase())?.[0];
    db.put('uploads', { id, name, size, mime: mimeOf(name) ?? told ?? 'application/octet-stream', user_id: bot.id, virus });
  };
  if (!db.get('uploads', id)) {
    // Two answers at once bring the same picture.
    const comes = coming.get(id) ?? write().finally(() => coming.delete(id));
    coming.set(id, comes);
    await comes;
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
