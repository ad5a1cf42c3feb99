/*
 * Opens a bot's page for a person and later passes on what that page sends. Opening settles the
 * address, stores a row and returns signed launch data that carry the row's id as query_id. The
 * data route finds the row by that id and takes the bot and the button text from it, not from the
 * request. Rows older than two days are removed whenever something is opened.
 */
import type { AppOpening } from '#common/records/webapp';
import { needUnbanned } from '../auth/sessions';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { tellBot } from '../botapi/queue';
import { chatOf, personOf } from '../botapi/records';
import { privateChat } from '../chats/members';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import { launchData } from './launch';

/** A page can send data to its bot for so many ms. */
const KEPT = 2 * 86_400_000;
/**
 * Compared with the length of a string, so it counts UTF-16 units, not bytes.
 */
const LONGEST = 64 * 1024;

/** Requests to open mini-apps and to send their data to the bot. */
export function opening(service: Service, addressOf: (url: string, site: string) => string): void {
  const { db, routes } = service;

  const botCalled = (id: unknown): UserRow => {
    const bot = db.get('users', check.id(id, 'Бот'));
    if (!bot?.is_bot || bot.gone) refuse(404, 'Бот не найден');
    // Runs for both routes, so a bot banned after its page was opened gets no data either.
    needUnbanned(db, bot.id);
    return bot;
  };

  /**
   * Whether the address is on the bot's own site or on one of its buttons in this chat. Otherwise the signed data could go to a
   * stranger's page.
   */
  const offers = (bot: UserRow, url: string, chat: unknown): boolean =>
    !!URL.parse(url)?.href.startsWith(`${service.url}/b/${bot.username}/`) ||
    !!db.number`
      SELECT 1 FROM messages
      WHERE chat_id = ${check.id(chat ?? 0, 'Чат')} AND reply_markup IS NOT NULL AND instr(reply_markup, ${JSON.stringify(url)})
        AND coalesce(reply_markup ->> '_bot', via_bot ->> 'id', sender_id) = ${bot.id} LIMIT 1`;

  routes.on('POST /api/webapp/open', ({ me, body, site }): AppOpening => {
    const bot = botCalled(body.bot_id);
    const menu = db.get('own_bots', bot.id)?.menu?.web_app.url;
    const wanted = check.text(body.url, 'Адрес', 2000) || menu;
    // The menu's own address needs no search among the buttons. With neither an address nor a
    // menu, the check is passed over and the next line answers 404.
    if (wanted && wanted !== menu && !offers(bot, wanted, body.chat_id)) refuse(403, 'Это приложение бот больше не предлагает');
    const url = addressOf(wanted ?? refuse(404, 'У этого бота нет приложения'), site);
    // Has to follow addressOf, which may turn a relative address into a full one: "/" alone would
    // not parse and would be refused.
    if (!/^https?:$/.test(URL.parse(url)?.protocol ?? '')) refuse(400, 'Адрес приложения указан неверно');
    const start_param = check.text(body.start_param, 'Параметр запуска', 512);
    // Stays undefined for a menu or any other source, and the data route refuses such an opening.
    const button = body.source === 'keyboard' ? check.text(body.button_text, 'Кнопка', 200) : undefined;
    const now = Date.now();
    db.run`DELETE FROM app_openings WHERE at < ${now - KEPT}`;
    // The id is needed before signing, since it becomes part of the signed fields.
    const { id: query_id } = db.add('app_openings', { id: secret(15), user_id: me.id, bot_id: bot.id, button, at: now });
    return { url, init_data: launchData(service, bot, me, { query_id, start_param }), bot: faceOf(service, bot, me.id), query_id };
  });

  routes.keyed('POST /api/webapp/data', ({ me, body }) => {
    const opened = db.get('app_openings', check.text(body.query_id, 'Приложение', 60));
    // An unknown id leaves opened undefined, which also differs from me.id, so missing and other
    // people's openings get the same answer.
    if (opened?.user_id !== me.id || opened.button === undefined) refuse(404, 'Откройте приложение заново');
    // Checked by hand and passed on unchanged, including spaces at the ends, as in " ряд 5 ".
    if (typeof body.data !== 'string') refuse(400, 'Данные приложения: нужен текст');
    if (body.data.length > LONGEST) refuse(413, 'Приложение передаёт слишком много данных');
    const bot = botCalled(opened.bot_id);
    tellBot(service, bot, {
      message: {
        message_id: 0,
        chat: chatOf(service, privateChat(service, me.id, bot.id), bot),
        from: personOf(service, me),
        date: Math.floor(Date.now() / 1000),
        web_app_data: { data: body.data, button_text: opened.button },
      },
    });
  });
}
