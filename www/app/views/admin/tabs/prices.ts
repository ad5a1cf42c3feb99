/*
 * Lets staff set the prices of the subscription, the price of votes and the commissions on sales.
 * `planPrices` handles all plans in one form and recalculates the savings while someone types;
 * `smallForm` builds each simple form from an entry of `FORMS`. Both remember the last answer of
 * the service and send it as `seen` beside the new values, so the request shows what the edit was
 * based on. After saving, the form is drawn again from the answer, which also renews what `seen`
 * will hold next time.
 */
import { LENGTHS } from '#common/limits';
import { fmt, rublesOf } from '#common/money';
import type { PlanPrice, PremiumPrices } from '#common/records/admin';
import { api } from '#core/api';
import { all, type Check, flag, number, object, record, text } from '#core/records';
import { busy, onActs } from '#kit/actions';
import { field } from '#kit/form';
import { $, fill, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { redraw } from '#kit/redraw';
import { toast } from '#kit/toast';
import { block } from '../block';
import type { StaffTab, Tab } from '../tab';

const plans = all(
  record<PlanPrice>({ key: text, title: text, months: number, price: number, old_price: number, badge: text, enabled: flag }, ['key'], {
    title: '',
    months: 1,
    price: 0,
    old_price: null,
    badge: '',
    enabled: false,
  }),
);
const read: Check<PremiumPrices> = (value) => {
  const answer = object<PremiumPrices>(value);
  // Without an object the result is undefined, and the answer counts as unreadable. Missing
  // defaults become an empty object, because `planForm` lists their values.
  return answer && { plans: plans(answer.plans)!, defaults: object<PremiumPrices['defaults']>(answer.defaults) ?? {} };
};

/** A typed number. An empty field counts as 0, which the service may refuse. */
const numberOf = (typed: string): number => (typed.trim() ? rublesOf(typed) : 0);

/**
 * An empty old price is read as 0 and so becomes null, meaning none. `NaN` passes through
 * unchanged, which lets the saving code notice a mistyped sum.
 */
const orNone = (rubles: number): number | null => (rubles === 0 ? null : rubles);

/** Compares a plan with `base`, the price of a single month. */
export function monthly({ months }: Pick<PlanPrice, 'months'>, price: number, base: number): Html | string {
  if (months <= 1) return 'Базовая цена — от неё считается выгода';
  // For 12 months at 1800 with a base of 200, the same time paid monthly costs 2400, so the saving
  // is 25% and the text says 150 ₽ a month. At 2640 the result is −10 and the warning appears
  // instead.
  const saving = Math.round((1 - price / (base * months)) * 100);
  // When the saving rounds to 0 there is no verdict at all.
  const verdict = saving > 0 ? html` · <b>выгода ${saving}%</b>` : saving < 0 && html` · <b class="bad">дороже помесячной!</b>`;
  return html`${fmt(Math.round(price / months))} ₽ в месяц${verdict}`;
}

/**
 * `typed` finds the inputs by `data-plan` and their names, and `reckon` writes into the empty
 * paragraph, which must stay a direct child of the section. Changing any of these means changing
 * those functions as well.
 */
const planCard = ({ key, title, price, old_price, badge, enabled }: PlanPrice): Html => html`
  <section class="card adm-plan" data-plan="${key}" aria-label="${title}">
    <header>${title}<label>продаётся<input type="checkbox" class="check" name="enabled" ${enabled && html`checked`}></label></header>
    ${field('price', 'Цена, ₽', { value: fmt(price), inputmode: 'decimal' })}
    ${field('old_price', 'Старая цена (зачёркнутая), ₽', { value: old_price ? fmt(old_price) : '', inputmode: 'decimal' })}
    <div class="adm-long">${field('badge', 'Плашка, например «Хит» или «−40%»', { value: badge, max: LENGTHS.badge })}</div>
    <p></p>
  </section>`;

const planForm = ({ plans, defaults }: PremiumPrices): Html => html`
  ${plans.map(planCard)}
  <button type="button" class="btn primary" data-act="plans">${icon('check', 20)}Сохранить цены</button>
  <p class="note">Новые цены сразу видны в приложении (Настройки → Premium), на сайте и в розыгрышах. Уже купленные подписки не меняются. По умолчанию: ${Object.values(
    defaults,
  )
    .map(({ title, price }) => `${title} — ${fmt(price)} ₽`)
    .join(', ')}.</p>`;

interface Form {
  title: string;
  path: string;
  /** The labels of the fields, by their names in the request. */
  fields: Record<string, string>;
  note?: string;
  done: string;
}

/**
 * The order counts: `premiumPrices` gives the first form the full width and puts the rest side by
 * side. The keys of `fields` must match the names in the answer of the service, since the values
 * are read by them.
 */
const FORMS: Form[] = [
  {
    title: 'Голоса за каналы, группы и ботов',
    path: '/api/admin/boost-price',
    fields: { price: 'Цена одного голоса, ₽', days: 'Срок голоса, дней (0 — навсегда)', max: 'Максимум голосов за покупку' },
    done: 'Цена голосов сохранена',
  },
  {
    title: 'Магазин стикеров и эмодзи',
    path: '/api/admin/emoji-fee',
    fields: { fee: 'Комиссия с продажи, %' },
    note: 'Автор набора получает остальное',
    done: 'Комиссия сохранена',
  },
  {
    title: 'Продажа групп, каналов и серверов',
    path: '/api/admin/chat-sale-fee',
    fields: { fee: 'Комиссия с продажи, %' },
    note: 'Продавец получает остальное',
    done: 'Комиссия сохранена',
  },
];

/** A form with a few numbers and its own button. */
function smallForm(tab: Tab, { title, path, fields, note, done }: Form): HTMLElement {
  let seen: Record<string, number>;
  const draw = (answer: Record<string, number>) => {
    // Kept as it came and not as displayed, so `seen` isn't affected by formatting or typing.
    seen = answer;
    return html`
      <div class="card adm-form">
        ${Object.entries(fields).map(([name, label]) => field(name, label, { value: fmt(answer[name]), inputmode: 'decimal' }))}
        ${note && html`<p class="note">${note}</p>`}
        <button type="button" class="btn" data-act="save">Сохранить</button>
      </div>`;
  };
  const { el, body } = block(tab, { title, load: () => api.get<Record<string, number>>(path, { signal: tab.signal }), draw });
  onActs(body, {
    save: (button) =>
      void busy(button, async () => {
        const typed = (name: string) => numberOf($<HTMLInputElement>(`[name="${name}"]`, body)!.value);
        const numbers = Object.fromEntries(Object.keys(fields).map((name) => [name, typed(name)]));
        // `draw` stores the new answer in `seen` as well, so a second save is based on the result
        // of the first.
        redraw(body, draw(await api.post<Record<string, number>>(path, { ...numbers, seen })));
        toast(done);
      }),
  });
  return el;
}

/** The prices of the subscription. */
function planPrices(tab: Tab): HTMLElement {
  let shown: PremiumPrices;
  const typed = (key: string, name: string) => $<HTMLInputElement>(`[data-plan="${key}"] [name="${name}"]`, body)!;
  // An unreadable price counts as 0 here, which keeps `NaN` out of the comparison while someone is
  // typing.
  const priceOf = ({ key }: PlanPrice) => numberOf(typed(key, 'price').value) || 0;

  const reckon = () => {
    const month = shown.plans.find(({ key }) => key === 'm1');
    // The base is the price being typed for the plan "m1". While that field is empty or
    // unreadable, the loaded price is used; without such a plan the base is 1.
    const base = month ? priceOf(month) || month.price : 1;
    // Every plan is recalculated on any input, since editing the monthly price changes the saving
    // of all the others.
    for (const plan of shown.plans) fill($(`[data-plan="${plan.key}"] > p`, body)!, html`${monthly(plan, priceOf(plan), base)}`);
  };
  // Unlike the one in `smallForm`, this `draw` fills the body itself, because `reckon` needs the
  // new paragraphs in the page. It also uses `body`, so it can't run before `block` has returned.
  const draw = (answer: PremiumPrices) => {
    shown = answer;
    redraw(body, html`<div class="adm-form">${planForm(shown)}</div>`);
    reckon();
  };
  const { el, body } = block(tab, { load: () => api.get('/api/admin/premium-prices', { as: read, signal: tab.signal }), draw });
  const termsOf = ({ key }: PlanPrice) => ({
    price: numberOf(typed(key, 'price').value),
    old_price: orNone(numberOf(typed(key, 'old_price').value)),
    badge: typed(key, 'badge').value.trim(),
    enabled: typed(key, 'enabled').checked,
  });

  // Input events bubble, so one listener on the body outlives the cards that are redrawn inside
  // it.
  body.addEventListener('input', reckon);
  onActs(body, {
    plans: (button) =>
      void busy(button, async () => {
        const terms = Object.fromEntries(shown.plans.map((plan) => [plan.key, termsOf(plan)]));
        // Has the same four fields as `terms` but with the loaded values, so the two can be
        // compared plan by plan.
        const seen = Object.fromEntries(
          shown.plans.map(({ key, price, old_price, badge, enabled }) => [key, { price, old_price, badge, enabled }]),
        );
        // JSON turns `NaN` into null, which would delete the old price.
        if (Object.values(terms).some(({ old_price }) => Number.isNaN(old_price))) return toast('Старая цена: нужна сумма в рублях');
        const answer = await api.post('/api/admin/premium-prices', { ...terms, seen }, { as: read });
        // An answer without plans keeps those on the page, and defaults that it leaves out keep
        // their earlier values.
        draw({ plans: answer.plans.length ? answer.plans : shown.plans, defaults: { ...shown.defaults, ...answer.defaults } });
        toast('Цены сохранены');
      }),
  });
  return el;
}

/** Prices of the service, and its share of sales between users. */
function premiumPrices(box: HTMLElement, tab: Tab): void {
  // The first form of `FORMS` stands alone, and the remaining ones go into the pair below.
  const [votes, ...fees] = FORMS.map((form) => smallForm(tab, form));
  const pair = h(html`<div class="adm-two"></div>`);
  pair.append(...fees);
  box.replaceChildren(planPrices(tab), votes, pair);
}

export default {
  key: 'prem',
  title: 'Цены',
  icon: 'crown',
  sub: 'Premium, голоса и комиссия магазина стикеров — меняются сразу в приложении',
  place: ['Деньги', 1],
  duty: 'service',
  draw: premiumPrices,
} satisfies StaffTab;
