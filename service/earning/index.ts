/*
 * Pays people for text messages in one public chat. At sign-up an account is marked as not yet
 * asked, the choice request records the answer and lets those who agree into the chat, and a
 * posted message passes a chain of conditions before money is booked. One row for each user in
 * earnings holds the day, the number of paid messages and the time of the last one, so both the
 * daily limit and the pause are judged from it.
 */
import * as check from '../base/check';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { chatFor, tellCount } from '../chatlist/records';
import { join, tellChat } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { setting } from '../duty/settings';
import { OWN } from '../people/names';
import type { UserRow } from '../people/tables';
import { book, incomeOf } from '../wallet/books';

/** The common chat, in which the service pays for messages. */

interface EarningRow {
  user_id: number;
  /** Days since 1970. */
  day: number;
  /** How many messages of that day were paid for. */
  paid: number;
  /**
   * Time of the last paid message in milliseconds. The pause is counted from here, and unpaid
   * messages don't move it.
   */
  last: number;
}

declare module '../base/database' {
  interface Tables {
    earnings: EarningRow;
  }
}

declare module '../people/tables' {
  interface UserRow {
    /** Whether they have answered if they want to earn. Undefined for accounts from before the common chat. */
    earn_asked?: boolean;
  }
}

const steps: Step[] = [
  `CREATE TABLE earnings (
     user_id INTEGER PRIMARY KEY REFERENCES users ON DELETE CASCADE,
     day INTEGER NOT NULL,
     paid INTEGER NOT NULL,
     last INTEGER NOT NULL
   );
   ALTER TABLE users ADD COLUMN earn_asked BOOL;`,
  // Clients know the common chat by this username.
  `UPDATE OR IGNORE chats SET username = 'vantiro_chat' WHERE username = 'vantiro_together'`,
];

const NAME = OWN.common;

function start(service: Service): void {
  const { db, events, realtime, routes } = service;
  const common = () => db.one<ChatRow>`SELECT * FROM chats WHERE username = ${NAME}`;

  events.on('signed up', ({ user }) => {
    if (common()) db.change('users', db.get('users', user.id) as UserRow, { earn_asked: false });
  });
  events.on('me record', ({ record, user }) => {
    // Accounts without a stored answer count as asked, so the question isn't put to them.
    record.earn_asked = user.earn_asked ?? true;
  });

  routes.on('POST /api/earn/choice', ({ me, body }) => {
    const wanted = check.flag(body.join, 'Ответ');
    // Stored before the answer is looked at, so a no also settles the question.
    db.change('users', me, { earn_asked: true });
    const chat = common();
    if (!wanted || !chat) return {};
    // Someone who is already a member still gets the chat's id, but no second joining is
    // announced.
    if (!db.get('members', chat.id, me.id)) {
      events.tell('joined', { chat, member: join(service, chat.id, me.id) });
      tellChat(service, chat.id, 'chat', (reader) => chatFor(service, chat, reader));
      tellCount(service, chat);
    }
    return { chat_id: chat.id };
  });

  const today = () => Math.floor(Date.now() / 86_400_000);
  const paidToday = (userId: number): number => {
    // Without a row, day is undefined and can't equal today, which gives 0. A row from an earlier
    // day gives 0 as well, so nothing has to reset the counter at midnight UTC.
    const { day, paid = 0 } = db.get('earnings', userId) ?? {};
    return day === today() ? paid : 0;
  };
  /** Rubles earned today, and the most that a day can bring. */
  const earned = (userId: number) => ({
    today: incomeOf(service, userId, 'earn', today() * 86_400_000),
    count: paidToday(userId),
    cap: setting(service, 'earn_daily_cap') * setting(service, 'earn_rate'),
  });

  routes.on('GET /api/earn', ({ me }) => earned(me.id));

  events.on('posted', ({ chat, message: { sender_id, type, text = '' } }) => {
    if (chat.username !== NAME || !sender_id || type !== 'text' || db.get('users', sender_id)?.is_bot) return;
    // In hundredths of a ruble: a rate of 0.5 becomes 50. A rate that rounds to 0 pays nothing.
    const amount = Math.round(setting(service, 'earn_rate') * 100);
    if (!setting(service, 'earn_enabled') || !amount || text.length < setting(service, 'earn_min_len')) return;
    const now = Date.now();
    const before = db.get('earnings', sender_id);
    const paid = paidToday(sender_id);
    const pause = setting(service, 'earn_cooldown') * 1000;
    // Unlike the count, the last time is used whatever day its row is from, so the pause also
    // holds across midnight.
    if (paid >= setting(service, 'earn_daily_cap') || now < (before?.last ?? 0) + pause) return;
    db.put('earnings', { user_id: sender_id, day: today(), paid: paid + 1, last: now });
    // The two entries cancel out: what the user gains, the sales account loses.
    book(service, [
      { account: 'sales', amount: -amount, kind: 'earn', other_id: sender_id },
      { account: sender_id, amount, kind: 'earn' },
    ]);
    realtime.send([sender_id], 'earn', { ...earned(sender_id), amount: amount / 100 });
  });
}

export default {
  needs: ['auth', 'messages', 'wallet'],
  steps,
  start,
  talks: [
    {
      file: 'together',
      type: 'group',
      who: 'ilya kostya dina oksana timur',
      chat: {
        title: 'Общий чат Vantiro',
        username: NAME,
        is_public: true,
        description: 'За живые сообщения начисляются рубли',
      },
    },
  ],
} satisfies Area;
