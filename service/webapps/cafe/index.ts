/*
 * Serves a menu page, turns orders into invoice links and replies in the bot's chat once something
 * is paid or booked. The order route checks the launch data, prices the dishes from the menu here
 * and packs the waiting time and the dishes into the invoice payload. That payload comes back with
 * the payment event, where it is taken apart again for the reply, so no order is stored in
 * between. Table bookings skip the routes and arrive as data sent by the page.
 */
import * as check from '../../base/check';
import { refuse } from '../../base/refusal';
import type { Body } from '../../base/routes';
import type { Service } from '../../base/service';
import { STRANGER } from '../../base/web';
import { invoiceLink } from '../../botapi/payments';
import { privateChat } from '../../chats/members';
import cup from '../../invoices/cup.svg?raw';
import { post } from '../../messages/posting';
import { userByName } from '../../people/names';
import type { UserRow } from '../../people/tables';
import { visitorOf } from '../launch';
import page from './page.html?raw';

/**
 * The mini-app of the coffee bot. It works as if it had a server of its own: it takes orders, asks for payment by an invoice link,
 * and books tables.
 */

interface Dish {
  name: string;
  about: string;
  price: number;
  /** The colours of the cup from above: light and shade. */
  colours: [string, string];
}

/**
 * The names double as keys of the order that the page sends, so renaming a dish here changes what
 * an order must contain.
 */
const MENU: Dish[] = [
  { name: 'Раф с солёной карамелью', about: '350 мл', price: 290, colours: ['#c98b54', '#5b3219'] },
  { name: 'Капучино на овсяном молоке', about: '250 мл', price: 260, colours: ['#e2b889', '#7c4a22'] },
  { name: 'Фильтр, Эфиопия', about: '300 мл', price: 210, colours: ['#8f4b2a', '#35180c'] },
  { name: 'Круассан с миндалём', about: 'ещё тёплый', price: 350, colours: ['#f0c07a', '#b06a26'] },
  { name: 'Матча с манго', about: '350 мл', price: 320, colours: ['#b6cf66', '#4f7a2c'] },
];

/**
 * The limit holds for each dish, not for the whole order.
 */
const MOST = 20;

/** The text, price and waiting time of an order. */
function ordered(body: Body): { words: string; amount: number; wait: number } {
  const order = check.fields(body.order, 'Заказ');
  // Going through the menu rather than the order means that unknown names are ignored and prices
  // never come from the page. A missing dish counts as 0 and drops out; 25 of one dish become 20.
  const lines = MENU.map((dish) => ({ ...dish, count: Math.min(MOST, check.id(order[dish.name] ?? 0, dish.name)) })).filter(
    ({ count }) => count,
  );
  if (!lines.length) refuse(400, 'Выберите хотя бы что-нибудь');
  // Two of the first dish and one of the second give "Раф с солёной карамелью × 2, капучино на
  // овсяном молоке" and 2 × 290 + 260 = 840.
  return {
    words: lines
      .map(({ name, count }, at) => `${at ? name[0].toLowerCase() + name.slice(1) : name}${count > 1 ? ` × ${count}` : ''}`)
      .join(', '),
    amount: lines.reduce((sum, { price, count }) => sum + price * count, 0),
    wait: check.id(body.wait, 'Время'),
  };
}

const PICTURE = { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'max-age=86400' };
const PAGE = { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-cache', 'Content-Security-Policy': STRANGER };

/** The path of the pages. */
export const CAFE = '/cafe';

/** Requests of the page. */
function cafe(service: Service): void {
  const { routes, db } = service;
  // Looked up at each order, so the routes can be registered before the bot exists.
  const bot = (): UserRow => userByName(db, 'coffee_bot') ?? refuse(404, 'Кофейня закрыта');
  for (const path of ['/', '/table']) routes.open(`GET ${CAFE}${path}`, ({ response }) => void response.writeHead(200, PAGE).end(page));
  routes.open(`GET ${CAFE}/cup.svg`, ({ response }) => void response.writeHead(200, PICTURE).end(cup));
  routes.open(`GET ${CAFE}/menu`, () => MENU);
  routes.open(`POST ${CAFE}/order`, ({ request, body }) => {
    // A missing header turns into the text "undefined", which carries no hash and is refused like
    // a wrong signature.
    if (!visitorOf(service, bot(), String(request.headers['x-init-data']))) refuse(401, 'Откройте меню ещё раз');
    const { words, amount, wait } = ordered(body);
    const description = `Заречная, 7 — готово через ${wait} минут`;
    // The payload must keep the form "number, space, dishes", such as "8 Фильтр, Эфиопия × 2",
    // because the payment reply is read from it.
    return { link: invoiceLink(service, { bot_id: bot().id, title: words, description, amount, payload: `${wait} ${words}` }) };
  });
}

/**
 * Indexed by the number of guests minus one; the length must match the range 1 to 6 in the booking
 * pattern.
 */
const GUESTS = ['одного', 'двоих', 'троих', 'четверых', 'пятерых', 'шестерых'];

/** The bot's answers to payments and table bookings. */
function answers(service: Service): void {
  service.events.on('bot update', (told) => {
    const { bot, update } = told;
    const { message } = update;
    if (bot.username !== 'coffee_bot' || !message?.from) return;
    // Set on the event object itself, even if no reply follows.
    told.taken = true;
    const { from, successful_payment: paid, web_app_data: sent } = message;
    const reply = (text: string) =>
      post(service, { chat_id: privateChat(service, from.id, bot.id).id, sender_id: bot.id, type: 'text', text });
    // Without a payment or with another payload nothing matches, and both parts stay undefined. A
    // wait of 0 still counts, as the text "0" is truthy.
    const [, wait, words] = /^(\d+) (.+)/s.exec(paid?.invoice_payload ?? '') ?? [];
    if (paid) reply(wait ? `Оплата получена. Готовим: ${words}. Заберите через ${wait} минут` : 'Оплата получена, спасибо! Ждём вас');
    if (!sent) return;
    // "2 19:00" gives two guests, hence "двоих", at 19:00. Data in any other form get no reply.
    const [, guests, time] = /^([1-6]) (\d\d:00)$/.exec(sent.data) ?? [];
    if (guests) reply(`Столик на ${GUESTS[Number(guests) - 1]} ждёт вас сегодня в ${time}`);
  });
}

export function openCafe(service: Service): void {
  cafe(service);
  answers(service);
}
