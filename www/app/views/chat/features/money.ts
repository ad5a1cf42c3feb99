/*
 * Draws transfers, gifts, invoices, chat sales and history imports, and handles the buttons on
 * them. The drawing code and the answers sit behind dynamic imports, and `later` turns such a
 * loader into a body the bubble table can hold. Paying goes through `busy` to a screen, while
 * refusing and withdrawing go to the answers module.
 */
import type { Message } from '#common/types';
import { busy } from '#kit/actions';
import { buyChatSale, payInvoice } from '#screens';
import type { Body } from '../bubbles/frame';
import type { Feature } from '../feature';
import { later } from '../list/later';

/** Transfers, invoices and offers. Their state changes on the service alone. */
const paid = () => import('../money/paid');
/**
 * Two bodies use this loader, and the module is still evaluated once, as repeated imports of one
 * path share it.
 */
const offers = () => import('../money/offers');
const answers = () => import('../money/answers');

export const transfer: Body<'transfer'> = later(async () => (await paid()).transfer);
export const gift: Body<'gift'> = later(async () => (await paid()).gift);
export const invoice: Body<'invoice'> = later(async () => (await paid()).invoice);
export const chat_sale: Body<'chat_sale'> = later(async () => (await offers()).chatSale);
export const import_req: Body<'import_req'> = later(async () => (await offers()).importRequest);

export const feature: Feature = {
  messageActs: {
    // A message without `media` passes id 0 and an empty object instead of throwing here.
    payInvoice: (_, { media }: Message<'invoice'>, button) => busy(button, () => payInvoice(media?.invoice_id ?? 0, media ?? {})),
    buyChat: (_, { media }: Message<'chat_sale'>, button) => busy(button, () => buyChatSale(media?.sale_id ?? 0, media ?? {})),
    // Refusing and withdrawing a sale both end in `endSale`. What differs here is the question it
    // is given.
    refuseChat: async (_, message: Message<'chat_sale'>) => (await answers()).endSale(message, 'Отклонить предложение?'),
    withdrawChat: async (_, message: Message<'chat_sale'>) => (await answers()).endSale(message, 'Отменить продажу?'),
    takeHistory: async (_, message: Message<'import_req'>) => (await answers()).takeHistory(message),
    // Imports follow the same pattern, with `endImport` for both sides.
    refuseHistory: async (_, message: Message<'import_req'>) => (await answers()).endImport(message, 'Отклонить перенос истории?'),
    withdrawHistory: async (_, message: Message<'import_req'>) => (await answers()).endImport(message, 'Отменить перенос?'),
  },
};
