import { rm } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import type { WebhookTest } from '#common/records/bots';
import { isBanned, needUnbanned } from '../auth/sessions';
import { readBody, readBytes, sendJson } from '../base/answers';
import { asWork } from '../base/context';
import { reach } from '../base/outside';
import { Refusal, refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { Turns } from '../base/turns';
import { botByToken, ownBot, settingsOf } from '../bots/mine';
import type { BotUpdate } from '../bots/updates';
import type { UserRow } from '../people/tables';
import { uploadFolder } from '../uploads/files';
import { receiveBody } from '../uploads/receiving';
import { callBot } from './call';
import docs from './docs.html?raw';
import { LARGEST } from './files';
import { fieldsOf } from './forms';
import type { BotUpdateRow } from './queue';
import { numberOf } from './values';

/** Bots on servers of their own. They call by HTTP, and get updates by polling or a webhook. */

declare module '../base/timers' {
  interface Due {
    /** The last delivery to a webhook has failed, and is tried again. */
    'webhook again': { bot_id: number };
  }
}

/** The longest wait of `getUpdates`, in seconds. */
const LONGEST_WAIT = 50;
const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 10 * 60_000;

/** The longest body without files. */
const LONGEST_FORM = 1 << 20;
/** Forms with files that each bot can send at the same time. */
const arriving = new Turns(4, 50);

/** Parameters that are always texts. Of others, a text in a form or address may mean a number or JSON. */
const WORDS = new Set(['text', 'caption', 'title', 'description', 'question', 'explanation', 'payload', 'name', 'about']);

function meant(field: string, text: string): unknown {
  if (WORDS.has(field) || !/^(?:true$|false$|[[{])/.test(text)) return text;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** Reads the parameters of a call in all forms that libraries use. A form with files is first saved at `path`. */
async function paramsOf(bot: UserRow, request: IncomingMessage, query: URLSearchParams, path: string): Promise<Body> {
  const said = (fields: Iterable<[string, unknown]>): Body =>
    Object.fromEntries([...fields].map(([field, value]) => [field, typeof value === 'string' ? meant(field, value) : value]));
  const params = said(query);
  const type = request.headers['content-type'] ?? '';
  if (request.method === 'GET') return params;
  if (type.startsWith('application/x-www-form-urlencoded'))
    return { ...params, ...said(new URLSearchParams(String(await readBytes(request, LONGEST_FORM)))) };
  if (!type.startsWith('multipart/form-data')) return { ...params, ...(await readBody(request)) };
  await arriving.run(bot.id, () => receiveBody(request, path, LARGEST + LONGEST_FORM));
  return { ...params, ...said(await fieldsOf(path, type)) };
}

const post = ({ url: site }: Service, webhook: string, update: BotUpdate) => {
  const headers = { 'Content-Type': 'application/json' };
  return reach(webhook, { method: 'POST', headers, body: JSON.stringify(update), most: 1 << 20, redirects: 0, timeout: 10_000, site });
};
const isGood = (status: number): boolean => status >= 200 && status < 300;

export function servers(service: Service): void {
  const { db, events, routes, timers } = service;
  /** Bots that wait in `getUpdates`, with the function that ends the wait. */
  const waiting = new Map<number, () => void>();
  const sending = new Set<number>();
  const pauses = new Map<number, number>();

  events.on('bot record', ({ record, bot }) => {
    record.pending_updates = db.number`SELECT count(*) FROM bot_updates WHERE bot_id = ${bot.id}`;
  });

  const next = (bot: number, most: number): BotUpdateRow[] =>
    db.all<BotUpdateRow>`SELECT * FROM bot_updates WHERE bot_id = ${bot} ORDER BY id LIMIT ${most}`;

  /** A bot's next updates. `offset` confirms all earlier ones. */
  async function getUpdates(botNow: () => UserRow, { offset, limit, timeout }: Body, response: ServerResponse): Promise<BotUpdate[]> {
    const bot = botNow();
    const needNoWebhook = () =>
      settingsOf(service, bot).webhook && refuse(409, 'Обновления приходят на webhook. Уберите его, чтобы спрашивать самому');
    needNoWebhook();
    const from = numberOf(offset) || 0;
    if (from > 0) asWork(() => db.run`DELETE FROM bot_updates WHERE bot_id = ${bot.id} AND id < ${from}`);
    const most = Math.min(Math.max(numberOf(limit) || 100, 1), 100);
    const wait = Math.min(Math.max(numberOf(timeout) || 0, 0), LONGEST_WAIT) * 1000;
    // A new `getUpdates` ends the one that still waits.
    waiting.get(bot.id)?.();
    if (wait && !next(bot.id, 1).length)
      await new Promise<void>((done) => {
        const finish = () => {
          clearTimeout(timer);
          if (waiting.get(bot.id) === finish) waiting.delete(bot.id);
          done();
        };
        const timer = setTimeout(finish, wait);
        waiting.set(bot.id, finish);
        response.once('close', finish);
      });
    if (db.closed) return [];
    // The token may have changed during the wait.
    botNow();
    needNoWebhook();
    return next(bot.id, most).map(({ body }) => body);
  }

  /** Sends the stored updates to a bot's webhook, one after another. */
  async function deliver(bot_id: number): Promise<void> {
    if (sending.has(bot_id)) return;
    sending.add(bot_id);
    try {
      while (!db.closed) {
        const webhook = isBanned(db, bot_id) ? undefined : db.get('own_bots', bot_id)?.webhook;
        const [first] = webhook ? next(bot_id, 1) : [];
        if (!webhook || !first) return void pauses.delete(bot_id);
        const taken = await post(service, webhook, first.body).then(
          ({ status }) => isGood(status),
          () => false,
        );
        if (db.closed) return;
        if (taken) {
          pauses.delete(bot_id);
          db.delete('bot_updates', bot_id, first.id);
          continue;
        }
        const pause = Math.min(pauses.get(bot_id) ?? FIRST_PAUSE, LONGEST_PAUSE);
        pauses.set(bot_id, pause * 2);
        return timers.set('webhook again', Date.now() + pause, { bot_id }, bot_id);
      }
    } finally {
      sending.delete(bot_id);
    }
  }
  timers.on('webhook again', ({ bot_id }) => db.afterwards(() => void deliver(bot_id)));
  events.on('update waits', ({ bot_id, moved }) => {
    if (moved) pauses.delete(bot_id);
    waiting.get(bot_id)?.();
    // After a failure, the timer tries again.
    if (!pauses.has(bot_id)) void deliver(bot_id);
  });
  // Continues deliveries from before a restart.
  for (const bot_id of db.values<number>`
    SELECT id FROM own_bots WHERE webhook <> '' AND EXISTS (SELECT 1 FROM bot_updates WHERE bot_id = own_bots.id)`)
    timers.set('webhook again', Date.now(), { bot_id }, bot_id);

  routes.async('POST /api/mybots/:id/webhook/test', async ({ me, id }): Promise<WebhookTest> => {
    const { webhook } = settingsOf(service, ownBot(service, id, me));
    if (!webhook) refuse(400, 'Сначала укажите адрес');
    const since = Date.now();
    try {
      const { status } = await post(service, webhook, { update_id: 0 });
      return { ok: isGood(status), status, ms: Date.now() - since };
    } catch (error) {
      if (error instanceof Refusal) return { ok: false, error: error.message };
      throw error;
    }
  });

  routes.open('GET /docs', ({ site, response }) => {
    const page = docs.replaceAll('{{address}}', site);
    response
      .writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-cache', 'X-Content-Type-Options': 'nosniff' })
      .end(page);
  });

  for (const method of ['GET', 'POST'] as const)
    routes.openStream(`${method} /bot:token/:name`, async ({ token, name, request, response, query }) => {
      const path = join(uploadFolder(service), `${secret(18)}.part`);
      try {
        const botNow = () => {
          const bot = botByToken(service, token) ?? refuse(401, 'Неверный токен');
          needUnbanned(db, bot.id);
          return bot;
        };
        const params = await paramsOf(botNow(), request, query, path);
        const result = name === 'getUpdates' ? await getUpdates(botNow, params, response) : await callBot(service, botNow, name, params);
        sendJson(response, 200, { ok: true, result });
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        // The error format that bot libraries expect.
        const { code, retry_at } = error.more;
        const parameters = retry_at && { retry_after: Math.max(1, Math.ceil((retry_at - Date.now()) / 1000)) };
        sendJson(response, error.status, { ok: false, error_code: error.status, description: error.message, code, parameters });
      } finally {
        await rm(path, { force: true });
      }
    });
}
