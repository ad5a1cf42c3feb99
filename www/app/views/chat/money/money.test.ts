/*
 * Draws the bubbles of money messages and checks their wording and their buttons, for the sender
 * as well as for the receiver. Each row of the table gives the side, the message fields, a pattern
 * for the text and the expected button labels. `draw` builds a view, a message and a frame from
 * them, runs the body that belongs to the message type and reads the result back from the DOM.
 */
import { expect, test } from 'vitest';
import type { Message, MessageType, User } from '#common/types';
import { $$, h, html } from '#kit/html';
import { type Body, frameOf } from '../bubbles/frame';
import { ChatView } from '../view';
import { chatSale, importRequest } from './offers';
import { gift, invoice, transfer } from './paid';

const lena: User = { id: 2, name: 'Лена' };
/**
 * An hour to either side of now keeps the two expiry rows far from the moment at which the test
 * runs.
 */
const hour = 3_600_000;
/**
 * The keys are message types: `draw` picks the body by `type`, and its parameter admits no type
 * without an entry here.
 */
const BODIES = { transfer, gift, invoice, chat_sale: chatSale, import_req: importRequest };

/** The text of a bubble without its time, and its buttons. */
function draw(own: boolean, fields: Partial<Message> & { type: keyof typeof BODIES }): { text: string; buttons: string } {
  const view = new ChatView({ id: 7, type: 'private', title: 'Лена', member: true });
  const message: Message = { id: 1, chat_id: 7, sender: lena, created_at: 0, ...fields };
  // The lookup yields a union of bodies that each want their own message type, so the call needs
  // the cast.
  const { content } = (BODIES[fields.type] as Body<MessageType>)(frameOf(view, message, own));
  const bubble = h(html`<div>${content}</div>`);
  // The meta line stands at the end of a bubble and would break the patterns that end in `$`.
  for (const meta of $$('.meta', bubble)) meta.remove();
  // `\s` matches no-break spaces too, so the patterns can be written with ordinary ones.
  const plain = (text: string | null) => (text ?? '').replace(/\s+/g, ' ').trim();
  return {
    text: plain(bubble.textContent),
    buttons: $$('button', bubble)
      .map(({ textContent }) => plain(textContent))
      .join(),
  };
}

/**
 * With neither `status` nor `expires_at` the offer is open; the rows add what they are about.
 */
const sale = { title: 'Дача', members: 21, price: 900 };

// Words of neighbouring elements run together, as in "Вы перевели2 340 ₽", because `textContent`
// puts nothing between elements.
test.each<[own: boolean, fields: Parameters<typeof draw>[1], text: RegExp, buttons: string]>([
  [true, { type: 'transfer', media: { amount: 2340 }, text: '**Чай**' }, /^Вы перевели2 340 ₽\*\*Чай\*\*$/, ''],
  [false, { type: 'transfer', media: { amount: 1 } }, /^Перевод вам1 ₽$/, ''],
  [false, { type: 'transfer', media: { amount: 5, donate: true } }, /^Поддержка · 5 ₽$/, ''],
  [true, { type: 'gift', media: { emoji: '🌹', price: 15, anonymous: true } }, /Подарок ?Вы подарили · анонимно.*15$/, ''],
  [false, { type: 'gift', media: { name: 'Маяк', serial: 12 } }, /#12.*МаякПодарок для вас$/, ''],
  [false, { type: 'invoice', media: { title: 'Чай', amount: 50 } }, /^Чай.*50 ₽/, 'Оплатить 50 ₽'],
  [true, { type: 'invoice', media: { title: 'Чай', amount: 50 } }, /^Чай/, ''],
  [false, { type: 'invoice', media: { amount: 50 }, reply_markup: { inline_keyboard: [[{ text: 'Да', pay: true }]] } }, /50 ₽$/, ''],
  [false, { type: 'invoice', media: { amount: 50, status: 'paid' } }, /Оплачено$/, ''],
  [false, { type: 'invoice', media: { amount: 50, status: 'refunded' } }, /Возврат$/, ''],
  [false, { type: 'chat_sale', media: sale }, /Группа · 21 участник.*сразу после оплаты$/, 'Отклонить,Купить'],
  [true, { type: 'chat_sale', media: { ...sale, kind: 'channel' } }, /^👑 Вы предлагаете купить.*Канал/, 'Отменить предложение'],
  [
    false,
    { type: 'chat_sale', media: { ...sale, expires_at: Date.now() + hour } },
    /оплаты · действует до \d+ \S+, \d\d:\d\d$/,
    'Отклонить,Купить',
  ],
  [false, { type: 'chat_sale', media: { ...sale, expires_at: Date.now() - hour } }, /Срок истёк$/, ''],
  [false, { type: 'chat_sale', media: { ...sale, status: 'done' } }, /Продано$/, ''],
  [
    false,
    { type: 'import_req', media: { source: 'telegram', count: 1200 } },
    /Лена хочет.*из Telegram.*1 200 сообщ\. /,
    'Отклонить,Подтвердить',
  ],
  [true, { type: 'import_req', media: { media: 3, status: 'odd' } }, /из WhatsApp.*3 файла/, 'Отменить'],
  [true, { type: 'import_req', media: { status: 'done' } }, /История перенесена$/, ''],
])('own: %s, %o', (own, fields, text, buttons) => {
  const drawn = draw(own, fields);
  expect(drawn.text).toMatch(text);
  expect(drawn.buttons).toBe(buttons);
});
