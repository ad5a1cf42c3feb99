import type { InvoiceMedia } from '../../www/app/core/types';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { seenMessage } from '../chats/access';
import { changeMedia } from '../messages/posting';
import { book } from '../wallet/books';
import { COFFEE, CUP } from './coffee';
import cup from './cup.svg?raw';

/** Bots ask for money, and people pay. An invoice is the message that carries it. */

const PICTURE = { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'max-age=86400' };

function start(service: Service): void {
  const { routes } = service;

  routes.open(`GET ${CUP}`, ({ response }) => void response.writeHead(200, PICTURE).end(cup));

  routes.keyed('POST /api/invoices/:id/pay', ({ me, id }) => {
    const { message, member } = seenMessage(service, id, me);
    const { type, sender_id } = message;
    if (type !== 'invoice' || !member) refuse(404, 'Счёт не найден');
    if (sender_id === me.id) refuse(403, 'Это ваш собственный счёт');
    const { amount = 0, title: comment, status } = message.media as InvoiceMedia;
    if (status === 'paid') refuse(400, 'Счёт уже оплачен');
    if (status === 'refunded') refuse(400, 'Этот счёт больше не действует');
    const kopecks = Math.round(amount * 100);
    book(service, [
      { account: me.id, amount: -kopecks, kind: 'bot_payment', other_id: sender_id, comment },
      // The bots that come along belong to the service.
      { account: 'sales', amount: kopecks, kind: 'bot_payment', other_id: me.id, comment },
    ]);
    changeMedia(service, id, { status: 'paid' });
  });
}

export default {
  needs: ['bots', 'wallet'],
  start,
  kinds: { invoice: { show: (_, { id, media }) => ({ ...media, invoice_id: id }) } },
  bots: [COFFEE],
  talks: [{ file: 'coffee', type: 'private', who: 'anya coffee_bot' }],
  notes: {
    // "paid 520 Капучино × 2"
    invoice: (_, value) => {
      const [status, amount, ...title] = value.split(' ');
      return ['invoice', { status, amount: Number(amount), title: title.join(' ') }];
    },
  },
} satisfies Area;
