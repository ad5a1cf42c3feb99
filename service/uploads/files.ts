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
  /** The random name of the file on the disk. */
  id: string;
  name: string;
  size: number;
  mime: string;
  user_id: number;
  virus?: string;
  /** Since when no row names the file; 0 while one does. Undefined until the first check. */
  left_at?: number;
  /** Encrypted messages may name it, which can't be searched. It stays as long as there are any that might. */
  kept?: boolean;
  /** It can't be fetched by its address: an area gives it to those who may have it. */
  hidden?: boolean;
  /** The pixels of a picture or video. Missing for old uploads. */
  pixels?: number;
  /** The uploader sells it: buyers can't use it in messages of their own. */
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

/** The MIME type of a file name, for types that conversations show in a special way. */
export function mimeOf(name: string): string | undefined {
  const ending = extname(name).toLowerCase();
  return Object.hasOwn(TYPES, ending) ? TYPES[ending] : undefined;
}

export const uploadFolder = ({ folder }: Pick<Service, 'folder'>): string => join(folder, 'uploads');

/** An unguessable file name that keeps the extension. */
export const uploadName = (name: string): string => secret(18) + (/^\.[a-z0-9]{1,8}$/.exec(extname(name).toLowerCase())?.[0] ?? '');

/** Stores content that the service has made as an upload, and returns its address. */
export function storeUpload(service: Service, content: string | Buffer, mime: string, name: string): string {
  const id = uploadName(name);
  writeFileSync(join(uploadFolder(service), id), content);
  service.db.add('uploads', { id, name, size: Buffer.byteLength(content), mime, user_id: 0 });
  return `/uploads/${id}`;
}

/**
 * The uploaded file with this address. Other addresses are refused: a picture on another server would tell its owner who opens the
 * message. Files for sale can only be used by their seller: `by` is the person who is about to show the file to others.
 */
export function uploaded({ db }: Service, url: unknown, by?: number | null): { url: string; file: UploadRow } {
  const file = typeof url === 'string' && url.startsWith('/uploads/') ? db.get('uploads', url.slice(9)) : undefined;
  if (!file || file.hidden) refuse(400, 'Файл не найден. Загрузите его ещё раз');
  if (file.sold && by && file.user_id !== by) refuse(403, `Файл ${quoted(file.name)} продаёт его автор. Передать его другим нельзя`);
  // The caller will store the address, so the file must not be deleted as unused.
  if (file.left_at !== 0) asWork(() => db.change('uploads', file, { left_at: 0 }));
  return { url: url as string, file };
}

/** Call this when a row stops naming a file: it is deleted unless something else names it. Nothing else deletes uploads. */
export const letGo = ({ db }: Service, url: string): void => void db.run`INSERT INTO lost VALUES (${url})`;

/**
 * Hides a file for an area that gives it to certain people only. It gets a new address, which can't be fetched. The old one works
 * only as long as something else names it, as a post, a sticker or a copy.
 */
export function takeOut(service: Service, known: unknown): { url: string; file: UploadRow } {
  const { url, file } = uploaded(service, known);
  const id = uploadName(file.id);
  const [from, to] = [file.id, id].map((name) => join(uploadFolder(service), name));
  try {
    linkSync(from, to);
  } catch {
    // Some file systems have no hard links.
    copyFileSync(from, to);
  }
  letGo(service, url);
  return { url: `/uploads/${id}`, file: service.db.add('uploads', { ...file, id, hidden: true, kept: undefined, left_at: 0 }) };
}

/** A trigger that keeps all files named in a table: encrypted messages may use them as well, which nobody can check. */
export const keepsFiles = (table: string): string => `
  CREATE TRIGGER ${table}_keep_files AFTER INSERT ON ${table} BEGIN
    UPDATE uploads SET kept = 1 WHERE id = substr(NEW.url, 10);
  END;
  UPDATE uploads SET kept = 1 WHERE id IN (SELECT substr(url, 10) FROM ${table});`;

/** Checks an uploaded file for an avatar or cover. An empty value removes it. */
export function uploadedFace(service: Service, url: unknown, kinds: RegExp, what: string): string | null {
  if (!url) return null;
  const { file } = uploaded(service, url);
  if (!kinds.test(file.mime)) refuse(400, `${what}: такой файл не подходит`);
  if (file.size > LARGEST_FILE.face) refuse(413, `${what}: файл больше 15 МБ`);
  if ((file.pixels ?? 0) > MOST_FACE_PIXELS) refuse(413, `${what}: картинка больше 2048 × 2048`);
  return url as string;
}
