import type { Service } from '../base/service';
import { mindOf } from '../bots/bot';
import { settingsOf } from '../bots/mine';
import type { BotUpdate } from '../bots/updates';
import type { UserRow } from '../people/tables';

/** Something that a bot has yet to fetch. */
export interface BotUpdateRow {
  bot_id: number;
  id: number;
  body: BotUpdate;
  at: number;
}

declare module '../base/database' {
  interface Tables {
    bot_updates: BotUpdateRow;
  }
}

/** Nobody answers what is older, and no bot catches up with more. */
const KEPT = 86_400_000;
const MOST = 1000;

/** Whether a bot is one that people have made: the service's own need no telling. */
export const isMade = (service: Service, user: UserRow | undefined): user is UserRow =>
  !!user?.is_bot && !!user.owner_id && !user.gone && !mindOf(service, user);

/** Tells a bot what has happened. */
export function hears(service: Service, bot: UserRow, news: Omit<BotUpdate, 'update_id'>): void {
  const { db, events } = service;
  const row = settingsOf(service, bot);
  const id = (row.heard ?? 0) + 1;
  db.change('own_bots', row, { heard: id });
  const told = { bot, update: { update_id: id, ...news }, taken: false };
  events.tell('bot hears', told);
  if (told.taken) return;
  const at = Date.now();
  db.add('bot_updates', { bot_id: bot.id, id, body: told.update, at });
  db.run`DELETE FROM bot_updates WHERE bot_id = ${bot.id} AND (id <= ${id - MOST} OR at < ${at - KEPT})`;
  db.afterwards(() => events.tell('update waits', { bot_id: bot.id }));
}

/** Whoever pressed a button or searched so long ago waits no more. */
const FRESH = 60_000;

/** What a bot hasn't heard yet, which counts as told now: for whoever begins to run it here. */
export function takeWaiting({ db }: Service, bot: UserRow): BotUpdate[] {
  const rows = db.all<BotUpdateRow>`SELECT * FROM bot_updates WHERE bot_id = ${bot.id} ORDER BY id`;
  db.run`DELETE FROM bot_updates WHERE bot_id = ${bot.id}`;
  const isOver = ({ body, at }: BotUpdateRow) => (body.callback_query || body.inline_query) && at < Date.now() - FRESH;
  return rows.filter((row) => !isOver(row)).map(({ body }) => body);
}
