/*
 * Builds the support page's markup from a summary and a balance, without requests or state of its
 * own. `reportHtml` puts the sections in order and leaves out those with nothing to show. Buttons
 * carry `data-act` names and values, which the page's handlers read, so a name changed here must
 * be changed there too.
 */
import { ago, fullDate, pluralForm, quoted } from '#common/format';
import { LENGTHS } from '#common/limits';
import { coins } from '#common/money';
import type { SupportSummary } from '#common/records/wallet';
import { payHero, paySection } from '#components/paylook';
import { avatar } from '#kit/avatar';
import { field } from '#kit/form';
import { each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { switchRow } from '#kit/rows';
import '../wallet.css';
import './support.css';

/**
 * The amount goes into `data-value`, from which the page copies it into the amount field; the
 * label is only shown.
 */
const PRESETS: [amount: number, label: string][] = [
  [50, 'Кофе'],
  [100, 'Обед'],
  [500, 'Сервер на день'],
  [1000, 'Новая функция'],
];

const WHY =
  'Vantiro развивается на средства пользователей: серверы, звонки, хранение файлов и новые функции. Каждый рубль — в открытом отчёте ниже.';

/**
 * Needs a goal above zero, which the caller checks, since the bar divides by it. With 250 of 1000
 * collected `--p` is 0.25; with 1500 of 1000 it stops at 1, while the text still shows the full
 * sum.
 */
const goalHtml = ({ total, goal, goal_title }: SupportSummary): Html => html`
  <div class="support-goal">
    <div><span>${goal_title || 'Цель'}</span><span>${coins(total)} из ${coins(goal)}</span></div>
    <div class="progress" style="--p:${Math.min(1, total / goal)}"></div>
  </div>`;

const figure = (sum: number, label: string): Html => html`<span><b>${coins(sum)}</b>${label}</span>`;

/**
 * A `null` balance is one not known yet and appears as "…", so that it isn't taken for an empty
 * wallet. The field names `amount` and `comment` and the act `anonymous` are looked up by the page
 * when it sends the donation.
 */
const giveHtml = (balance: number | null): Html => html`
  <div class="card support-give">
    <h3 aria-level="2">Сумма поддержки</h3>
    <div class="shop-goods">${PRESETS.map(
      ([amount, label]) =>
        html`<button type="button" class="shop-good" data-act="preset" data-value="${amount}">${coins(amount)}<small>${label}</small></button>`,
    )}</div>
    ${field('amount', 'Своя сумма, ₽', { inputmode: 'numeric' })}
    ${field('comment', 'Пожелание проекту (необязательно)', { max: LENGTHS.payment })}
    <div class="list">${switchRow('anonymous', 'Анонимно', false, { sub: 'Ваше имя не появится в списках' })}</div>
    <button type="button" class="btn primary wide" data-act="give">${icon('heartFill', 20)}Поддержать</button>
    <p class="note">Списывается с баланса кошелька: ${balance === null ? '…' : coins(balance)}</p>
  </div>`;

/**
 * Draws the spending for everybody and adds the staff's buttons only when `is_admin` is set. Those
 * buttons don't depend on the list, so the first expense can be added while it is empty. The total
 * in the heading appears only when there is at least one expense.
 */
function expenses({ spending, spent, is_admin }: SupportSummary): Html {
  const rows = each(
    spending,
    ({ id, title, amount, created_at, description }) => html`
      <div class="item">
        <span class="tile green">${icon('check', 20)}</span>
        <span class="grow">${title}<small>${fullDate(created_at)}${description && ` · ${description}`}</small></span>
        <span class="wallet-sum">−${coins(amount)}</span>
        ${is_admin && html`<button type="button" class="icon-btn" data-act="remove" data-id="${id}" aria-label="Удалить запись">${icon('trash', 20)}</button>`}
      </div>`,
  );
  return html`
    ${paySection('На что потрачено', spending.length > 0 && coins(spent))}
    ${
      is_admin &&
      html`<div class="wallet-keys support-staff">
        <button type="button" class="btn small" data-act="expense">${icon('plus', 20)}Добавить трату</button>
        <button type="button" class="btn small" data-act="goal">${icon('flag', 20)}Цель сбора</button>
      </div>`
    }
    ${spending.length ? html`<div class="list">${rows}</div>` : html`<p class="note">Пока ничего не потрачено — отчёт появится здесь</p>`}`;
}

/**
 * Ranks follow the order in which the list arrives; nothing is sorted here. `at` counts from 0, so
 * `at < 3` marks the places 1, 2 and 3.
 */
const supporters = ({ top }: SupportSummary): Html => html`
  ${paySection('Топ поддержавших')}
  <div class="list">${each(
    top,
    ({ user, amount }, at) => html`
      <button type="button" class="item" data-act="person" data-id="${user.id}">
        <b class="support-rank ${at < 3 && 'top'}">${at + 1}</b>${avatar(user, 38)}
        <span class="grow"><span class="name">${user.name}</span></span><span class="wallet-sum">${coins(amount)}</span>
      </button>`,
  )}</div>`;

/**
 * Takes the place of an avatar for a gift without a user, at the same 38 pixels, so the rows line
 * up.
 */
const NOBODY = html`<span class="avatar g7" style="--sz:38px"><span class="av">?</span></span>`;

/**
 * A gift without a comment shows only its age; with one, the quoted comment and a dot come first.
 */
const latest = ({ recent }: SupportSummary): Html => html`
  ${paySection('Последние')}
  <div class="list">${each(
    recent,
    ({ user, amount, comment, created_at }) => html`
      <div class="item">
        ${user ? avatar(user, 38) : NOBODY}
        <span class="grow"><span class="name">${user?.name ?? 'Аноним'}</span><small>${comment && `${quoted(comment)} · `}${ago(created_at)}</small></span>
        <span class="wallet-sum in">+${coins(amount)}</span>
      </div>`,
  )}</div>`;

export function reportHtml(summary: SupportSummary, balance: number | null): Html {
  const { total, count, goal, spent, left, my, top, recent } = summary;
  // The reserve is never shown below zero: with `left` at −300 the figure is 0. `!!my` turns a
  // missing or zero sum into `false`, so a bare 0 isn't printed for somebody who has given
  // nothing.
  return html`
    ${payHero(icon('heartFill', 38), 'Спасибо, что вы с нами', WHY, 'low pay-glow')}
    <div class="support-sum"><b>${coins(total)}</b>собрано от ${count} ${pluralForm(count, 'человека', 'человек', 'человек')}</div>
    ${goal > 0 && goalHtml(summary)}
    <div class="pay-figures">${figure(spent, 'потрачено')}${figure(Math.max(0, left), 'в резерве')}${!!my && figure(my, 'от вас')}</div>
    ${giveHtml(balance)}
    ${expenses(summary)}
    ${top.length > 0 && supporters(summary)}
    ${recent.length > 0 && latest(summary)}`;
}
