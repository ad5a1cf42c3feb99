/*
 * Walks the owner through offering a chat for sale: pick a buyer, fill in the price, term and
 * comment, send the offer, then optionally open the conversation it went to. Leaving the picker or
 * the dialog ends the flow with nothing reported to the caller. The request is made inside the
 * dialog's send step, and `talk` carries the conversation's id from there to the last question.
 * While the price is typed, proceeds() keeps the seller's share up to date.
 */
import { kindName } from '#common/chats/kindname';
import { quoted } from '#common/format';
import { LEAST_OFFER, LENGTHS } from '#common/limits';
import { coins, fmt, rublesOf } from '#common/money';
import type { Chat } from '#common/types';
import { pickUsers } from '#components/pickers';
import { ApiError, api } from '#core/api';
import { resender } from '#core/net/resend';
import { state } from '#core/state';
import { confirmDlg, modal } from '#kit/dialog';
import { field, selectField } from '#kit/form';
import { $, $$, html } from '#kit/html';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openChat } from '#screens';

/** How long an offer is valid, in hours. */
const PERIODS: [hours: string, label: string][] = [
  ['24', '1 день'],
  ['72', '3 дня'],
  ['168', '7 дней'],
  ['336', '14 дней'],
];

/** The seller's share of a price, in words. Like the service, it rounds to kopecks. */
export function proceeds(price: number, fee: number): string {
  // Written as a negated comparison so that NaN, from a price that can't be read, gives the dash
  // as well as zero and negative numbers do.
  if (!(price > 0)) return '—';
  // Counts in whole kopecks and rounds the fee, not the share. With a price of 99.99 and a fee of
  // 5%, 9999 kopecks give a fee of 499.95, rounded to 500, which leaves 9499, or 94.99 roubles.
  const kopecks = Math.round(price * 100);
  return `${coins((kopecks - Math.round((kopecks * fee) / 100)) / 100)} (комиссия ${fmt(fee)}%)`;
}

interface Offer {
  price: number;
  hours: number;
  comment: string;
}

/** Sends somebody an offer to buy the chat. It arrives as a message with buttons. */
export async function sell(chat: Chat, fee: number, onOffered: () => void): Promise<void> {
  // A picker closed without a choice gives no list, so the empty array stands in and `buyer` is
  // undefined.
  const [buyer] = (await pickUsers({ title: 'Кому продать', multiple: false, exclude: [state.me?.id ?? 0], onlyPeople: true })) ?? [];
  if (!buyer) return;
  const { name, id: user_id } = buyer;
  // Made once for the whole dialog, outside send(), so that another press after a failure goes
  // through the same resender as the attempt before it.
  const resend = resender();
  let talk = 0;
  // Not awaited yet: the price listener below has to be attached while the dialog is open.
  const asked = modal<Offer>({
    title: `Продать ${quoted(chat.title)}`,
    text: `Покупатель: ${name}. После продажи вы и ваши администраторы станете обычными участниками.`,
    html: html`
      ${field('price', 'Цена, ₽', { inputmode: 'decimal' })}
      <p class="own-gets">Вы получите: <b>—</b></p>
      ${selectField('hours', 'Предложение действует', PERIODS, '72')}
      ${field('comment', 'Комментарий (необязательно)', { max: LENGTHS.offer })}`,
    buttons: [
      { label: 'Отмена', value: null },
      {
        label: 'Отправить предложение',
        cls: 'primary',
        collect(dialog) {
          const value = (field: string) => $<HTMLInputElement>(`[name="${field}"]`, dialog)!.value;
          return { price: rublesOf(value('price')), hours: Number(value('hours')), comment: value('comment').trim() };
        },
        async send(offer) {
          // The negated form also refuses NaN, which a plain `<` would let through.
          if (!(offer.price >= LEAST_OFFER)) throw new ApiError(`Цена — от ${LEAST_OFFER} ₽`);
          const path = `/api/chats/${chat.id}/ownership`;
          talk = (await resend(offer, (key) => api.post<{ chat_id: number }>(path, { user_id, ...offer, fee, key }))).chat_id;
        },
      },
    ],
  });
  // Takes the last match, as other dialogs with a price field may be in the document. The lookup
  // must follow modal(), which creates the field.
  const price = $$<HTMLInputElement>('.modal [name="price"]').at(-1)!;
  price.addEventListener('input', () => {
    $('.own-gets > b', price.closest('.modal')!)!.textContent = proceeds(rublesOf(price.value), fee);
  });
  const offer = await asked;
  if (!offer) return;
  haptic(20);
  toast(`Предложение отправлено: ${name}`);
  // Runs before the next question, so the page behind is refreshed whatever the user answers
  // there.
  onOffered();
  const text = `${name} получит карточку в личных сообщениях и сможет купить ${kindName(chat).whom} за ${coins(offer.price)}.`;
  if (await confirmDlg('Предложение отправлено', text, 'Открыть чат')) await openChat(talk);
}
