/*
 * Confirms and makes a Premium purchase, for the user or as a gift. The text that `agree` returns
 * is passed to `buyPlan` as the message, so the confirmation has to come first. After the payment
 * only a purchase for oneself changes the stored account.
 */
import { fullDate } from '#common/format';
import { LENGTHS } from '#common/limits';
import { coins } from '#common/money';
import type { PremiumPlan, User } from '#common/types';
import { celebrate } from '#components/celebrate';
import { buy } from '#components/pay';
import { keepMe } from '#core/account/me';
import { state } from '#core/state';
import { confirmDlg, modal } from '#kit/dialog';
import { $, html } from '#kit/html';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { notePurchase } from './ownpurchase';

/** Asks for confirmation. Returns the message for a gift, an empty text for the user's own subscription, or null for "no". */
export async function agree({ title, price }: PremiumPlan, friend?: User): Promise<string | null> {
  const text = `${title} за ${coins(price)}`;
  // An empty text means yes here although it is falsy, so callers must compare with null.
  if (!friend) return (await confirmDlg('Подключить Premium?', text, 'Оплатить')) ? '' : null;
  return modal({
    title: `Premium в подарок: ${friend.name}`,
    text,
    html: html`<label class="field"><input placeholder=" " maxlength="${LENGTHS.caption}"><span class="field-name">Подпись к подарку</span></label>`,
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Подарить', cls: 'primary', collect: (dialog) => $<HTMLInputElement>('input', dialog)!.value.trim() },
    ],
  });
}

/** Buys a subscription for the user or a friend. */
export async function buyPlan(plan: PremiumPlan, message: string, friend?: User): Promise<void> {
  // Noted before the request and again when it ends, since the frame about the purchase may arrive
  // on either side of the answer. With the first note alone, a payment that takes 6 seconds would
  // outlast the 5000 ms. The second note is also made after a refusal.
  notePurchase();
  // `gift_to` appears only for a friend; spreading undefined adds no field.
  const order = { plan: plan.key, message, ...(friend && { gift_to: friend.id }) };
  const { until } = await buy<{ until: number }>('/api/premium/buy', plan, order).finally(notePurchase);
  haptic(40);
  // `until` is the new end of the subscription, so the page needn't fetch the user again.
  if (!friend && state.me) keepMe({ ...state.me, premium: true, premium_until: until });
  celebrate('⭐', true);
  toast(friend ? `Premium подарен — ${friend.name}` : `Premium активен до ${fullDate(until)}`);
}
