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
import type { Tab } from '../panel';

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
  return answer && { plans: plans(answer.plans)!, defaults: object<PremiumPrices['defaults']>(answer.defaults) ?? {} };
};

/** What was typed as a number; an emptied field is 0, which the service refuses where it can't be. */
const numberOf = (typed: string): number => (typed.trim() ? rublesOf(typed) : 0);

const orNone = (rubles: number): number | null => (rubles === 0 ? null : rubles);

/** What a plan comes to a month beside `base`, the price of a single one. */
export function monthly({ months }: Pick<PlanPrice, 'months'>, price: number, base: number): Html | string {
  if (months <= 1) return 'Базовая цена — от неё считается выгода';
  const saving = Math.round((1 - price / (base * months)) * 100);
  const verdict = saving > 0 ? html` · <b>выгода ${saving}%</b>` : saving < 0 && html` · <b class="bad">дороже помесячной!</b>`;
  return html`${fmt(Math.round(price / months))} ₽ в месяц${verdict}`;
}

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
  /** By the names of the service: what the field is called, and what normally stands there. */
  fields: Record<string, [label: string, normally: number]>;
  note?: string;
  done: string;
}

const FORMS: Form[] = [
  {
    title: 'Голоса за каналы, группы и ботов',
    path: '/api/admin/boost-price',
    fields: {
      price: ['Цена одного голоса, ₽', 4],
      days: ['Срок голоса, дней (0 — навсегда)', 30],
      max: ['Максимум голосов за покупку', 1000],
    },
    done: 'Цена голосов сохранена',
  },
  {
    title: 'Магазин стикеров и эмодзи',
    path: '/api/admin/emoji-fee',
    fields: { fee: ['Комиссия с продажи, %', 5] },
    note: 'Автор набора получает остальное',
    done: 'Комиссия сохранена',
  },
  {
    title: 'Продажа групп, каналов и серверов',
    path: '/api/admin/chat-sale-fee',
    fields: { fee: ['Комиссия с продажи, %', 5] },
    note: 'Продавец получает остальное',
    done: 'Комиссия сохранена',
  },
];

/** A few numbers of the service with a button of their own. Until they have come, nothing can be saved over them. */
function smallForm({ title, path, fields, note, done }: Form, signal: AbortSignal): HTMLElement {
  const el = h(html`
    <section>
      <h2 class="section">${title}</h2>
      <div class="card adm-form">
        ${Object.entries(fields).map(([name, [label, normally]]) => field(name, label, { value: fmt(normally), inputmode: 'decimal' }))}
        ${note && html`<p class="note">${note}</p>`}
        <p class="hint error" role="alert" hidden></p>
        <button type="button" class="btn" data-act="save" disabled>Сохранить</button>
      </div>
    </section>`);
  const button = $<HTMLButtonElement>('.btn', el)!;
  const fault = $('.hint', el)!;
  const input = (name: string) => $<HTMLInputElement>(`[name="${name}"]`, el)!;
  let seen: Record<string, unknown> = {};
  /** What somebody has typed while the line was slow stays. */
  const show = (answer: Record<string, unknown>, typed = false) => {
    seen = answer;
    for (const name of Object.keys(fields)) {
      const field = input(name);
      if (typeof answer[name] !== 'number' || (typed && field.value !== field.defaultValue)) continue;
      field.value = field.defaultValue = fmt(answer[name]);
    }
  };
  const load = async () => {
    fault.hidden = true;
    try {
      show(await api.get<Record<string, number>>(path, { signal }), true);
      button.disabled = false;
    } catch (error) {
      if (signal.aborted) return;
      fill(fault, html`${(error as Error).message} <button type="button" class="btn small" data-act="again">Повторить</button>`);
      fault.hidden = false;
    }
  };
  onActs(el, {
    again: () => load(),
    save: () =>
      void busy(button, async () => {
        const body = Object.fromEntries(Object.keys(fields).map((name) => [name, numberOf(input(name).value)]));
        show(await api.post<Record<string, number>>(path, { ...body, seen }));
        toast(done);
      }),
  });
  void load();
  return el;
}

/** What the service sells, and what it keeps of what people sell each other. */
export default async function premiumPrices(box: HTMLElement, { signal }: Tab): Promise<void> {
  let shown = await api.get('/api/admin/premium-prices', { as: read, signal });
  if (signal.aborted) return;
  const cards = h(html`<div class="adm-form"></div>`);
  const typed = (key: string, name: string) => $<HTMLInputElement>(`[data-plan="${key}"] [name="${name}"]`, cards)!;
  const priceOf = ({ key }: PlanPrice) => numberOf(typed(key, 'price').value) || 0;

  const reckon = () => {
    const month = shown.plans.find(({ key }) => key === 'm1');
    const base = month ? priceOf(month) || month.price : 1;
    for (const plan of shown.plans) fill($(`[data-plan="${plan.key}"] > p`, cards)!, html`${monthly(plan, priceOf(plan), base)}`);
  };
  const draw = () => {
    redraw(cards, planForm(shown));
    reckon();
  };
  const termsOf = ({ key }: PlanPrice) => ({
    price: numberOf(typed(key, 'price').value),
    old_price: orNone(numberOf(typed(key, 'old_price').value)),
    badge: typed(key, 'badge').value.trim(),
    enabled: typed(key, 'enabled').checked,
  });

  cards.addEventListener('input', reckon);
  onActs(cards, {
    plans: (button) =>
      void busy(button, async () => {
        const body = Object.fromEntries(shown.plans.map((plan) => [plan.key, termsOf(plan)]));
        const seen = Object.fromEntries(
          shown.plans.map(({ key, price, old_price, badge, enabled }) => [key, { price, old_price, badge, enabled }]),
        );
        // Sent as it is, it would arrive as none.
        if (Object.values(body).some(({ old_price }) => Number.isNaN(old_price))) return toast('Старая цена: нужна сумма в рублях');
        const answer = await api.post('/api/admin/premium-prices', { ...body, seen }, { as: read });
        shown = { plans: answer.plans.length ? answer.plans : shown.plans, defaults: { ...shown.defaults, ...answer.defaults } };
        draw();
        toast('Цены сохранены');
      }),
  });
  draw();
  const [votes, ...fees] = FORMS.map((form) => smallForm(form, signal));
  const pair = h(html`<div class="adm-two"></div>`);
  pair.append(...fees);
  box.replaceChildren(cards, votes, pair);
}
