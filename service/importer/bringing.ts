/*
 * Copies an imported history from its draft file into the messages of a chat. `bring` reads the
 * draft twice: first for the times, to count lines and make room, then to build messages and write
 * them in parts. A line's position, less the skipped ones, is also its index in `ids` and `names`;
 * replies and restarts both depend on this.
 */
import { createReadStream } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as pause } from 'node:timers/promises';
import type { MediaOf, MessageType } from '#common/types';
import type { Service } from '../base/service';
import type { MessageRow } from '../messages/tables';
import { uploadFolder } from '../uploads/files';
import { Archive } from './archive';
import { type DraftLine, leaveOut } from './draft';
import { type Known, mediaOf, type Taken, takeFiles } from './files';
import { linesOf } from './lines';
import { draftPath } from './reading';
import { makeRoom, tellReload } from './room';
import type { AuthorRow, ImportRow } from './tables';

/** Of a longer history, only the last ones are imported. */
export const MOST = 200_000;
const AT_ONCE = 50;

export async function* linesIn(path: string): AsyncGenerator<DraftLine> {
  for await (const lines of linesOf(createReadStream(path))) for (const line of lines) if (line) yield JSON.parse(line) as DraftLine;
}

/** The authors of a history, and which of them are users here. */
export function people({ db }: Service, { id, own, user_id, peer_id, peer_key }: ImportRow) {
  const authors = new Map(db.all<AuthorRow>`SELECT * FROM import_authors WHERE import_id = ${id}`.map((author) => [author.key, author]));
  const mine = new Set(own);
  // The check for an empty key keeps a line without an author from matching an empty `peer_key`.
  const userOf = (key = ''): number | undefined => (mine.has(key) ? user_id : key && key === peer_key ? peer_id : undefined);
  return { authors, userOf };
}

/**
 * Adds the messages of a history to its chat, in small parts so that other requests go on. After a restart it continues: each line
 * becomes one message, in order.
 */
export async function bring(service: Service, row: ImportRow): Promise<void> {
  const { db, events } = service;
  const chat_id = row.chat_id as number;
  const path = draftPath(service, row.token);
  const archive = row.found.media ? await Archive.open(join(uploadFolder(service), row.upload)) : undefined;
  // Their count tells how many lines are already done, so every line must give exactly one
  // message.
  const ids = db.values<number>`SELECT id FROM messages WHERE import_id = ${row.id} ORDER BY id`;
  const came = ids.length;
  const times: number[] = [];
  for await (const { at } of linesIn(path)) times.push(at);
  // With 200,500 lines, the first 500 are skipped.
  const skipped = Math.max(0, times.length - MOST);

  let { base = 0 } = row;
  if (!came) {
    base = await makeRoom(service, chat_id, times.slice(skipped));
    db.change('imports', row, { base });
    // The import may take minutes, in which people go on chatting, so the clients load the chat again now.
    tellReload(service, chat_id);
  }
  // Ids from `base` on may be in use already, and `nextId` steps over them: with base 100 and 101
  // taken, it gives 100, then 102.
  const taken = new Set(db.values<number>`SELECT id FROM messages WHERE chat_id = ${chat_id} AND id >= ${base}`);
  let next = (ids.at(-1) ?? base - 1) + 1;
  const nextId = () => {
    while (taken.has(next)) next++;
    return next++;
  };

  const { authors, userOf } = people(service, row);
  /** The author's name of each line, for replies. */
  const names: string[] = [];
  const add = (line: DraftLine, files: Taken[]): void => {
    const { by = '', reply = -1, reactions = [] } = line;
    const sender_id = userOf(by);
    for (const file of files) if (!db.get('uploads', file.row.id)) db.add('uploads', file.row);
    const { type, media } = files.length ? mediaOf(service, files) : { type: line.type, media: line.media as MediaOf[MessageType] };
    const given = reactions.map(({ emoji, by }) => ({ emoji, users: by.map(userOf).filter((id) => id !== undefined) }));
    // A reply can only find a line added earlier. With 500 skipped, reply 510 is `ids[10]`; reply
    // 498 or the default -1 gives a negative index, so the message has no reply.
    const answered = ids[reply - skipped];
    const message = db.add('messages', {
      id: nextId(),
      chat_id,
      type,
      media,
      text: line.text,
      created_at: line.at,
      import_id: row.id,
      sender_id,
      author_id: sender_id ? undefined : authors.get(by)?.id,
      edited_at: line.edited ? line.at : undefined,
      forward_from: line.forward ? { name: line.forward } : undefined,
      reactions: given.filter(({ users }) => users.length),
      reply: answered ? { id: answered, sender_name: names[reply - skipped] } : undefined,
    } satisfies MessageRow);
    // Pushed at once, so that later lines of the same part can reply to this message.
    ids.push(message.id);
    events.tell('worded', message);
  };

  const known: Known = new Map();
  let waiting: [DraftLine, Taken[]][] = [];
  const flush = async () => {
    const some = waiting;
    waiting = [];
    // One transaction for the whole part, so messages and their upload rows are stored together.
    db.transaction(() => {
      for (const [line, files] of some) add(line, files);
    });
    await pause();
  };
  // Negative while lines are skipped; after the increment below, it is the line's number among the
  // imported ones, from 1.
  let at = -skipped;
  for await (const line of linesIn(path)) {
    if (at++ < 0) continue;
    // Names are collected for finished lines too, or after a restart they would no longer match
    // `ids`.
    names.push(authors.get(line.by ?? '')?.name ?? '');
    if (at <= came) continue;
    const files = archive && (line.file || line.items) ? await takeFiles(service, archive, row, line, known) : [];
    // A line whose files can't be had still becomes a message, which keeps the count right.
    if ((line.file || line.items) && !files.length) leaveOut(line);
    waiting.push([line, files]);
    if (waiting.length === AT_ONCE) await flush();
  }
  // Writes the last, shorter part: 120 lines go in as 50, 50 and 20.
  await flush();
}
