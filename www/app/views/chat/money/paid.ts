/*
 * Draws the bubbles of money and gifts that are sent, and of invoices. Transfers and gifts are
 * already settled, so they have no buttons and end with the caption through `plainEnding`. An
 * invoice has a status of its own: it shows either a final label or, to the receiver, a pay
 * button, and it closes with the bare meta line.
 */
import { coins, fmt } from '#common/money';
import type { InvoiceMedia, Message } from '#common/types';
import { giftCard } from '#components/gift';
import { mediaUrl } from '#core/address';
import { animEmoji } from '#kit/emoji';
import { html } from '#kit/html';
import type { Body } from '../bubbles/frame';
import { metaHtml } from '../bubbles/meta';
import { mark, plainEnding, stateHtml } from './parts';

/** A transfer between two people. */
export const transfer: Body<'transfer'> = (frame) => {
  const { message, own, sender, head } = frame;
  const { amount, donate, target = '' } = message.media ?? {};
  // `donate` is tested before `own`, so both sides read the same label for a donation.
  const label = donate ? `Поддержка · ${target}` : own ? 'Вы перевели' : 'Перевод вам';
  return {
    content: html`${sender}${head}
      <div class="m-card">${mark(donate ? 'heart' : 'send')}<span class="grow">${label}<b class="money-sum">${coins(amount)}</b></span></div>${plainEnding(frame)}`,
  };
};

export const gift: Body<'gift'> = (frame) => {
  const { message, own, sender, head } = frame;
  const media = message.media ?? {};
  const { name, price, serial, anonymous } = media;
  // A premium gift is drawn with the legendary tier. The change goes into a copy, which leaves the
  // media of the message as it was.
  const shown = media.gift === 'premium' ? { ...media, tier: 'legendary' as const } : media;
  // Name and price are switched off on the card because they stand beside it. Serial 12 gives the
  // ribbon "#12"; 0 or none gives no ribbon.
  const card = giftCard(shown, { size: 104, cls: 'chat', name: false, price: false, ribbon: serial ? `#${serial}` : undefined });
  return {
    content: html`${sender}${head}
      <div class="money-gift">${card}<span class="grow">
        <b>${name || 'Подарок'}</b><small>${own ? 'Вы подарили' : 'Подарок для вас'}${anonymous && ' · анонимно'}</small>
        ${!!price && html`<span class="money-cost">${animEmoji('💰', 14)}${fmt(price)}</span>`}
      </span></div>${plainEnding(frame)}`,
  };
};

/**
 * "pending" is absent on purpose of the lookup: an invoice that waits for payment has no label.
 */
const STATES: Record<string, [label: string, done?: boolean] | undefined> = { paid: ['Оплачено', true], refunded: ['Возврат'] };

/** The bot may have added a pay button of its own below the message. */
const hasPayKey = ({ reply_markup }: Message): boolean => !!reply_markup?.inline_keyboard?.flat().some(({ pay }) => pay);

/**
 * A missing status counts as pending here. The button also gives way to a pay key in the message's
 * own keyboard, so that there are not two.
 */
const canBePaid = (message: Message, own: boolean, { status = 'pending' }: InvoiceMedia): boolean =>
  status === 'pending' && !own && !hasPayKey(message);

export const invoice: Body<'invoice'> = ({ view, message, own, sender, head }) => {
  const media = message.media ?? {};
  const { title, description, photo, amount, status = '' } = media;
  // An unlisted status gives no label, and unless it is "pending" or missing, `canBePaid` refuses
  // the button too.
  const state = Object.hasOwn(STATES, status) && STATES[status];
  return {
    content: html`${sender}${head}
      <div class="money">
        ${photo && html`<img class="photo" src="${mediaUrl(photo)}" alt="" loading="lazy" decoding="async">`}
        <h4 aria-level="2">${title}</h4>${description && html`<p>${description}</p>`}
        <div class="line"><b class="money-sum">${coins(amount)}</b>${state && stateHtml(...state)}</div>
        ${canBePaid(message, own, media) && html`<button type="button" class="btn primary" data-act="payInvoice">Оплатить ${coins(amount)}</button>`}
      </div>${metaHtml(view, message, own)}`,
  };
};
