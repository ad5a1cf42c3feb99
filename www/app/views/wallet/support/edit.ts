/*
 * Gives the staff two forms for the public report, one that adds an expense and one that sets the
 * goal. Both go through `ask`, which opens a sheet, checks the sums and closes after the server
 * has accepted the values. The answer to either request is a whole new report, passed to `changed`
 * so that the caller can redraw without asking again.
 */
import { LENGTHS } from '#common/limits';
import { rublesOf } from '#common/money';
import type { SupportSummary } from '#common/records/wallet';
import { pay } from '#components/pay';
import { api } from '#core/api';
import { inTurn } from '#core/wishes';
import { bindForm, field, type Values } from '#kit/form';
import { $, type Html, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { supportSummary } from './records';

/** Called with the new report after each change by the staff. */
type Changed = (summary: SupportSummary) => void;

function ask(title: string, fields: Html, button: string, submit: (values: Values) => Promise<void>): void {
  const { body, close } = sheet({
    title,
    body: html`<form class="support-form">${fields}<button class="btn primary wide">${button}</button></form>`,
  });
  // One check serves both forms, and each form has only one of the two sums. The default stands in
  // for the field that is absent.
  const wrong = (sum = '') => Number.isNaN(rublesOf(sum)) && 'Введите сумму числом';
  bindForm($<HTMLFormElement>('form', body)!, {
    check: ({ amount, goal }) => ({ amount: wrong(amount), goal: wrong(goal) }),
    // `close` runs only when `submit` succeeds, so a failed request leaves the sheet open with
    // what was typed.
    submit: (values) => submit(values).then(close),
  });
}

export function addExpense(changed: Changed): void {
  const fields = html`
    ${field('title', 'На что (например, «Сервер на месяц»)', { max: LENGTHS.goal })}
    ${field('amount', 'Сумма, ₽', { inputmode: 'decimal' })}
    <div class="field-box"><label class="field"><input type="date" name="date" placeholder=" " value="${new Date().toISOString().slice(0, 10)}"><span class="field-name">Дата</span></label></div>
    ${field('description', 'Подробности (необязательно)', { max: LENGTHS.goalAbout, lines: true })}`;
  // The sum is taken out and sent as a number; the title, date and description go on as they were
  // typed.
  ask('Новая трата', fields, 'Добавить в отчёт', async ({ amount, ...values }) => {
    changed(await pay<SupportSummary>('/api/support/spend', { ...values, amount: rublesOf(amount) }));
    toast('Добавлено');
  });
}

export function setGoal({ goal, goal_title }: SupportSummary, changed: Changed): void {
  // A goal of 0 means there is none, so the field starts empty instead of showing a zero.
  const fields = html`
    ${field('title', 'Название цели', { max: LENGTHS.goal, value: goal_title })}
    ${field('goal', 'Сумма цели, ₽ (0 — без цели)', { inputmode: 'decimal', value: goal || '' })}`;
  // Shares the `support` key with the removal of an expense on the report page, so these changes
  // go one after another.
  ask('Цель сбора', fields, 'Сохранить', async ({ title, goal }) =>
    inTurn('support', async () => changed(await api.post('/api/support/goal', { title, goal: rublesOf(goal) }, { as: supportSummary }))),
  );
}
