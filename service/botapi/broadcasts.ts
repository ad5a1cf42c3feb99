/*
 * Lets the owner of a bot start, list and cancel mass messages and read the bot's figures.
 * Starting one stores a row with the status running and then sends in portions, each in a
 * transaction of its own. That row is what the routes and the sender share: its status is read
 * again before each portion, so a cancellation takes effect between two of them. The list of
 * recipients is kept only in memory, so a broadcast cut off by a restart can't be continued and is
 * marked as interrupted.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { inspect } from 'node:util';
import { LENGTHS } from '#common/limits';
import type { BotBroadcast } from '#common/records/bots';
import { isBanned } from '../auth/sessions';
import { Allowance } from '../base/allowance';
import * as check from '../base/check';
import { Refusal, refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Service } from '../base/service';
import { reachable, statsOf } from '../bots/audience';
import { ownBot } from '../bots/mine';
import type { UserRow } from '../people/tables';
import { uploaded } from '../uploads/files';
import { keyboardFrom } from './keyboards';
import { messageMethods } from './messages';

/** Broadcasts of bots to everybody who uses them, and their statistics. */

interface BroadcastRow extends BotBroadcast {
  bot_id: number;
  /** Parameters of the message besides its text. */
  params: Body;
}

declare module '../base/database' {
  interface Tables {
    bot_broadcasts: BroadcastRow;
  }
}

export const BROADCASTS = `CREATE TABLE bot_broadcasts (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  bot_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  text TEXT NOT NULL,
  params JSON NOT NULL,
  status TEXT NOT NULL,
  sent INTEGER NOT NULL,
  total INTEGER NOT NULL,
  skipped INTEGER NOT NULL,
  created_at INTEGER NOT NULL
);
CREATE INDEX bot_broadcasts_by_bot ON bot_broadcasts (bot_id, id);`;

/** So many people get the message at once. Then there is a pause in ms, so that the service stays responsive. */
const PORTION = 20;
/**
 * For 1000 people this makes 50 portions with 49 pauses between them, or 4.9 seconds on top of the
 * sending.
 */
const REST = 100;

/** Reads the message of a broadcast from a request. */
function messageFrom(service: Service, body: Body): Pick<BroadcastRow, 'text' | 'params'> {
  const text = check.text(body.text, 'Текст рассылки', LENGTHS.broadcast);
  if (!text && !body.photo) refuse(400, 'Напишите текст рассылки');
  // The keyboard is built now and stored ready for use, so buttons that can't be read are refused
  // before any row exists.
  const params: Body = { ...(body.buttons ? { reply_markup: keyboardFrom({ buttons: body.buttons }) } : {}) };
  if (body.photo) {
    const { url, file } = uploaded(service, body.photo);
    params.photo = { url, mime: file.mime, w: body.photo_w, h: body.photo_h };
  }
  return { text, params };
}

