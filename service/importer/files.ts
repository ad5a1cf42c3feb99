import { extname, join } from 'node:path';
import type { MediaOf, MessageType } from '../../www/app/core/types';
import { Refusal } from '../base/refusal';
import type { Service } from '../base/service';
import { kindOf } from '../messages/kinds';
import { type UploadRow, uploadFolder, uploadName } from '../uploads/files';
import { receive } from '../uploads/receiving';
import type { Archive } from './archive';
import type { Line } from './draft';
import { measure } from './measure';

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

export interface Taken {
  row: UploadRow;
  media: Record<string, unknown>;
}

/** Takes a message's file out of the archive, and puts it among the uploaded ones. */
export async function takeFile(service: Service, archive: Archive, path: string, line: Line, user_id: number): Promise<Taken | undefined> {
  const entry = archive.entries.get(path);
  if (!entry) return undefined;
  const sent = (line.media ?? {}) as Record<string, unknown>;
  const name = String(sent.name || path.split('/').at(-1)).slice(0, 200);
  const id = uploadName(path);
  const { size, virus } = await receive(archive.read(entry), join(uploadFolder(service), id));
  const known = Object.hasOwn(TYPES, extname(id)) ? TYPES[extname(id)] : undefined;
  const told = typeof sent.mime === 'string' && /^[\w.+-]+\/[\w.+-]+$/.test(sent.mime) ? sent.mime : undefined;
  const measured = virus ? {} : await measure(join(uploadFolder(service), id));
  const given = Object.fromEntries(Object.entries(sent).filter(([, value]) => value !== undefined && value !== null));
  return {
    row: { id, name, size, mime: known ?? told ?? 'application/octet-stream', user_id, virus },
    media: { ...measured, ...given, url: `/uploads/${id}` },
  };
}

/** What a message then carries, as if it had been sent here. What can't be what it was is a file. */
export function mediaOf(service: Service, type: MessageType, { row, media }: Taken): { type: MessageType; media?: MediaOf[MessageType] } {
  const keep = (as: MessageType) => ({ type: as, media: kindOf(service, as)?.check?.(service, media) });
  if (row.virus) return keep('file');
  try {
    return keep(type);
  } catch (error) {
    if (error instanceof Refusal) return keep('file');
    throw error;
  }
}
