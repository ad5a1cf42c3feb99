import { quoted } from '#common/format';
import { Refusal, refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { chatFor } from '../chatlist/records';
import { mayWrite, ownChat } from '../chats/access';
import { privateChat } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { say } from '../messages/saying';
import { recordOf, type ScheduledRow, schedule, waiting } from '../messages/scheduled';
import type { UserRow } from '../people/tables';
import { tellInTime } from '../reminders';
import { steps } from './tables';

const DAY = 86_400_000;

function start(service: Service): void {
  const { db, events, routes, timers } = service;

  /** Sends a scheduled text. If that is refused, the text is kept, and its writer decides. */
  const send = (row: ScheduledRow) => {
    const { id, chat_id, text, topic_id, saved_folder, user_id } = row;
    db.delete('scheduled', id);
    const { chat, member } = ownChat(service, chat_id, db.get('users', user_id) as UserRow);
    mayWrite(service, chat, member, topic_id);
    say(service, { chat, member }, { chat_id, sender_id: user_id, type: 'text', text, topic_id, saved_folder });
  };
  /** The name of the chat in a notice. The notice appears in a chat without a code, so it must not name a protected one. */
  const placeOf = (chatId: number, reader: number): string => {
    const { title, locked, hidden } = chatFor(service, db.get('chats', chatId) as ChatRow, reader);
    return locked || hidden ? 'защищённый чат' : quoted(title);
  };
  timers.on('scheduled message', (id) => {
    const row = db.get('scheduled', id);
    if (!row) return;
    try {
      // The text isn't sent after a ban either: its time is over by then.
      if (db.get('account_bans', row.user_id)) refuse(403, 'ваш аккаунт был заблокирован');
      db.transaction(() => send(row));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      // Slow mode delays the text.
      const { retry_at } = error.more as { retry_at?: number };
      if (retry_at) return timers.set('scheduled message', retry_at, id, id);
      const { chat_id, user_id } = db.change('scheduled', row, { refused: error.message });
      const button = { text: 'Открыть чат', url: `vantiro://chat/${chat_id}` };
      const text = `Не отправлено в ${placeOf(chat_id, user_id)}: ${error.message}`;
      tellInTime(service, user_id, { text, reply_markup: { inline_keyboard: [[button]] } });
    }
  });

  const own = (id: number, me: UserRow): ScheduledRow => {
    const row = waiting(service, id);
    return row.user_id === me.id ? row : refuse(404, 'Сообщение не найдено');
  };

  routes.on('GET /api/chats/:id/scheduled', ({ me, id }) => {
    ownChat(service, id, me);
    return db.all<ScheduledRow>`
      SELECT * FROM scheduled WHERE user_id = ${me.id} AND chat_id = ${id} ORDER BY send_at, id`.map(recordOf);
  });
  routes.on('POST /api/scheduled/:id/send', ({ me, id }) => {
    timers.cancel('scheduled message', id);
    send(own(id, me));
  });
  routes.on('DELETE /api/scheduled/:id', ({ me, id }) => {
    db.delete('scheduled', own(id, me).id);
    timers.cancel('scheduled message', id);
  });

  // Members who leave know that their scheduled texts are lost. Those who are removed are told.
  events.on('put out', ({ chat_id, user_id }) => {
    for (const { text } of db.all<ScheduledRow>`SELECT * FROM scheduled WHERE chat_id = ${chat_id} AND user_id = ${user_id}`)
      tellInTime(service, user_id, { text: `Не будет отправлено в ${placeOf(chat_id, user_id)}: вас там больше нет\n\n${text}` });
  });
  events.on('left', ({ member }) => void db.run`DELETE FROM scheduled WHERE user_id = ${member.user_id} AND chat_id = ${member.chat_id}`);
}

export default {
  needs: ['messages', 'reminders'],
  steps,
  start,
  seed(seed) {
    const [anya, marina] = [seed.user('anya').id, seed.user('marina').id];
    const { id } = privateChat(seed.service, anya, marina);
    const text = 'Доброе утро! Как доехала? Бабушке привет';
    schedule(seed.service, { chat_id: id, sender_id: anya, type: 'text', text }, seed.now + DAY);
  },
} satisfies Area;
