import type { BotDay, BotStats } from '#common/records/bots';
import { DAY, dayOf } from '../base/days';
import type { Service } from '../base/service';
import type { UserRow } from '../people/tables';

/** How much somebody has used a bot on a day. */
export interface BotDayRow {
  bot_id: number;
  user_id: number;
  /** Days in Moscow since 1970. */
  day: number;
  /** Messages to the bot, 0 if they have only pressed buttons. */
  messages: number;
}

declare module '../base/database' {
  interface Tables {
    bot_days: BotDayRow;
  }
}

export const DAYS = `CREATE TABLE bot_days (
  bot_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  day INTEGER NOT NULL,
  messages INTEGER NOT NULL,
  PRIMARY KEY (bot_id, user_id, day)
) WITHOUT ROWID;`;

/** Counts a message to a bot or a press on its button. */
export function turnedTo({ db }: Service, bot: UserRow, user_id: number, messages = 1): void {
  const day = dayOf();
  const before = db.get('bot_days', bot.id, user_id, day)?.messages ?? 0;
  db.put('bot_days', { bot_id: bot.id, user_id, day, messages: before + messages });
}

/** Whether somebody has ever written to a bot. It can only write to such people. */
export const hasWrittenTo = ({ db }: Service, bot: UserRow, userId: number): boolean =>
  !!db.number`SELECT 1 FROM bot_days WHERE bot_id = ${bot.id} AND user_id = ${userId} AND messages > 0 LIMIT 1`;

/** How many people have ever written to a bot. */
export const usersOf = ({ db }: Service, bot: UserRow): number =>
  db.number`SELECT count(DISTINCT user_id) FROM bot_days WHERE bot_id = ${bot.id} AND messages > 0`;

const SHOWN = 30;
const dateOf = (day: number): string => new Date(day * DAY).toISOString().slice(0, 10);
const average = (days: BotDay[]): number => Math.round((days.reduce((sum, { active }) => sum + active, 0) / days.length) * 10) / 10;

/** Everybody who has written to a bot and hasn't blocked it. */
export const reachable = ({ db }: Service, bot: UserRow): number[] =>
  db.values`
    SELECT DISTINCT user_id FROM bot_days
    WHERE bot_id = ${bot.id} AND messages > 0 AND NOT EXISTS (SELECT 1 FROM blocks WHERE blocked_by = bot_days.user_id AND blocks.user_id = ${bot.id})`;

/** A bot's statistics for the last thirty days. */
export function statsOf(service: Service, bot: UserRow): BotStats {
  const { db } = service;
  const today = dayOf();
  const first = today - SHOWN + 1;
  const counts = new Map(
    db.all<{ day: number; active: number; messages: number }>`
      SELECT day, count(*) AS active, sum(messages) AS messages FROM bot_days
      WHERE bot_id = ${bot.id} AND day >= ${first} GROUP BY day`.map((row) => [row.day, row]),
  );
  const fresh = new Map(
    db.all<{ day: number; count: number }>`
      SELECT day, count(*) AS count FROM (
        SELECT min(day) AS day FROM bot_days WHERE bot_id = ${bot.id} AND messages > 0 GROUP BY user_id)
      WHERE day >= ${first} GROUP BY day`.map(({ day, count }) => [day, count]),
  );
  const series = Array.from({ length: SHOWN }, (_, at): BotDay => {
    const { active = 0, messages = 0 } = counts.get(first + at) ?? {};
    return { day: dateOf(first + at), active, new: fresh.get(first + at) ?? 0, messages };
  });
  const usedSince = (day: number) => db.number`SELECT count(DISTINCT user_id) FROM bot_days WHERE bot_id = ${bot.id} AND day >= ${day}`;
  const total = usersOf(service, bot);
  const reached = reachable(service, bot).length;
  const sum = (field: 'new' | 'messages') => series.reduce((all, day) => all + day[field], 0);
  return {
    total,
    today: series[SHOWN - 1].active,
    reachable: reached,
    blocked: total - reached,
    dau_avg_7: average(series.slice(-7)),
    dau_avg_30: average(series),
    wau: usedSince(today - 6),
    mau: usedSince(first),
    new_30: sum('new'),
    messages_30: sum('messages'),
    series,
  };
}

/** Adds users to a bot of the first data. */
export function seedAudience({ db }: Service, bot: UserRow): void {
  const today = dayOf();
  db.values<number>`SELECT id FROM users WHERE is_bot IS NOT TRUE AND id <> ${bot.owner_id} ORDER BY id`.forEach((user_id, at) => {
    const since = (at * 5 + 3) % 27;
    for (let ago = since; ago >= 0; ago--) {
      const messages = ago === since ? 3 : ((ago * 7 + at * 3) % 5) - 2;
      if (messages > 0) db.add('bot_days', { bot_id: bot.id, user_id, day: today - ago, messages });
    }
  });
}
