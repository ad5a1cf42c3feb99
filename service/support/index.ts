/*
 * Joins bug reports and support tickets into one area: it declares their tables, builds them in
 * steps, registers their routes and listeners, and supplies the bot account they both write from.
 * Once started, it also tells a person through that account when their subscription has ended. The
 * seed posts questions as ordinary people, in the direction opposite to `writeFromSupport`.
 */
import type { Area } from '../base/service';
import type { Step } from '../base/steps';
import { privateChat } from '../chats/members';
import { post } from '../messages/posting';
import { SUPPORT, supportOf, writeFromSupport } from './account';
import { type BugRow, bugs } from './bugs';
import { type TicketRow, tickets } from './tickets';

declare module '../base/database' {
  interface Tables {
    bugs: BugRow;
    support_tickets: TicketRow;
  }
}

/**
 * The second step also makes tickets out of conversations that already exist. Grouping by sender
 * gives each person who wrote to the support account one open ticket, dated by their own newest
 * message. With `seen` at 0, all of their messages count as unread.
 */
const steps: Step[] = [
  `CREATE TABLE bugs (
     id INTEGER PRIMARY KEY AUTOINCREMENT,
     user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
     text TEXT NOT NULL,
     images JSON NOT NULL,
     app_version TEXT NOT NULL,
     device TEXT NOT NULL,
     created_at INTEGER NOT NULL
   );
   CREATE INDEX bugs_by_user ON bugs (user_id);`,
  `ALTER TABLE bugs ADD COLUMN status TEXT NOT NULL DEFAULT 'new';
   ALTER TABLE bugs ADD COLUMN reply TEXT;
   CREATE INDEX bugs_by_status ON bugs (status);
   CREATE TABLE support_tickets (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     status TEXT NOT NULL,
     last_at INTEGER NOT NULL,
     seen INTEGER NOT NULL
   );
   CREATE INDEX support_tickets_by_status ON support_tickets (status, last_at);
   INSERT INTO support_tickets
     SELECT sender_id, 'open', max(messages.created_at), 0 FROM messages
     JOIN chats ON chats.id = messages.chat_id AND pair IS NOT NULL
     JOIN members ON members.chat_id = chats.id
     JOIN users ON users.id = members.user_id AND users.username = '${SUPPORT.username}'
     WHERE sender_id <> users.id AND messages.type <> 'system' GROUP BY sender_id;`,
];

/** Sent when a subscription ends. */
const PREMIUM_ENDED =
  'Подписка Vantiro Premium закончилась. Видео-аватар, обложка, цвета профиля и эмодзи-статус скрыты до следующей подписки, свободный голос остался один. Продлить её можно в настройках, в разделе «Vantiro Premium».';

export default {
  needs: ['bots', 'uploads', 'messages'],
  steps,
  start(service) {
    bugs(service);
    tickets(service);
    service.events.on('premium ended', ({ id }) => void writeFromSupport(service, id, PREMIUM_ENDED));
  },
  bots: [SUPPORT],
  seed(seed) {
    const { service } = seed;
    const { id: support } = supportOf(service);
    const ask = (name: string, text: string) => {
      // The person is the sender here and the support account the peer, which is what the `posted`
      // listener in tickets takes for a question.
      const { id: sender_id } = seed.user(name);
      post(service, { chat_id: privateChat(service, sender_id, support).id, sender_id, type: 'text', text });
    };
    ask('konstantin_p', 'Как вернуть логин, если его заняли, пока я был в отпуске?');
    ask('dina', 'Перевод ушёл, а подарок не появился');
  },
} satisfies Area;