export function broadcasts(service: Service): void {
  const { db, routes } = service;
  /** Broadcasts of each bot: five at once, then one every ten minutes. */
  const begun = new Allowance<number>(5, 1 / 600);
  // After a restart, nobody knows who has got these already.
  db.run`UPDATE bot_broadcasts SET status = 'interrupted' WHERE status = 'running'`;

  /** Sends the message to one person. False if they have just blocked the bot. */
  const sendTo = (bot: UserRow, user: number, { text, params }: BroadcastRow): boolean => {
    // The text is given under both names, as a message takes text and a photo takes a caption.
    const message = { ...params, chat_id: user, text, caption: text };
    const send = params.photo ? messageMethods.sendPhoto : messageMethods.sendMessage;
    try {
      db.transaction(() => send({ service, bot, params: message }));
      return true;
    } catch (error) {
      // A refusal concerns this person only and counts as skipped. Any other error goes up through
      // run and ends the broadcast.
      if (error instanceof Refusal) return false;
      throw error;
    }
  };

  async function run(id: number, users: number[]): Promise<void> {
    for (let at = 0; at < users.length; at += PORTION) {
      const goesOn = db.transaction(() => {
        const row = db.get('bot_broadcasts', id);
        const bot = db.get('users', row?.bot_id);
        // Read anew for each portion, because during the pause the broadcast may have been
        // cancelled, or the bot deleted or banned.
        if (row?.status !== 'running' || !bot || isBanned(db, bot.id)) return false;
        const reached = users.slice(at, at + PORTION).map((user) => sendTo(bot, user, row));
        const sent = row.sent + reached.filter(Boolean).length;
        const done = at + PORTION >= users.length;
        // Skipped is worked out from the position: with 40 people tried and 37 sent, it is 3. The
        // last portion also sets done in the same change.
        db.change('bot_broadcasts', row, { sent, skipped: at + reached.length - sent, ...(done && { status: 'done' }) });
        return !done;
      });
      if (!goesOn) return;
      // With ref false, a waiting broadcast doesn't keep the process from ending. The database may
      // be closed by the time the pause is over, hence the check after it.
      await pause(REST, undefined, { ref: false });
      if (db.closed) return;
    }
  }

  routes.on('GET /api/mybots/:id/stats', ({ me, id }) => statsOf(service, ownBot(service, id, me)));

  routes.on('GET /api/mybots/:id/broadcasts', ({ me, id }): BotBroadcast[] => {
    ownBot(service, id, me);
    const rows = db.all<BroadcastRow>`SELECT * FROM bot_broadcasts WHERE bot_id = ${id} ORDER BY id DESC LIMIT 100`;
    // The bot's id and the stored parameters are left out of the answer.
    return rows.map(({ bot_id: _, params: __, ...row }) => row);
  });

  routes.keyed('POST /api/mybots/:id/broadcast', ({ me, id, body }) => {
    const bot = ownBot(service, id, me);
    if (db.number`SELECT 1 FROM bot_broadcasts WHERE bot_id = ${id} AND status = 'running'`)
      refuse(409, 'Предыдущая рассылка ещё идёт. Дождитесь её или отмените');
    const wait = begun.wait(id);
    // The wait is in seconds and retry_at in milliseconds; rounding up keeps it from being too
    // early.
    if (wait) refuse(429, 'Слишком много рассылок подряд', { retry_at: Date.now() + Math.ceil(wait * 1000) });
    begun.take(id);
    // The recipients are fixed here: whoever writes to the bot later doesn't get this broadcast.
    const users = reachable(service, bot);
    if (!users.length) refuse(400, 'Боту ещё никто не писал: рассылку некому получить');
    const row = db.add('bot_broadcasts', {
      ...messageFrom(service, body),
      bot_id: id,
      status: 'running',
      sent: 0,
      total: users.length,
      skipped: 0,
      created_at: Date.now(),
    });
    // Nobody awaits run, so the owner gets the id while the sending goes on. Its errors must
    // therefore be caught here, and the condition on the status keeps a finished or cancelled
    // broadcast as it is.
    db.afterwards(() => {
      run(row.id, users).catch((error) => {
        service.print(`Broadcast ${row.id}: ${inspect(error)}`);
        if (!db.closed) db.run`UPDATE bot_broadcasts SET status = 'interrupted' WHERE id = ${row.id} AND status = 'running'`;
      });
    });
    return { id: row.id };
  });

  routes.on('POST /api/mybots/:id/broadcasts/:broadcast_id/cancel', ({ me, id, broadcast_id }) => {
    ownBot(service, id, me);
    const row = db.get('bot_broadcasts', broadcast_id);
    // A broadcast of another bot is answered as if it didn't exist.
    if (row?.bot_id !== id) refuse(404, 'Такой рассылки нет');
    if (row.status !== 'running') refuse(400, 'Эта рассылка уже закончилась');
    // Only the status changes: run sees it before its next portion, and what has been sent stays
    // sent and counted.
    db.change('bot_broadcasts', row, { status: 'cancelled' });
  });
}
