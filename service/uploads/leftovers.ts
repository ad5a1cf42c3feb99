import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as pause, setTimeout as wait } from 'node:timers/promises';
import type { Database } from '../base/database';
import type { Service } from '../base/service';
import { type UploadRow, uploadFolder } from './files';

declare module '../base/timers' {
  interface Due {
    'files looked through': Record<string, never>;
  }
}

declare module '../base/service' {
  interface Happenings {
    /** No readable row names these files any more. Areas with encrypted messages remove those that may still be needed. */
    'files unnamed': { files: Set<UploadRow> };
  }
}

const DAY = 86_400_000;
/** A file can be used almost a day after it was uploaded. Then it counts as unused. */
const STAYS = DAY * 0.9;

/** Files that are searched for together. */
const PART = 20_000;

/** The random part of a file's name, by which any text that names it is found. */
const KEY = /(?<![\w-])[\w-]{24}/g;
const keyOf = ({ id }: UploadRow): string | undefined => /^[\w-]{24}(?=\.|$)/.exec(id)?.[0];

const ADDRESS = /\/uploads\/([\w-]{24}(?:\.\w+)?)/g;

/** Tables with avatars and covers. When one is replaced, the old file is deleted at once, too. */
const FACES = ['users', 'chats'];

/**
 * Adds triggers to all tables that note the content of deleted rows in the temporary table `lost`. What it has when the service
 * ends is found by the daily search.
 */
function noteLost(db: Database): void {
  const tables = db.all<{ place: string; names: string }>`
    SELECT tables.name AS place, json_group_array(columns.name) AS names
    FROM pragma_table_list AS tables, pragma_table_info(tables.name) AS columns
    WHERE tables.schema = 'main' AND tables.type = 'table' AND tables.name NOT LIKE 'sqlite_%' AND tables.name <> 'uploads'
      AND columns.type NOT IN ('INTEGER', 'REAL', 'BOOL')
    GROUP BY tables.name`;
  const notes = tables.map(({ place, names }) => {
    const words = (JSON.parse(names) as string[]).map((name) => `coalesce(OLD."${name}", '')`).join(" || ' ' || ");
    const gone = (JSON.parse(names) as string[]).map(
      (name) => `(instr(OLD."${name}", '/uploads/') AND OLD."${name}" IS NOT NEW."${name}")`,
    );
    return `
      CREATE TEMP TRIGGER "${place}_lost" AFTER DELETE ON main."${place}" WHEN instr(${words}, '/uploads/')
      BEGIN INSERT INTO lost VALUES (${words}); END;
      ${
        FACES.includes(place)
          ? `CREATE TEMP TRIGGER "${place}_changed" AFTER UPDATE ON main."${place}" WHEN ${gone.join(' OR ')}
      BEGIN INSERT INTO lost VALUES (${words}); END;`
          : ''
      }`;
  });
  db.define(`CREATE TEMP TABLE lost (words TEXT); ${notes.join('')}`);
}

/** Searches all tables for these files. Removes those that are named from `files`, and returns them. */
async function namedAmong(db: Database, files: Map<string | undefined, UploadRow>): Promise<UploadRow[]> {
  const named: UploadRow[] = [];
  for await (const text of db.texts('uploads', 'upload', 40)) {
    for (const [key] of text.matchAll(KEY)) {
      const file = files.get(key);
      if (file && files.delete(key)) named.push(file);
    }
  }
  return named;
}

/** Deletes a file, unless somebody has used it again meanwhile: `uploaded` sets `left_at` to 0. */
function remove(service: Service, { id }: UploadRow, left_at: number): void {
  if (service.db.get('uploads', id)?.left_at !== left_at) return;
  rmSync(join(uploadFolder(service), id), { force: true });
  service.db.delete('uploads', id);
}

/** Deletes files that were named in deleted rows and nowhere else. The same file may be in other messages, posts or packs. */
export async function clearLost(service: Service): Promise<void> {
  const { db, events } = service;
  const words = db.values<string>`SELECT words FROM lost`;
  if (!words.length) return;
  db.run`DELETE FROM lost`;
  const ids = new Set(words.flatMap((text) => [...text.matchAll(ADDRESS)].map(([, id]) => id)));
  const now = Date.now();
  const files = new Map<string | undefined, UploadRow>();
  for (const id of ids) {
    const file = db.get('uploads', id);
    if (file) files.set(keyOf(file), db.change('uploads', file, { left_at: now }));
  }
  if (!files.size) return;
  for (const file of await namedAmong(db, files)) db.change('uploads', file, { left_at: 0 });
  const unnamed = new Set(files.values());
  events.tell('files unnamed', { files: unnamed });
  for (const file of unnamed) remove(service, file, now);
}

/** Searches for files that no row names, and deletes those that already weren't named a day ago. */
export async function clearLeftovers(service: Service, now = Date.now()): Promise<void> {
  const { db, events } = service;
  for (let last = ''; ; ) {
    const some = db.all<UploadRow>`SELECT * FROM uploads WHERE id > ${last} ORDER BY id LIMIT ${PART}`;
    if (!some.length) return;
    last = some[some.length - 1].id;
    const left = new Map(some.map((file) => [keyOf(file), file]));
    left.delete(undefined);
    for (const file of await namedAmong(db, left)) {
      if (file.left_at === 0) continue;
      db.change('uploads', file, { left_at: 0 });
      await pause();
    }
    const unnamed = new Set([...left.values()].filter(({ user_id }) => user_id));
    events.tell('files unnamed', { files: unnamed });
    for (const file of unnamed) {
      if (!file.left_at) db.change('uploads', file, { left_at: now });
      else if (now - file.left_at > STAYS) remove(service, file, file.left_at);
      await pause();
    }
  }
}

/** Checks `lost` again and again, with pauses ten times as long as the work. */
async function watch(service: Service, failed: (error: Error) => void): Promise<void> {
  const { signal } = service;
  while (!signal.aborted) {
    const began = Date.now();
    await clearLost(service).catch(failed);
    await wait(Math.max(500, (Date.now() - began) * 10), undefined, { signal, ref: false }).catch(() => {});
  }
}

/** Deletes unused files: soon after their row is deleted, and by a full search once a day. */
export function leftovers(service: Service): void {
  const { db, events, signal, timers, print } = service;
  const failed = (error: Error) => {
    if (!db.closed && !signal.aborted) print(`Leftover files: ${error.stack}`);
  };
  noteLost(db);
  db.afterwards(() => void watch(service, failed));
  // Includes uploads that were never used.
  events.on('leaving', ({ id }) => void db.run`INSERT INTO lost SELECT '/uploads/' || id FROM uploads WHERE user_id = ${id}`);

  timers.every('files looked through', DAY, () => db.afterwards(() => void clearLeftovers(service).catch(failed)));
}
