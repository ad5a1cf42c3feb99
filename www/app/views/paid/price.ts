/*
 * Asks for a channel's monthly price and saves it. The fee is fetched first, because the dialog
 * tells the owner what share is left, and the same fee is sent back with the price, so the request
 * carries the terms that were shown. The dialog can end in null, NaN or a number, and only a
 * number is saved.
 */
import { coins, fmt, rublesOf } from '#common/money';
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { setInChat } from '#core/chats/setinchat';
import { showError } from '#kit/actions';
import { modal } from '#kit/dialog';
import { $, html } from '#kit/html';
import { toast } from '#kit/toast';

/**
 * Ends in mid-sentence: the dialog adds the share, such as 88% for a fee of 12.
 */
const TEXT =
  'Укажите цену подписки в месяц. Читать публикации смогут только подписчики. Текущие подписчики получат месяц бесплатно. Вы получаете';

export async function setChannelPrice({ id, sub_price }: Chat): Promise<void> {
  const { fee } = await api.get<{ fee: number }>('/api/paid/terms');
  const price = await modal<number>({
    title: 'Платная подписка',
    text: `${TEXT} ${fmt(100 - fee)}% от оплаты в начале каждого месяца.`,
    html: html`<label class="field"><input inputmode="decimal" placeholder=" " autocomplete="off" value="${fmt(sub_price || 99)}"><span class="field-name">Цена в месяц, ₽ (0 — бесплатно)</span></label>`,
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Сохранить', cls: 'primary', collect: (dialog) => rublesOf($<HTMLInputElement>('input', dialog)!.value) },
    ],
  });
  // Compared with null, since 0 is a valid choice that makes the channel free.
  if (price === null) return;
  // An invalid price must not count as 0: the channel would be free.
  if (Number.isNaN(price)) return void toast('Введите цену числом');
  try {
    // The answer for a free channel has no `sub_price`.
    const ask = async () => ({ sub_price: 0, ...(await api.post<Chat>(`/api/chats/${id}/subprice`, { price, fee })) });
    // The request is passed as a function, so setInChat starts it. In its result the 0 comes
    // before the spread, and a `sub_price` in the answer overrides it.
    await setInChat(id, 'sub_price', price, ask);
    toast(price > 0 ? `Подписка: ${coins(price)} в месяц` : 'Канал снова бесплатный');
  } catch (error) {
    showError(error);
  }
}
