/*
 * Lets a person pay an invoice that arrived as a message and keeps the payment state in that
 * message's media. The pay route finds the message for the caller, checks its state, hands the
 * sale to the wallet, marks the media as paid and then announces it with an event. The displayed
 * card and the sale both build their offer with the same function, so the mark shown and the offer
 * sold come from the same fields.
 */
import type { InvoiceMedia } from '#common/types';
import { needUnbanned } from '../auth/sessions';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { seenMessage } from '../messages/access';
import { numberNow } from '../messages/moving';
import { changeMedia } from '../messages/posting';
import type { MessageRow } from '../messages/tables';
import type { UserRow } from '../people/tables';
import { type Order, sell } from '../wallet/deals';
import { markOf, type Offer } from '../wallet/offers';
import { COFFEE, CUP } from './coffee';
import cup from './cup.svg?raw';

/** Invoices of bots. An invoice is a message. */

declare module '../base/service' {
  interface Happenings {
    /** Somebody has paid an invoice. */
    'invoice paid': { message: MessageRow; buyer: UserRow };
  }
}

/**
 * A missing amount becomes a price of 0. Title, description and photo are part of the offer, so a
 * change in which fields go in here affects both the displayed mark and the sale.
 */
export const invoiceOffer = ({ amount = 0, title, description, photo }: InvoiceMedia): Offer => ({
  price: amount,
  what: { title, description, photo },
});

/** Pays a bot. The money goes to its owner, or to the service for its own bots. */
export function payBot(
  service: Service,
  buyer: UserRow,
  bot: UserRow | undefined,
  invoice: InvoiceMedia,
  seen: Pick<Order, 'mark' | 'card'>,
): void {
  if (bot?.gone) refuse(400, 'Этого бота удалили: платить больше некому');
  needUnbanned(service.db, bot?.id);
  const { title, amount: price = 0 } = invoice;
  // Without a bot, `seller` and `other` stay undefined and the thing sold is named "bot 0".
  const order = { buyer: buyer.id, seller: bot?.owner_id, other: bot?.id, kind: 'bot_payment' } as const;
  sell(service, { ...order, thing: `bot ${bot?.id ?? 0}`, title, price, offer: invoiceOffer(invoice), ...seen });
}

const PICTURE = { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'max-age=86400' };

function start(service: Service): void {
  const { db, events, routes } = service;
  routes.renumber('/api/invoices/', (id) => numberNow(service, id));

  routes.open(`GET ${CUP}`, ({ response }) => void response.writeHead(200, PICTURE).end(cup));

  routes.keyed('POST /api/invoices/:id/pay', ({ me, id, body }) => {
    const { message, member } = seenMessage(service, id, me);
    const { type, sender_id } = message;
    if (type !== 'invoice' || !member) refuse(404, 'Счёт не найден');
    // The sender can't pay, so an invoice never moves money from a person to themselves through
    // this route.
    if (sender_id === me.id) refuse(403, 'Это ваш собственный счёт');
    const invoice = message.media as InvoiceMedia;
    const { status } = invoice;
    if (status === 'paid') refuse(400, 'Счёт уже оплачен');
    if (status === 'refunded') refuse(400, 'Этот счёт больше не действует');
    // This comes before the status change: if the payment is refused, the exception leaves the
    // invoice as it was and it can be tried again.
    payBot(service, me, db.get('users', sender_id), invoice, { mark: body.mark, card: message });
    changeMedia(service, id, { status: 'paid' });
    events.tell('invoice paid', { message, buyer: me });
  });
}

export default {
  needs: ['bots', 'wallet'],
  start,
  kinds: { invoice: { show: (_, { id, media }) => ({ ...media, invoice_id: id, mark: markOf(invoiceOffer(media as InvoiceMedia)) }) } },
  bots: [COFFEE],
  talks: [{ file: 'coffee', type: 'private', who: 'anya coffee_bot' }],
  notes: {
    // As in "paid 520 Капучино × 2".
    invoice: (_, value) => {
      // The title may contain spaces, so what is left after the first two words is joined again:
      // the example gives "paid", 520 and "Капучино × 2".
      const [status, amount, ...title] = value.split(' ');
      return ['invoice', { status, amount: Number(amount), title: title.join(' ') }];
    },
  },
} satisfies Area;
