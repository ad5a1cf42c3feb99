/*
 * Draws the bubbles of two requests that the other side has to answer: an offer to sell a chat and
 * a request to import a history. Both bodies look up a final state from the status of the message.
 * While there is none, the bubble carries buttons, which differ for the sender and the receiver;
 * once there is one, its label takes their place. Missing media counts as an empty object, so a
 * bubble is drawn from defaults then.
 */
import { plural } from '#common/format';
import { coins, fmt } from '#common/money';
import type { ChatSaleMedia, ImportMedia } from '#common/types';
import { avatar } from '#kit/avatar';
import { html } from '#kit/html';
import type { Body } from '../bubbles/frame';
import { metaHtml } from '../bubbles/meta';
import { mark, senderOf, stateHtml } from './parts';

/**
 * The order matches the parameters of `stateHtml`, into which a state is spread. Without `done`
 * the label gets no check mark.
 */
type State = [label: string, done?: boolean];

const written = (time: number, options: Intl.DateTimeFormatOptions): string => new Date(time).toLocaleString('ru-RU', options);

const SALES: Record<string, State | undefined> = { done: ['Продано', true], declined: ['Отклонено'], cancelled: ['Отменено'] };

/** Why an offer can't be accepted any more; undefined while it can. */
function saleState({ status = 'pending', expires_at }: ChatSaleMedia): State | undefined {
  // Only a pending offer can expire, so a sold one keeps "Продано" after its deadline. Without
  // `expires_at`, or with 0, the offer has no deadline.
  if (status === 'pending') return expires_at && expires_at < Date.now() ? ['Срок истёк'] : undefined;
  // A plain lookup would also find inherited keys such as "constructor" and return a function
  // instead of a state. A status that is not listed gives undefined, the same as an open offer.
  return Object.hasOwn(SALES, status) ? SALES[status] : undefined;
}

/**
 * Any other kind, the empty default included, is shown as "Группа".
 */
const CHATS: Record<string, string> = { server: 'Сервер', channel: 'Канал' };

/** An offer to buy a chat. */
export const chatSale: Body<'chat_sale'> = ({ view, message, own, sender, head }) => {
  const media = message.media ?? {};
  const { title, avatar: picture, color, chat_id, kind = '', members = 0, messages, price, expires_at } = media;
  const state = saleState(media);
  // Stays undefined without a deadline, and then the clause "действует до" is left out.
  const until = expires_at && written(expires_at, { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' });
  const buttons = own
    ? html`<button type="button" class="btn" data-act="withdrawChat">Отменить предложение</button>`
    : html`<button type="button" class="btn" data-act="refuseChat">Отклонить</button><button type="button" class="btn primary" data-act="buyChat">Купить</button>`;
  // The number of messages is compared with undefined, so a known count of 0 is still shown, while
  // a missing number of members counts as 0.
  return {
    content: html`${sender}${head}
      <div class="money">
        <small>👑 ${own ? 'Вы предлагаете купить' : 'Вам предлагают купить'}</small>
        <div class="money-chat">${avatar({ id: chat_id, title, avatar: picture, color }, 48)}<span class="grow">
          <b class="name">${title}</b><small>${Object.hasOwn(CHATS, kind) ? CHATS[kind] : 'Группа'} · ${plural(members, 'участник', 'участника', 'участников')}${messages !== undefined && ` · ${plural(messages, 'сообщение', 'сообщения', 'сообщений').replace(' ', '\u00A0')}`}</small>
        </span></div>
        ${message.text && html`<p>${message.text}</p>`}
        <div class="line"><b class="money-sum">${coins(price)}</b>${state && stateHtml(...state)}</div>
        ${!state && html`<div class="line">${buttons}</div><small>Прежний владелец и администраторы станут участниками. Права владельца перейдут сразу после оплаты${until && ` · действует до ${until}`}</small>`}
      </div>${metaHtml(view, message, own)}`,
  };
};

const IMPORTS: Record<string, State | undefined> = {
  done: ['История перенесена', true],
  declined: ['Отклонено'],
  cancelled: ['Отменено'],
};

/**
 * Everything but "telegram" reads as WhatsApp, a missing source too.
 */
export const sourceOf = ({ source }: ImportMedia): string => (source === 'telegram' ? 'Telegram' : 'WhatsApp');

/** A request to import the history of this chat from another messenger. */
export const importRequest: Body<'import_req'> = ({ view, message, own, sender, head }) => {
  const media = message.media ?? {};
  // The number of files is called `media` inside the media object, hence the new name.
  const { count, media: files, first, last, status = '' } = media;
  const from = sourceOf(media);
  // False for a status that is not listed, such as "odd", and the buttons stay.
  const state = Object.hasOwn(IMPORTS, status) && IMPORTS[status];
  const day = (time?: number) => (time ? written(time, { day: 'numeric', month: 'short', year: 'numeric' }) : '');
  // Parts without a value drop out before the joining, so no stray dot remains: 1200 messages and
  // 3 files give "1 200 сообщ. · 3 файла", and without files just "1 200 сообщ.". The dates appear
  // only when `first` is known.
  const figures = [`${fmt(count)} сообщ.`, files && plural(files, 'файл', 'файла', 'файлов'), first && `${day(first)} — ${day(last)}`]
    .filter(Boolean)
    .join(' · ');
  const buttons = own
    ? html`<button type="button" class="btn" data-act="withdrawHistory">Отменить</button>`
    : html`<button type="button" class="btn" data-act="refuseHistory">Отклонить</button><button type="button" class="btn primary" data-act="takeHistory">Подтвердить</button>`;
  // The sender's line about waiting goes once there is a state, but the receiver keeps the
  // sentence that says what was asked.
  return {
    content: html`${sender}${head}
      <div class="money">
        <div class="m-card">${mark(media.source === 'telegram' ? 'send' : 'phone')}<span class="grow"><b class="name">${own ? 'Вы переносите историю' : 'Перенос истории'}</b>из ${from}</span></div>
        ${!(own && state) && html`<p>${own ? 'Ждём, пока собеседник подтвердит.' : `${senderOf(message)} хочет перенести вашу переписку из ${from} в этот чат.`}</p>`}
        <small>${figures}</small>
        ${state ? stateHtml(...state) : html`<div class="line">${buttons}</div>`}
      </div>${metaHtml(view, message, own)}`,
  };
};
