/*
 * Offers the plans of a paid channel in a sheet and buys the chosen one. Payment goes through
 * `buy`, and the chat in its answer is stored before the channel opens. `buy` also gets a way to
 * start over, which closes the sheet, loads the chat again and shows a new sheet with the current
 * price.
 */
import { type Plan, plansOf } from '#common/account/subscription';
import { coins } from '#common/money';
import type { Chat } from '#common/types';
import { buy, showRefusal } from '#components/pay';
import { api } from '#core/api';
import { after } from '#core/async';
import { upsertChat } from '#core/chats/chats';
import { busy } from '#kit/actions';
import { choices } from '#kit/choices';
import { animEmoji } from '#kit/emoji';
import { $, type Html, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openChat } from '#screens';
import './paid.css';

/**
 * The months in `data-value` are what the payment later uses to find the plan again. Three months
 * for 270 ₽ show as 90 ₽ a month with the tag −10%; a plan without a discount gets no tag.
 */
const planRow = ({ months, title, total, less }: Plan, first: boolean): Html => html`
  <button type="button" class="paid-plan${first && ' active'}" role="radio" aria-checked="${first}" data-value="${months}">
    <span class="check radio"></span>
    <span class="grow">${title}<small>${coins(total / months)} в месяц</small></span>
    ${less > 0 && html`<span class="tag">−${less}%</span>`}
    <b>${coins(total)}</b>
  </button>`;

export function subscribeToChannel(chat: Chat): void {
  const plans = plansOf(chat.sub_price ?? 0);
  const { el, body, close } = sheet({
    title: 'Платная подписка',
    body: html`
      <div class="paid-head">${animEmoji('💎', 70)}<b>${chat.title}</b><p>Доступ ко всем публикациям канала</p></div>
      <div class="paid-plans" role="radiogroup" aria-label="Срок">${plans.map((plan, at) => planRow(plan, !at))}</div>`,
    foot: html`<button type="button" class="btn primary wide">Подписаться</button>`,
  });
  // Nothing in the sheet depends on the selection, so the callback is empty and the value is read
  // when the user pays.
  const chosen = choices($('.paid-plans', body)!, () => {});
  const button = $<HTMLButtonElement>('.sheet-foot > .btn', el)!;
  button.onclick = () =>
    void busy(button, async () => {
      // The sheet closes before the request, so that the outdated price can't be paid while the
      // new one is loading.
      const renew = async () => {
        close();
        const now = await api.get<Chat>(`/api/chats/${chat.id}`);
        upsertChat(now);
        // A channel that has become free has nothing to sell, so no sheet opens again.
        if (now.sub_price) subscribeToChannel(now);
      };
      // The value from the page is text, hence Number. With both handlers in one `then`,
      // showRefusal gets failures of the purchase but not of `close`.
      await subscribe(chat, plans.find(({ months }) => months === Number(chosen.value))!, renew).then(close, showRefusal);
    });
}

/**
 * Rejects when the purchase fails, so the steps after `buy` run only for a paid subscription and
 * the caller shows the refusal.
 */
async function subscribe({ id, sub_mark: mark }: Chat, { months }: Plan, renew: () => unknown): Promise<void> {
  const { chat, until } = await buy<{ chat: Chat; until: number }>(`/api/chats/${id}/subscribe`, { mark }, { months }, renew);
  upsertChat(chat);
  haptic(30);
  toast(`Подписка оформлена до ${new Date(until).toLocaleDateString('ru-RU', { day: '2-digit', month: '2-digit', year: 'numeric' })}`);
  // This function returns first and the caller closes the sheet; only then does the chat open.
  after(300, () => void openChat(id));
}
