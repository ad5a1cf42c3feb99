/*
 * Creates invoices for bots and tells a bot when one is paid. An invoice row with a `message_id`
 * belongs to a chat message, and its payment arrives as the `invoice paid` event; a row without
 * one is a link, paid through `payLink`. Both paths end in `tellPaid`, which queues the update.
 * `passPayments` must have run for the first path to work.
 */
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import { levelOf, PAYING_LEVEL } from '../boosts/levels';
import { turnedTo } from '../bots/audience';
import { mayWrite } from '../chats/access';
import { privateChat } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import { payBot } from '../invoices';
import type { Draft } from '../messages/posting';
import { say } from '../messages/saying';
import type { UserRow } from '../people/tables';
import { kopecks } from '../wallet/books';
import type { BotCall } from './call';
import { keyboardFrom } from './keyboards';
import { tellBot } from './queue';
import { chatFrom, chatOf, messageOf, personOf } from './records';
import { anyNumber, numberOf, textOf } from './values';

/** Invoices of people's bots, as messages or as links that anybody can pay. */

export interface BotInvoiceRow {
  /** The last part of the link. */
  slug: string;
  bot_id: number;
  /** The message with the invoice. Undefined for a link. */
  message_id?: number;
  /** In rubles. */
  amount: number;
  title: string;
  description: string;
  /** Sent to the bot with the payment. Nobody else sees it. */
  payload: string;
}

/**
 * Adds the table to the shared `Tables` type, so that database calls naming `bot_invoices` know
 * its row.
 */
declare module '../base/database' {
  interface Tables {
    bot_invoices: BotInvoiceRow;
  }
}

/**
 * The cascades remove an invoice together with its bot or its message. The partial index holds
 * only invoices with a message, which `passPayments` looks up by `message_id`.
 */
export const INVOICES = `CREATE TABLE bot_invoices (
  slug TEXT PRIMARY KEY,
  bot_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
  message_id INTEGER REFERENCES messages ON DELETE CASCADE,
  amount REAL NOT NULL,
  title TEXT NOT NULL,
  description TEXT NOT NULL,
  payload TEXT NOT NULL
) WITHOUT ROWID;
CREATE INDEX bot_invoices_by_message ON bot_invoices (message_id) WHERE message_id IS NOT NULL;`;

/** Reads an invoice from a call. */
function invoiceFrom({ service, bot, params }: BotCall): Omit<BotInvoiceRow, 'slug'> {
  if (levelOf(service, { type: 'bot', id: bot.id }) < PAYING_LEVEL)
    refuse(403, 'Принимать оплату бот может со второго уровня: за него голосуют в его профиле');
  // Goes through kopecks and back to rubles: 149.5 becomes 14950, then 149.5 again.
  const amount = kopecks(numberOf(params.amount), 'Сумма') / 100;
  return {
    bot_id: bot.id,
    amount,
    title: check.text(params.title, 'Название', 100, 1),
    description: check.text(params.description, 'Описание', 500),
    payload: check.text(textOf(params.payload), 'payload', 1000),
  };
}

function sendInvoice(call: BotCall): unknown {
  const { service, bot, params } = call;
  const { chat, member } = chatFrom(service, bot, params.chat_id);
  // This method calls `say` directly instead of asking the route as `send` does, so it checks the
  // right to write itself. The result is the topic to post in.
  const topic_id = mayWrite(service, chat, member, anyNumber(params.message_thread_id));
  const invoice = invoiceFrom(call);
  const { title, description, amount } = invoice;
  // Only an object with a `url` gives a picture; a plain text here leads to undefined.
  const photo = (params.photo as Body | undefined)?.url as string | undefined;
  // The payload is left out on purpose of the message, since its media can be seen in the chat.
  const draft: Draft = {
    chat_id: chat.id,
    sender_id: bot.id,
    topic_id,
    type: 'invoice',
    media: { title, description, amount, photo, status: 'pending' },
    reply_markup: keyboardFrom(params),
  };
  const message = say(service, { chat, member }, draft);
  // Comes after `say` because the row needs the message's id. Without this row, `passPayments`
  // would find nothing and the bot wouldn't hear of the payment.
  service.db.add('bot_invoices', { ...invoice, slug: secret(15), message_id: message.id });
  return messageOf(service, message, bot);
}

/** Creates an invoice link and returns its address. */
export const invoiceLink = ({ db, url }: Service, invoice: Omit<BotInvoiceRow, 'slug'>): string =>
  `${url}/invoice/${db.add('bot_invoices', { ...invoice, slug: secret(15) }).slug}`;

export const paymentMethods: Record<string, (call: BotCall) => unknown> = {
  sendInvoice,
  // `invoiceFrom` sets no `message_id`, and that absence is what makes the row a link.
  createInvoiceLink: (call) => invoiceLink(call.service, invoiceFrom(call)),
};

/** The invoice behind a link, and its bot. */
export function linkedInvoice({ db }: Service, slug: string): { invoice: BotInvoiceRow; bot: UserRow } {
  const invoice = db.get('bot_invoices', slug);
  const bot = db.get('users', invoice?.bot_id);
  // An invoice with a message can't be opened as a link, even with its right slug. An unknown slug
  // and a bot that is gone get the same answer.
  return invoice && !invoice.message_id && bot && !bot.gone ? { invoice, bot } : refuse(404, 'Такого счёта нет');
}

/** Pays the invoice behind a link, and tells the bot. */
export function payLink(service: Service, slug: string, buyer: UserRow, mark?: unknown): void {
  const { invoice, bot } = linkedInvoice(service, slug);
  // Payment comes first: if it throws, the bot isn't told. The row isn't changed here, so the same
  // link can be paid again.
  payBot(service, buyer, bot, invoice, { mark });
  // A link belongs to no chat, so the update names the private chat of buyer and bot.
  tellPaid(service, invoice, buyer, privateChat(service, buyer.id, bot.id));
}

function tellPaid(service: Service, { bot_id, amount, payload }: BotInvoiceRow, buyer: UserRow, chat: ChatRow): void {
  const bot = service.db.get('users', bot_id) as UserRow;
  // A payment counts as a message to the bot, so that the bot can write to the buyer.
  turnedTo(service, bot, buyer.id);
  // `successful_payment` makes `tellBot` mark the update as paid, which exempts it from the limits
  // on age and number. `message_id` is 0 because no stored message stands behind the update. The
  // total is in rubles, not kopecks.
  tellBot(service, bot, {
    message: {
      message_id: 0,
      chat: chatOf(service, chat, bot),
      from: personOf(service, buyer),
      date: Math.floor(Date.now() / 1000),
      successful_payment: { currency: 'RUB', total_amount: amount, invoice_payload: payload },
    },
  });
}

export function passPayments(service: Service): void {
  const { db, events } = service;
  events.on('invoice paid', ({ message, buyer }) => {
    const invoice = db.one<BotInvoiceRow>`SELECT * FROM bot_invoices WHERE message_id = ${message.id}`;
    // Paid messages without a row in this table are passed over.
    if (invoice) tellPaid(service, invoice, buyer, db.get('chats', message.chat_id) as ChatRow);
  });
}
