/*
 * Asks for a price in a dialog and passes it on only if it is at least one ruble. The fee is
 * fetched first because the dialog's text states it, so a failed request rejects before anything
 * is shown.
 */
import { fmt, rublesOf } from '#common/money';
import { api } from '#core/api';
import { modal } from '#kit/dialog';
import { $, html } from '#kit/html';
import { toast } from '#kit/toast';

/** Asks the author for the price of photos and videos, in rubles; null when the dialog is closed. */
export async function askPrice(inChannel: boolean): Promise<number | null> {
  const { fee } = await api.get<{ fee: number }>('/api/paid/terms');
  const price = await modal<number>({
    title: 'Платная публикация',
    text: `${inChannel ? 'Подписчики увидят размытую обложку и смогут' : 'Собеседник увидит размытую обложку и сможет'} открыть медиа за рубли. Деньги поступят вам (комиссия платформы ${fmt(fee)}%).`,
    html: html`<label class="field"><input inputmode="decimal" placeholder=" " autocomplete="off" value="10"><span class="field-name">Цена, ₽</span></label>`,
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Далее', cls: 'primary', collect: (dialog) => rublesOf($<HTMLInputElement>('input', dialog)!.value) },
    ],
  });
  // Closing the dialog and entering 0 both end without a word. A price such as 0.5 gets the toast
  // and also yields null, so callers needn't tell these cases apart.
  if (price === null || price === 0) return null;
  if (price >= 1) return price;
  toast('Минимальная цена — 1 ₽');
  return null;
}
