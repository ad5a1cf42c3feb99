/*
 * Clearing only moves marks in the caller's membership, and the messages stay for the others. A
 * chat's timer works through events: a countdown starts for each message when it is posted, or in
 * a secret chat when it is read, and the message is erased when its time comes. Countdowns are
 * rows of the `timers` table that refer to messages by id, so they have to follow when ids change.
 */
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { changePlace } from '../chatlist/places';
import { chatFor } from '../chatlist/records';
import { mayLose, mayMeet, ownChat, ownPlace } from '../chats/access';
import { lastMessage, tellChat } from '../chats/members';
import { need } from '../chats/rights';
import type { ChatRow } from '../chats/tables';
import { erase } from '../messages/deleting';
import { note, verb } from '../messages/posting';
import type { MessageRow } from '../messages/tables';

/** Clearing the history for oneself, and deleting messages for everybody after a time. */

declare module '../chats/tables' {
  interface ChatRow {
    /** After how many seconds new messages are deleted. */
    ttl?: number | null;
    /** The last message before the timer was set: it and older ones stay. */
    ttl_after?: number | null;
  }
}

declare module '../base/timers' {
  interface Due {
    'message vanishes': MessageRow['id'];
  }
}

/** The times to choose from, with their names for the service message. */
const TIMES: Record<number, string> = {
  5: '5 секунд',
  30: '30 секунд',
  60: '1 минута',
  300: '5 минут',
  3600: '1 час',
  86400: '1 день',
  604800: '1 неделя',
  2592000: '1 месяц',
};

function start(service: Service): void {
  const { db, events, realtime, routes, timers } = service;

  routes.async(
    'POST /api/chats/:id/clear',
    (call) => mayLose(service, call),
    ({ me, id }) => {
      const { member } = ownPlace(service, id, me);
      const cleared = lastMessage(service, id);
      db.run`DELETE FROM mentions WHERE user_id = ${me.id} AND chat_id = ${id}`;
      // `read` moves along with `cleared`, or hidden messages would still count as unread. If the
      // last message is 40, both become 40.
      changePlace(service, member, { cleared, read: cleared });
      realtime.send([me.id], 'chat_reload', { chat_id: id });
    },
  );

  routes.on('POST /api/chats/:id/ttl', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    need(service, chat, member, 'change_info', 'Автоудаление включают администраторы');
    mayMeet(service, chat, member);
    const ttl = check.id(body.ttl, 'Автоудаление');
    // 0 switches the timer off, so it skips the list of times.
    if (ttl && !Object.hasOwn(TIMES, ttl)) refuse(400, 'Автоудаление: такого срока нет');
    // The `read` handler takes `ttl_after` as a lower bound: with 120 stored here, countdowns
    // begin at message 121.
    const changed = db.change('chats', chat, { ttl: ttl || null, ttl_after: lastMessage(service, id) });
    tellChat(service, id, 'chat', { id, ttl, ttl_after: changed.ttl_after });
    const what = chat.type === 'secret' ? 'таймер самоуничтожения' : 'автоудаление сообщений';
    // Choosing the same time again posts no note. This needs the old `ttl` in `chat`, where null
    // counts as 0.
    if (!chat.saved && ttl !== (chat.ttl ?? 0))
      note(service, id, `${me.name} ${ttl ? `${verb(me, 'включил')} ${what}: ${TIMES[ttl]}` : `${verb(me, 'выключил')} ${what}`}`);
    return chatFor(service, changed, me.id);
  });

  events.on('chat record', ({ record, chat }) => {
    Object.assign(record, { ttl: chat.ttl ?? 0, ttl_after: chat.ttl_after });
  });

  // `ttl` is in seconds: 5 is due 5000 ms from now. The id is passed twice, as the key and as the
  // data.
  const vanishLater = ({ ttl }: ChatRow, id: number) => timers.set('message vanishes', Date.now() + (ttl as number) * 1000, id, id);

  events.on('posted', ({ chat, message }) => {
    if (chat.ttl && chat.type !== 'secret' && message.type !== 'system') vanishLater(chat, message.id);
  });
  // In a secret chat, the time begins when the other person has read the message.
  events.on('read', ({ chat, member, from }) => {
    if (!chat.ttl || chat.type !== 'secret') return;
    // Picks what this reader has just read from others. With `from` 10, `ttl_after` 12 and `read`
    // 15, these are the messages 13 to 15.
    const seen = db.values<number>`
      SELECT id FROM messages
      WHERE chat_id = ${chat.id} AND id > ${Math.max(from, chat.ttl_after ?? 0)} AND id <= ${member.read} AND sender_id <> ${member.user_id} AND type <> 'system'`;
    for (const id of seen) vanishLater(chat, id);
  });

  // Key and data both hold the message id, so both are replaced. Otherwise a countdown would look
  // for the old id.
  events.on('moved', () => {
    db.run`
      UPDATE timers SET (key, data) = (SELECT new, new FROM moved WHERE old = data)
      WHERE name = 'message vanishes' AND data IN (SELECT old FROM moved)`;
  });

  timers.on('message vanishes', (id) => {
    const message = db.get('messages', id);
    // The message may already have been deleted in another way; then there is nothing left to do.
    if (message) erase(service, db.get('chats', message.chat_id) as ChatRow, [message]);
  });
}

export default {
  needs: ['messages'],
  steps: ['ALTER TABLE chats ADD COLUMN ttl INTEGER', 'ALTER TABLE chats ADD COLUMN ttl_after INTEGER'],
  start,
} satisfies Area;
