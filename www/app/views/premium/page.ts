/*
 * Shows the Premium plans and sells one, for the user or a friend. `info` holds the last answer
 * and `chosen` the selected key; the button's label and the order are both worked out from these
 * two. `draw` loads and renders everything, and runs at the start, after a purchase or refusal,
 * and on events. A change of the balance alone is written into the page without a request.
 */
import { fullDate } from '#common/format';
import { coins, fmt } from '#common/money';
import type { PremiumInfo } from '#common/records/premium';
import type { PremiumPlan, User } from '#common/types';
import { isShort } from '#components/pay';
import { payFoot, payHero, paySection } from '#components/paylook';
import { pickUsers } from '#components/pickers';
import { api } from '#core/api';
import { latest } from '#core/async';
import { bus } from '#core/bus';
import { list, number, record, text } from '#core/records';
import { state } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { choices } from '#kit/choices';
import { $, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { row } from '#kit/rows';
import { fault } from '#kit/states';
import { toast } from '#kit/toast';
import { openProfileStyle } from '#screens';
import { agree, buyPlan } from './buy';
import { perkRows } from './perks';
import './premium.css';

/**
 * Key, months and price are named as the essential fields; the others may be absent, so planCards
 * tests each discount, old price and badge before showing it.
 */
const checkPlan = record<PremiumPlan>(
  { key: text, title: text, months: number, price: number, save: number, old_price: number, badge: text },
  ['key', 'months', 'price'],
  {
    title: '',
  },
);
const checkPremium = record<PremiumInfo>({ plans: list(checkPlan) }, ['plans']);

/** The plan with the greatest discount; the first of equal ones. */
export const bestPlan = (plans: readonly PremiumPlan[]): PremiumPlan | undefined =>
  plans.reduce<PremiumPlan | undefined>((best, plan) => (best && (plan.save ?? 0) <= (best.save ?? 0) ? best : plan), undefined);

/** The plans side by side, each compared with the monthly price. */
export function planCards(plans: readonly PremiumPlan[], chosen: string): Html[] {
  const best = bestPlan(plans);
  // Stays 0 when there is no plan for one month, and then no old price is worked out below.
  const month = plans.find(({ months }) => months === 1)?.price ?? 0;
  return plans.map((plan) => {
    const { key, title, months, price, save, old_price, badge } = plan;
    // The price to cross out is the service's own or, for longer plans, the monthly price times
    // the months: at 300 ₽ a month, three months give 900 ₽. A plan for one month without an old
    // price shows none.
    const before = old_price || (months > 1 && month * months);
    // Compared as an object, not by its discount, so of two equally good plans only the first gets
    // the word. A badge from the service takes precedence.
    const tag = badge || (plan === best && 'Выгодно');
    const less = html`${!!save && html`<b>−${save}%</b> `}${!!before && html`<s><span class="unseen">вместо </span>${fmt(before)}<span class="unseen"> ₽,</span></s>`}`;
    // `data-value` holds the plan's key, which comes back through the callback of `choices` as the
    // new selection.
    return html`
      <button type="button" class="prem-plan" role="radio" aria-checked="${key === chosen}" data-value="${key}">
        <span class="check radio"></span>
        <span class="grow"><b>${title}${tag && html`<span class="tag">${tag}</span>`}</b><small>${
          months > 1 ? `${coins(Math.round(price / months))} в месяц` : 'Без автопродления'
        }</small></span>
        <span class="sum"><small>${less}</small>${coins(price)}</span>
      </button>`;
  });
}

function content({ plans, active, until = 0, balance }: PremiumInfo, chosen: string): Html {
  const crown = html`<span class="prem-crown">${icon('crownFill', 54)}</span>`;
  // Hides the imported `state` within this function.
  const state = active ? html`Подписка активна до <b>${fullDate(until)}</b>` : 'Больше возможностей, особый статус и уникальный стиль';
  return html`
    ${payHero(crown, 'Vantiro Premium', state, 'pay-glow')}
    <div class="prem-plans" role="radiogroup" aria-label="Срок">${planCards(plans, chosen)}</div>
    ${paySection('Что входит')}
    <div class="list">${perkRows()}</div>
    <div class="list prem-more">
      ${active && row('style', 'Оформление профиля', { icon: 'palette', tint: 'violet', sub: 'Видео-аватар, обложка, цвет и эмодзи-статус' })}
      ${row('give', 'Подарить Premium другу', { icon: 'gift', tint: 'pink', sub: 'Друг получит подписку и сообщение с подарком' })}
    </div>
    <p class="note">Баланс: <b class="prem-have">${coins(balance)}</b>. Оплата списывается с кошелька один раз, без автопродления. При покупке во время активной подписки срок добавляется к текущему.</p>`;
}

/**
 * Opens at once with a spinner and an empty foot; both are filled when the first answer arrives.
 */
export function openPremium(): void {
  const { el, signal } = page({
    cls: 'prem',
    transparentHead: true,
    body: html`<div class="page-body"><span class="spin"></span></div><div class="prem-foot"></div>`,
  });
  el.ariaLabel = 'Vantiro Premium';
  const [body, foot] = [$('.page-body', el)!, $('.prem-foot', el)!];
  // Gives each run of `draw` a test for whether a newer run has begun.
  const begin = latest();
  // Undefined until the first answer; until then no order can be placed and changes of the balance
  // are skipped.
  let info: PremiumInfo | undefined;
  // Selected at first; `draw` moves to the first plan if the service doesn't offer this one.
  let chosen = 'm3';

  // Looked up on each call, because a new answer replaces the plans and a tap changes the key.
  const plan = () => info?.plans.find(({ key }) => key === chosen);
  const label = () => `${info?.active ? 'Продлить' : 'Подключить'} за ${coins(plan()?.price)}`;

  const draw = async () => {
    const current = begin();
    try {
      const answer = await api.get('/api/premium', { as: checkPremium, signal });
      // Runs can overlap, for example when an event comes during a refresh. An older answer is
      // dropped so that it can't replace newer plans or a newer balance.
      if (!current()) return;
      info = answer;
    } catch (error) {
      // A page that is already filled stays.
      if (current() && !info && !signal.aborted) fill(body, fault(error));
      return;
    }
    // Keeps the user's selection across redraws as long as the plan exists. With no plans at all
    // the key is empty and no button is added.
    if (!plan()) chosen = info.plans[0]?.key ?? '';
    fill(body, content(info, chosen));
    const button = $('.btn', foot);
    // Replacing the button would take the focus from it.
    if (button) button.textContent = label();
    else if (plan()) fill(foot, payFoot('buy', label()));
    // The cards have just been replaced, so the selection must be set up again on the new element.
    choices($('.prem-plans', body)!, (key) => {
      chosen = key;
      $('.btn', foot)!.textContent = label();
    });
  };

  const order = async (friend?: User) => {
    // Held for the whole purchase: the confirmation and the payment concern this plan even if the
    // selection changes in between.
    const wanted = plan();
    if (!info || !wanted) return;
    const { balance } = info;
    // Checked against the last known balance, before the user is asked to confirm or to write a
    // message.
    if (isShort(wanted.price, balance))
      return void toast(`Недостаточно рублей: нужно ${coins(wanted.price)}, на балансе ${coins(balance)}`);
    const message = await agree(wanted, friend);
    if (message === null) return;
    const refused = (error: unknown) => {
      // The price may have changed.
      void draw();
      // Thrown again so that `busy` still sees a failed purchase; without this the refusal would
      // look like a success.
      throw error;
    };
    // Given as the second argument of `then`, `refused` handles a failed purchase and not a failed
    // redraw.
    await busy($('.btn', foot), () => buyPlan(wanted, message, friend).then(draw, refused));
  };

  const give = async () => {
    // Users can't pick themselves; 0 fills the place of the id when no account is loaded. With
    // `multiple` off, the first entry is the one picked, and an empty result places no order.
    const picked = await pickUsers({ title: 'Кому подарить Premium?', multiple: false, onlyPeople: true, exclude: [state.me?.id ?? 0] });
    if (picked?.length) await order(picked[0]);
  };

  // Listens on the whole page, because the buy button is in the foot, outside the body.
  onActs(
    el,
    { buy: () => void order(), give: () => void give(), style: () => void openProfileStyle(), again: () => void draw() },
    { signal },
  );
  // Both events load the page anew; the signal removes the listeners together with the page.
  for (const news of ['ws:premium', 'resync'] as const) bus.on(news, () => void draw(), { signal });
  // The user may have topped up the balance.
  bus.on(
    'wallet:balance',
    (balance) => {
      // Before the first answer there is no amount on the page to update, and that answer brings
      // its own balance.
      if (!info) return;
      // Stored as well as shown, since `order` reads the balance from `info`.
      info = { ...info, balance };
      $('.prem-have', body)!.textContent = coins(balance);
    },
    { signal },
  );
  void draw();
}
