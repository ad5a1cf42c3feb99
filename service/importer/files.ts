/*
 * Takes the files that the lines of a draft name out of an archive, stores them as uploads and
 * builds the media of the imported message from them. `takeFiles` unpacks what one line needs, and
 * `mediaOf` turns the result into a message type with its media. The caller passes the same
 * `known` map for all lines of one import, so that a path is unpacked once. `takeFiles` may return
 * an empty list, which `mediaOf` can't take.
 */
import { join } from 'node:path';
import type { MediaOf, MessageType } from '#common/types';
import { Refusal } from '../base/refusal';
import type { Service } from '../base/service';
import { kindOf } from '../messages/kinds';
import { mimeOf, type UploadRow, uploadFolder, uploadName } from '../uploads/files';
import { receive } from '../uploads/receiving';
import { described, plainName } from '../uploads/telling';
import type { Archive } from './archive';
import type { DraftLine } from './draft';
import type { ImportRow } from './tables';

type Item = NonNullable<DraftLine['items']>[number];

/** Files that were imported already, by path: several messages may use the same one. */
export type Known = Map<string, Taken>;

export interface Taken {
  type: MessageType;
  row: UploadRow;
  media: Record<string, unknown>;
}

/** Unpacks a file and stores it as an upload. */
async function takeFile(
  service: Service,
  archive: Archive,
  { root, user_id }: ImportRow,
  one: Item,
  known: Known,
): Promise<Taken | undefined> {
  const path = root + one.file;
  const before = known.get(path);
  if (before) return before;
  const entry = archive.entries.get(path);
  if (!entry) return undefined;
  const sent = (one.media ?? {}) as Record<string, unknown>;
  const name = plainName(String(sent.name || path.split('/').at(-1)));
  const id = uploadName(path);
  const { size, virus } = await receive(archive.read(entry), join(uploadFolder(service), id));
  const told = mimeOf(id) ?? (typeof sent.mime === 'string' ? sent.mime : undefined);
  const { mime, measured, pixels } = await described(join(uploadFolder(service), id), { mime: told, virus, name });
  // Without this, an empty value of the export would replace a measured one: `{ w: 800 }` spread
  // with `{ w: undefined }` loses the width.
  const given = Object.fromEntries(Object.entries(sent).filter(([, value]) => value !== undefined && value !== null));
  const taken: Taken = {
    type: one.type,
    row: { id, name, size, mime, user_id, virus, pixels },
    media: { ...measured, ...given, url: `/uploads/${id}` },
  };
  // Set only after everything has worked, so a file that failed is tried again for the next
  // message that names it.
  known.set(path, taken);
  return taken;
}

/** Imports the files of a message. A damaged one is skipped. */
export async function takeFiles(service: Service, archive: Archive, row: ImportRow, line: DraftLine, known: Known): Promise<Taken[]> {
  const taken: Taken[] = [];
  for (const item of line.items ?? [line]) {
    try {
      const one = await takeFile(service, archive, row, item, known);
      if (one) taken.push(one);
    } catch (error) {
      // Only a refusal skips the file. Any other error ends the import of the line.
      if (!(error instanceof Refusal)) throw error;
    }
  }
  return taken;
}

/** The media of an imported message, checked like those of a new one. Damaged pictures become ordinary files. */
export function mediaOf(service: Service, files: Taken[]): { type: MessageType; media?: MediaOf[MessageType] } {
  const keep = (type: MessageType, sent: Record<string, unknown>) => ({ type, media: kindOf(service, type)?.check?.(service, sent) });
  const [{ type, row, media }] = files;
  // `type` comes after the spread, so that the media can't replace it.
  if (files.length > 1) return keep('album', { items: files.map((one) => ({ ...one.media, type: one.type })) });
  if (row.virus) return keep('file', media);
  try {
    return keep(type, media);
  } catch (error) {
    if (error instanceof Refusal) return keep('file', media);
    throw error;
  }
}
