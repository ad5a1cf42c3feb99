import { isBanned } from '../auth/sessions';
import type { Happenings, Service } from '../base/service';
import { builtInBot } from '../bots/bot';
import { settingsOf } from '../bots/mine';
import type { BotUpdate } from '../bots/updates';
import type { UserRow } from '../people/tables';
import { PASSED_OVER } from './done';

/** An update that a bot hasn't got yet. */
export interface BotUpdateRow {
  bot_id: number;
  id: number;
  body: BotUpdate;
  at: number;
  /** It is about a payment, and is kept until the bot gets it. */
  paid?: boolean;
  /** How many processes have broken while they handled it. */
  broke: number;
}

declare module '../base/database' {
  interface Tables {
    bot_updates: BotUpdateRow;
  }
}

/** Updates are kept for so many ms, and so many for each bot. */
const KEPT = 86_400_000;
const MOST = 10_000;

/** Whether this is a bot made by people. The service's own bots need no updates. */
export const isMade = (service: Service, user: UserRow | undefined): user is UserRow =>
  !!user?.is_bot && !!user.owner_id && !user.gone && !builtInBot(service, user);

/** Stores an update for a bot. Banned bots get none, also not later. */
export function tellBot(service: Service, bot: UserRow, news: Omit<BotUpdate, 'update_id'>): void {
  const { db, events } = service;
  if (isBanned(db, bot.id)) return;
  const row = settingsOf(service, bot);
  const id = (row.heard ?? 0) + 1;
  db.change('own_bots', row, { heard: id });
  const told: Happenings['bot update'] = { bot, update: { update_id: id, ...news } };
  events.tell('bot update', told);
  if (told.taken) return;
  const at = Date.now();
  db.add('bot_updates', { bot_id: bot.id, id, body: told.update, at, paid: !!news.message?.successful_payment, broke: 0 });
  db.run`DELETE FROM bot_updates WHERE bot_id = ${bot.id} AND NOT paid AND id <= ${id - MOST}`;
  db.run`DELETE FROM bot_updates WHERE bot_id = ${bot.id} AND paid = FALSE AND at < ${at - KEPT}`;
  db.afterwards(told.handOn ?? (() => events.tell('update waits', { bot_id: bot.id })));
}

/** Inline queries are dropped after so many ms: nobody waits for the results any more. */
const FRESH = 60_000;

const isOver = ({ body, at }: BotUpdateRow): boolean => !!body.inline_query && at < Date.now() - FRESH;

export const isTold = ({ db }: Service, bot: number, update: number): void => void db.delete('bot_updates', bot, update);

/** The bots with stored updates. */
export const awaited = ({ db }: Service): number[] =>
  db.values<number>`SELECT DISTINCT bot_id FROM bot_updates WHERE broke < ${PASSED_OVER}`;

/** A bot's next update after the one with this id. */
export function nextFor(service: Service, bot: number, after: number): BotUpdateRow | undefined {
  for (;;) {
    const row = service.db.one<BotUpdateRow>`SELECT * FROM bot_updates 
      WHERE bot_id = ${bot} AND id > ${after} AND broke < ${PASSED_OVER} ORDER BY id LIMIT 1`;
    if (!row || !isOver(row)) return row;
    isTold(service, bot, row.id);
  }
}
