/*
 * Opens a sheet for giving a user copies of a gift free of charge. The recipient, the number and
 * the caption come from form fields, while the gift is a choice among cards that `choices` keeps
 * track of. On submit these values go through `pay`, and the sheet closes once that has succeeded.
 */
import { LENGTHS } from '#common/limits';
import type { AdminGift } from '#common/records/admin';
import type { GiftTier } from '#common/types';
import { giftCard } from '#components/gift';
import { pay } from '#components/pay';
import { choices } from '#kit/choices';
import { bindForm, field } from '#kit/form';
import { $, each, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';

/** A limited gift is shown as such, whatever its tier. */
export const tierOf = ({ lim, tier }: Pick<AdminGift, 'lim' | 'tier'>): GiftTier | undefined => (lim ? 'limited' : tier);

/** Gives somebody one or several copies of a gift for free. */
export function grantGift(gifts: readonly AdminGift[], chosen = gifts[0]?.key): void {
  const { el, body, close } = sheet({
    title: 'Выдать подарок',
    full: true,
    body: html`
      <form class="form">
        ${field('username', 'Логин получателя (@username)', { plain: true, max: 64 })}
        <h2 class="section">Подарок</h2>
        <div class="gift-wall adm-four" role="radiogroup" aria-label="Подарок">${each(
          gifts,
          (gift) => html`
            <button type="button" role="radio" data-value="${gift.key}" aria-checked="${gift.key === chosen}" aria-label="${gift.name}">
              ${giftCard({ ...gift, tier: tierOf(gift) }, { size: 46, name: false })}
            </button>`,
        )}</div>
        ${field('count', 'Количество', { value: 1, inputmode: 'numeric', max: 3 })}
        ${field('message', 'Подпись', { max: LENGTHS.caption })}
      </form>`,
    foot: html`<button type="button" class="btn primary wide">Выдать подарок</button>`,
  });
  // Nothing else depends on the choice while the sheet is open, so the callback is empty and the
  // value is read on submit.
  const gift = choices($('.gift-wall', body)!, () => {});
  bindForm($<HTMLFormElement>('form', body)!, {
    button: $('.sheet-foot > .btn', el),
    // An empty number is allowed here, since submitting turns it into 1.
    check: ({ username, count }) => ({
      username: !username && 'Укажите получателя',
      count: !/^\d*$/.test(count) && 'Введите число от 1 до 100',
    }),
    async submit({ username, count, message }) {
      // Both '' and '0' give 0 and therefore 1. If `pay` throws, the lines below don't run and the
      // sheet stays open with what was typed.
      await pay('/api/admin/gifts/grant', { username, gift: gift.value, count: Number(count) || 1, message });
      close();
      toast('Подарок выдан 🎁');
    },
  });
}
