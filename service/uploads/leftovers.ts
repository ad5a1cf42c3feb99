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
    /** Nothing that can be read names these files any more. Whoever can't read all takes out what may still be needed. */
    'files unnamed': { files: Set<UploadRow> };
  }
}

const DAY = 86_400_000;
/** Files that are sent a little after they were uploaded are there until then. */
const STAYS = DAY * 0.9;

/** So many files are looked for at once. */
const PART = 20_000;

/** What files are known by in any text, whether it holds their address or their name alone. Others aren't looked for. */
const KEY = /(?<![\w-])[\w-]{24}/g;
const keyOf = ({ id }: UploadRow): string | undefined => /^[\w-]{24}(?=\.|$)/.exec(id)?.[0];

const ADDRESS = /\/uploads\/([\w-]{24}(?:\.\w+)?)/g;

/** Whoever takes a picture of themselves or of a chat away, or puts another there, doesn't want it seen any more. */
const FACES = ['users', 'chats'];

/**
 * Notes what every row has named when it is deleted, whichever table it was in. The notes are part of the transaction, and gone
 * with the service: what it didn't come to is found by the daily search.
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

/** Takes those out of the files that some row names, and gives them. All tables are read, as they are at one moment. */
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

/** Takes a file away, unless somebody has sent it again since it was looked at: `uploaded` has noted that. */
function remove(service: Service, { id }: UploadRow, left_at: number): void {
  if (service.db.get('uploads', id)?.left_at !== left_at) return;
  rmSync(join(uploadFolder(service), id), { force: true });
  service.db.delete('uploads', id);
}

/** Takes away at once what was named by something that is gone, and by nothing else: copies, posts, stickers and covers share files. */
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

/** Finds every file that no row names, and takes it away when that was so a day ago, too. */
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

/** Looks for what is lost, and rests ten times as long as that took. */
async function watch(service: Service, failed: (error: Error) => void): Promise<void> {
  const { signal } = service;
  while (!signal.aborted) {
    const began = Date.now();
    await clearLost(service).catch(failed);
    await wait(Math.max(500, (Date.now() - began) * 10), undefined, { signal, ref: false }).catch(() => {});
  }
}

/** Looks for lost files all the time, and through everything once a day. */
export function leftovers(service: Service): void {
  const { db, events, signal, timers, print } = service;
  const failed = (error: Error) => {
    if (!db.closed && !signal.aborted) print(`Leftover files: ${error.stack}`);
  };
  noteLost(db);
  db.afterwards(() => void watch(service, failed));
  // Also what they have uploaded and never sent.
  events.on('leaving', ({ id }) => void db.run`INSERT INTO lost SELECT '/uploads/' || id FROM uploads WHERE user_id = ${id}`);

  timers.every('files looked through', DAY, () => db.afterwards(() => void clearLeftovers(service).catch(failed)));
}
