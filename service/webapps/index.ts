import type { Area, Service } from '../base/service';
import { invoiceLink } from '../botapi/payments';
import { settingsOf } from '../bots/mine';
import { CAFE, openCafe } from './cafe';
import { invoiceLinks } from './invoicelinks';
import { opening } from './opening';
import { PAGE_SCRIPT } from './script';
import { steps } from './tables';

/** Mini-apps: pages of bots that open inside the application. */
function start(service: Service): void {
  const { routes, url } = service;

  const script = { 'Content-Type': 'text/javascript; charset=utf-8', 'Cache-Control': 'max-age=3600' };
  routes.open('GET /js/web-app.js', ({ response }) => void response.writeHead(200, script).end(PAGE_SCRIPT));

  openCafe(service);
  invoiceLinks(service);

  opening(service, (address, site) => {
    // The page must be reached by the same address as the client.
    if (address.startsWith(`${url}/`)) return site + address.slice(url.length);
    return address.startsWith('/') ? site + CAFE + address : address;
  });
}

export default {
  needs: ['botapi'],
  steps,
  start,
  seed: (seed) => {
    const menu = { type: 'web_app', text: 'Меню', web_app: { url: '/' } } as const;
    seed.service.db.change('own_bots', settingsOf(seed.service, seed.user('coffee_bot')), { menu });
  },
  notes: {
    // A button that opens the bot's mini-app.
    app: (_, text) => ['text', undefined, { reply_markup: { inline_keyboard: [[{ text, web_app: { url: '/' } }]] } }],
    // "890 Зёрна": a button with an invoice link.
    pay: (seed, value) => {
      const [, amount, title] = /^(\d+) (.+)/.exec(value) as RegExpExecArray;
      const bot_id = seed.user('coffee_bot').id;
      const url = invoiceLink(seed.service, { bot_id, title, amount: Number(amount), description: '', payload: '' });
      return ['text', undefined, { reply_markup: { inline_keyboard: [[{ text: `Оплатить ${amount} ₽`, url }]] } }];
    },
  },
} satisfies Area;
