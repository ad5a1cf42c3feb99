/*
 * Keeps one draft per person and chat in the database and tells the writer's devices of changes. A
 * write is first checked against the stored row, and a conflicting one gets that row back instead
 * of being saved. Events about messages and members then keep the replies valid and remove drafts
 * of those who left.
 */
import { LENGTHS } from '#common/limits';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { ownChat } from '../chats/access';
import { numberNow } from '../messages/moving';

/** Unsent texts, shared between the devices of a user. */

interface DraftRow {
  chat_id: number;
  user_id: number;
  text: string;
  reply_to?: number | null;
  /** The quoted part of that message. */
  quote?: string | null;
}

declare module '../base/database' {
  interface Tables {
    drafts: DraftRow;
  }
}

const steps: Step[] = [
  `CREATE TABLE drafts (
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     chat_id INTEGER NOT NULL REFERENCES chats ON DELETE CASCADE,
     text TEXT NOT NULL,
     reply_to INTEGER,
     PRIMARY KEY (user_id, chat_id)
   ) WITHOUT ROWID;
   CREATE INDEX drafts_by_chat ON drafts (chat_id);`,
  (db, journal) => {
    // The column `quote` doesn't exist until the next step, so it can't be filled here. Without a
    // journal nothing is copied.
    for (const { chat_id, user_id, text, reply_to } of journal?.rows<DraftRow>('drafts') ?? [])
      db.add('drafts', { chat_id, user_id, text, reply_to });
  },
  'ALTER TABLE drafts ADD COLUMN quote TEXT',
];

function start(service: Service): void {
  const { db, events, realtime, routes } = service;

  routes.on('GET /api/drafts', ({ me }) => db.all<DraftRow>`SELECT chat_id, text, reply_to, quote FROM drafts WHERE user_id = ${me.id}`);

  routes.on('PUT /api/drafts/:id', ({ me, id, body, session }) => {
    if (ownChat(service, id, me).chat.type === 'secret') refuse(400, 'Черновики секретных чатов остаются на устройстве');
    const text = check.text(body.text, 'Черновик', LENGTHS.message);
    const answered = body.reply_to ? db.get('messages', numberNow(service, check.id(body.reply_to, 'Сообщение'))) : undefined;
    // A reply to a missing message or one of another chat becomes null, and the quote goes with
    // it.
    const reply_to = answered?.chat_id === id ? answered.id : null;
    const quote = (reply_to && check.text(body.quote, 'Цитата', LENGTHS.quote)) || null;
    const before = db.get('drafts', me.id, id);
    // `seen` is the draft that the client knows. A newer one from another device isn't overwritten.
    const seen = 'seen' in body ? check.text(body.seen, 'Черновик', LENGTHS.message) : before?.text;
    // With `long` stored, a write of `Да` that has seen an empty text gets `long` back. Without
    // `seen` in the body, the stored text counts as seen and nothing conflicts.
    if (before?.text && before.text !== seen && before.text !== text)
      return { chat_id: id, text: before.text, reply_to: before.reply_to, quote: before.quote };
    if ((before?.text ?? '') === text && (before?.reply_to ?? null) === reply_to && (before?.quote ?? null) === quote) return undefined;
    if (text || reply_to) db.put('drafts', { chat_id: id, user_id: me.id, text, reply_to, quote });
    else db.delete('drafts', me.id, id);
    realtime.send([me.id], 'draft', { chat_id: id, text, reply_to, quote }, session);
    return undefined;
  });

  // When the message that a draft replies to is deleted, the text stays.
  events.on('deleted', ({ message: { id, chat_id }, reader }) => {
    // A NULL `reader` makes `coalesce` compare `user_id` with itself, which matches everybody's
    // drafts. Otherwise only that reader's draft loses its reply.
    db.run`
      UPDATE drafts SET reply_to = NULL, quote = NULL
      WHERE chat_id = ${chat_id} AND reply_to = ${id} AND user_id = coalesce(${reader}, user_id)`;
  });
  events.on('moved', ({ chat_id }) => {
    // The table `moved` must still hold the pairs of old and new ids when this event is emitted.
    // Replies to other messages stay as they are.
    db.run`UPDATE drafts SET reply_to = (SELECT new FROM moved WHERE old = reply_to) WHERE chat_id = ${chat_id} AND reply_to IN (SELECT old FROM moved)`;
  });
  // The foreign keys clear drafts only when a user or chat is deleted, and leaving deletes
  // neither.
  events.on('left', ({ member }) => void db.delete('drafts', member.user_id, member.chat_id));
}

export default { needs: ['messages'], steps, start } satisfies Area;
