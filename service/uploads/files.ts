import { copyFileSync, linkSync, writeFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { quoted } from '#common/format';
import { LARGEST_FILE } from '#common/limits';
import { MOST_FACE_PIXELS } from '#common/pictures';
import { asWork } from '../base/context';
import { refuse } from '../base/refusal';
import { secret } from '../base/secret';
import type { Service } from '../base/service';

export interface UploadRow {
  /** The random name under which the file lies. */
  id: string;
  name: string;
  size: number;
  mime: string;
  user_id: number;
  virus?: string;
  /** Since when no row is known to name it; 0 while there is one. Absent for what was never looked for. */
  left_at?: number;
  /** Secret messages may name it, which nobody here can read: it stays as long as there are any that might. */
  kept?: boolean;
  /** Its address opens nothing: some area gives it to those who may have it. */
  hidden?: boolean;
  /** How many a picture or film has, of what came since they are counted. */
  pixels?: number;
  /** Whoever has uploaded it sells it: those who have bought it don't pass it on. */
  sold?: boolean;
}

declare module '../base/database' {
  interface Tables {
    uploads: UploadRow;
  }
}

const TYPES: Record<string, string> = {
  '.3gp': 'video/3gpp',
  '.aac': 'audio/aac',
  '.gif': 'image/gif',
  '.jpeg': 'image/jpeg',
  '.jpg': 'image/jpeg',
  '.m4a': 'audio/mp4',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.oga': 'audio/ogg',
  '.ogg': 'audio/ogg',
  '.opus': 'audio/ogg',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.txt': 'text/plain',
  '.webm': 'video/webm',
  '.webp': 'image/webp',
};

/** What a file is by its name, as far as conversations show it in a way of its own. */
export function mimeOf(name: string): string | undefined {
  const ending = extname(name).toLowerCase();
  return Object.hasOwn(TYPES, ending) ? TYPES[ending] : undefined;
}

export const uploadFolder = ({ folder }: Pick<Service, 'folder'>): string => join(folder, 'uploads');

/** A name that nobody can guess, with an ending that tools understand. */
export const uploadName = (name: string): string => secret(18) + (/^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? '');

/** Puts something made here among the uploaded files, at once, and gives its address. */
export function storeUpload(service: Service, content: string | Buffer, mime: string, name: string): string {
  const id = uploadName(name);
  writeFileSync(join(uploadFolder(service), id), content);
  service.db.add('uploads', { id, name, size: Buffer.byteLength(content), mime, user_id: 0 });
  return `/uploads/${id}`;
}

/**
 * A file that was uploaded here. Addresses elsewhere would tell a stranger who opened the message, and when. What is for sale
 * reaches others only through its seller: `by` is whoever is about to show them the file.
 */
export function uploaded({ db }: Service, url: unknown, by?: number | null): { url: string; file: UploadRow } {
  const file = typeof url === 'string' && url.startsWith('/uploads/') ? db.get('uploads', url.slice(9)) : undefined;
  if (!file || file.hidden) refuse(400, 'Файл не найден. Загрузите его ещё раз');
  if (file.sold && by && file.user_id !== by) refuse(403, `Файл ${quoted(file.name)} продаёт его автор. Передать его другим нельзя`);
  // The caller is about to keep its address, perhaps after a while, so the file is no leftover to delete.
  if (file.left_at !== 0) asWork(() => db.change('uploads', file, { left_at: 0 }));
  return { url: url as string, file };
}

/** Whoever has named a file does without it: it leaves the disk, unless something else names it. Nothing else takes files away. */
export const letGo = ({ db }: Service, url: string): void => void db.run`INSERT INTO lost VALUES (${url})`;

/**
 * Takes a file out of everybody's reach, for an area that gives it to a few. It gets an address that opens nothing. The one that
 * people know leads on only for what else names it: a post that was sold, a sticker, a copy.
 */
export function takeOut(service: Service, known: unknown): { url: string; file: UploadRow } {
  const { url, file } = uploaded(service, known);
  const id = uploadName(file.id);
  const [from, to] = [file.id, id].map((name) => join(uploadFolder(service), name));
  try {
    linkSync(from, to);
  } catch {
    // Some disks have one name for each file.
    copyFileSync(from, to);
  }
  letGo(service, url);
  return { url: `/uploads/${id}`, file: service.db.add('uploads', { ...file, id, hidden: true, kept: undefined, left_at: 0 }) };
}

/** Files that rows of a table name outlast them: secret chats send them by their address, and nobody here can read that. */
export const keepsFiles = (table: string): string => `
  CREATE TRIGGER ${table}_keep_files AFTER INSERT ON ${table} BEGIN
    UPDATE uploads SET kept = 1 WHERE id = substr(NEW.url, 10);
  END;
  UPDATE uploads SET kept = 1 WHERE id IN (SELECT substr(url, 10) FROM ${table});`;

/** An uploaded file that becomes an avatar or a cover; null takes the old one away. */
export function uploadedFace(service: Service, url: unknown, kinds: RegExp, what: string): string | null {
  if (!url) return null;
  const { file } = uploaded(service, url);
  if (!kinds.test(file.mime)) refuse(400, `${what}: такой файл не подходит`);
  if (file.size > LARGEST_FILE.face) refuse(413, `${what}: файл больше 15 МБ`);
  if ((file.pixels ?? 0) > MOST_FACE_PIXELS) refuse(413, `${what}: картинка больше 2048 × 2048`);
  return url as string;
}
