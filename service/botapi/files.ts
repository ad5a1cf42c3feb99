import { createHash, type Hash } from 'node:crypto';
import { createReadStream, statSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { Allowance } from '../base/allowance';
import { asWork } from '../base/context';
import { stream } from '../base/outside';
import { ownOf } from '../base/own';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { Turns } from '../base/turns';
import type { UserRow } from '../people/tables';
import { mimeOf, uploadFolder } from '../uploads/files';
import { measure } from '../uploads/measure';
import { receive } from '../uploads/receiving';
import { described, plainName } from '../uploads/telling';
import type { SentFile } from './forms';

export const LARGEST = 50 << 20;
/** The largest file that is downloaded from another server. */
const LARGEST_FETCHED = 20 << 20;

/** Bytes that each bot can upload: 500 MB at once, then as much again in an hour. */
const writtenOf = ownOf(() => new Allowance<number>(500 << 20, (500 << 20) / 3600));
/** Files of each bot that are received at the same time. */
const coming = new Turns(4, 300);

/** Methods that take a file, with its parameter. */
const CARRIED: Record<string, string> = {
  sendPhoto: 'photo',
  sendAnimation: 'animation',
  sendVideo: 'video',
  sendAudio: 'audio',
  sendVoice: 'voice',
  sendDocument: 'document',
  sendInvoice: 'photo',
  setChatPhoto: 'photo',
};

/** Turns a path in the bot's project into one on the disk. */
export type FindFile = (path: string) => string;

/** A file that is being received. */
interface Sent {
  name: string;
  mime?: string;
  parts: AsyncIterable<Uint8Array>;
  /** Identifies the file before it is read, so that it isn't uploaded twice. */
  mark?: string;
}

/** The file name at the end of an address. */
function nameIn(address: string): string {
  const end = new URL(address).pathname.split('/').at(-1) || 'file';
  try {
    return decodeURIComponent(end).slice(-200);
  } catch {
    return end.slice(-200);
  }
}

/** Files that each bot can download: 30 at once, then one every two seconds. */
const fetchesOf = ownOf(() => new Allowance<number>(30, 0.5));

async function fetched(service: Service, bot: UserRow, address: string): Promise<Sent> {
  const fetches = fetchesOf(service);
  const wait = fetches.wait(bot.id);
  if (wait) refuse(429, 'Бот скачивает слишком много файлов', { retry_at: Date.now() + Math.ceil(wait * 1000) });
  fetches.take(bot.id);
  const { url, status, headers, parts } = await stream(address, { most: LARGEST_FETCHED, site: service.url });
  if (status !== 200) refuse(502, `Файл не скачался: сервер ответил ${status}`);
  return { name: nameIn(url), parts, mime: headers['content-type'] };
}

/** The content of a file. It is opened only when the first part is needed: if the file is known already, none is. */
async function* partsOf(path: string): AsyncGenerator<Uint8Array> {
  yield* createReadStream(path);
}

function fromDisk(path: string): Sent {
  const { size, mtimeMs, ino } = statSync(path);
  if (size > LARGEST) refuse(413, 'Файл больше 50 МБ');
  return { name: basename(path), parts: partsOf(path), mark: `${path} ${size} ${mtimeMs} ${ino}` };
}

/** Whether a parameter is an uploaded file. JSON can't imitate one, as it has no functions. */
const isSent = (value: unknown): value is SentFile => typeof (value as Partial<SentFile> | null)?.stream === 'function';

/** The file that a parameter means: one from a form, a web address, a path in the project, or the id of an earlier upload. */
async function contentOf(service: Service, bot: UserRow, value: unknown, find?: FindFile): Promise<Sent | string> {
  if (isSent(value)) {
    if (value.size > LARGEST) refuse(413, 'Файл больше 50 МБ');
    return { name: value.name.slice(0, 200) || 'file', mime: value.type, parts: value.stream() };
  }
  if (typeof value !== 'string') refuse(400, 'Файл: нужны его байты, ссылка или file_id');
  if (/^https?:/i.test(value)) return fetched(service, bot, value);
  return find && !value.startsWith('/uploads/') ? fromDisk(find(value.replace(/^asset:/, ''))) : value;
}

/** Passes the parts on, while counting their bytes and adding them to the hash. */
async function* passing(service: Service, bot: UserRow, parts: Sent['parts'], hash?: Hash): AsyncGenerator<Uint8Array> {
  const written = writtenOf(service);
  for await (const part of parts) {
    hash?.update(part);
    written.take(bot.id, part.length);
    if (written.wait(bot.id, 0)) refuse(429, 'Бот отправил слишком много новых файлов за час');
    yield part;
  }
}

const storing = new Map<string, Promise<string>>();

/** Stores a file as an upload and returns its id. The same file of a bot is stored once. */
async function keep(service: Service, bot: UserRow, { name, parts, mime = '', mark }: Sent): Promise<string> {
  const { db } = service;
  const folder = uploadFolder(service);
  const ending = /^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? '';
  const hash = createHash('sha256').update(`${service.folder} ${bot.id} ${name}\n${mark ?? ''}`);
  const idOf = () => hash.copy().digest('base64url').slice(0, 24) + ending;
  const store = async () => {
    const path = join(folder, `${secret(18)}.part`);
    try {
      const { size, virus } = await receive(passing(service, bot, parts, mark ? undefined : hash), path);
      const id = idOf();
      if (!db.get('uploads', id)) {
        const { mime: told, pixels } = await described(path, { mime: mimeOf(name) ?? mime, virus, name });
        if (!virus) await rename(path, join(folder, id));
        asWork(() => db.put('uploads', { id, name: plainName(name), size, mime: told, user_id: bot.id, virus, pixels }));
      }
      return id;
    } finally {
      await rm(path, { force: true });
    }
  };
  if (!mark) return store();
  const id = idOf();
  if (db.get('uploads', id)) return id;
  const comes = storing.get(id) ?? store().finally(() => storing.delete(id));
  storing.set(id, comes);
  return comes;
}

/** The parameters with the method's file uploaded, in the form that messages need. */
export async function withFile(service: Service, bot: UserRow, method: string, params: Body, find?: FindFile): Promise<Body> {
  const field = Object.hasOwn(CARRIED, method) ? CARRIED[method] : '';
  if (!params[field]) return params;
  return coming.run(bot.id, async () => {
    const content = await contentOf(service, bot, params[field], find);
    const id = typeof content === 'string' ? content.replace('/uploads/', '') : await keep(service, bot, content);
    const known = service.db.get('uploads', id) ?? refuse(400, 'Файл не найден');
    return {
      ...params,
      [field]: {
        url: `/uploads/${id}`,
        mime: known.mime,
        ...(!known.virus && (await measure(join(uploadFolder(service), known.id), known.mime))),
      },
    };
  });
}
