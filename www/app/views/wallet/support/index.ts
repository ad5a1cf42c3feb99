/*
 * Runs the page for donations: it loads the report together with the balance, draws both and
 * handles the taps inside. Every change, whether a donation, an expense, a goal or a removal, is
 * answered with a complete summary that goes to `draw`, so the page keeps no copy of the report.
 * The handlers sit on the page body, which stays while its content is replaced.
 */
import { coins, rublesOf } from '#common/money';
import type { SupportSummary } from '#common/records/wallet';
import { isShort, pay, TOO_LITTLE } from '#components/pay';
import { balance, refreshBalance } from '#core/account/wallet';
import { api } from '#core/api';
import { inTurn } from '#core/wishes';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { $, $$, fill, html } from '#kit/html';
import { page } from '#kit/pages';
import { flip } from '#kit/rows';
import { fault, skeletonList } from '#kit/states';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { openUser } from '#screens';
import { addExpense, setGoal } from './edit';
import { supportSummary } from './records';
import { reportHtml } from './report';
import { thanks } from './thanks';

/** Donations for the service itself, with its public report. The staff edit the report on this page. */
export async function supportPage(onChange?: () => void): Promise<void> {
  const { el, signal } = page({ title: 'Поддержать Vantiro', body: html`<div class="page-body">${skeletonList()}</div>` });
  const body = $('.page-body', el)!;

  // Reads the shared `balance` at the moment of drawing, so a redraw after a donation shows the
  // current value.
  const draw = (summary: SupportSummary) => fill(body, reportHtml(summary, balance));
  const load = async () => {
    try {
      // Waits for both, because the form shows the balance beside the report.
      const [, summary] = await Promise.all([refreshBalance(), api.get('/api/support', { as: supportSummary, signal })]);
      draw(summary);
    } catch (error) {
      // After the page is closed its signal is aborted, and the failed request has nowhere to be
      // shown.
      if (!signal.aborted) fill(body, fault(error));
    }
  };

  const give = async () => {
    const value = (name: string) => $<HTMLInputElement>(`[name="${name}"]`, body)!;
    // Only whole rubles are given: 50.7 becomes 50, and 0.9 becomes 0 and is turned away below.
    const amount = Math.floor(rublesOf(value('amount').value));
    // Written as a negated comparison so that NaN, from text that is no number, is refused too.
    if (!(amount >= 1)) return void toast('Выберите сумму');
    if (isShort(amount)) return void toast(TOO_LITTLE);
    if (!(await confirmDlg(`Поддержать на ${coins(amount)}?`, 'Спасибо! Сумма спишется с кошелька.', 'Поддержать'))) return;
    const anonymous = $('[data-act="anonymous"]', body)!.ariaChecked === 'true';
    const summary = await pay<SupportSummary>('/api/support', { amount, comment: value('comment').value.trim(), anonymous });
    haptic([20, 40, 20]);
    thanks(amount);
    // Replaces the whole body, so the form comes back empty with the new totals.
    draw(summary);
    onChange?.();
  };

  const remove = async (id: string) => {
    if (!(await confirmDlg('Удалить запись?', '', 'Удалить', true))) return;
    await inTurn('support', () => api.del(`/api/support/spend/${id}`, undefined, { as: supportSummary }).then(draw, showError));
  };

  onActs(body, {
    again: () => void load(),
    preset(chosen) {
      haptic(6);
      $<HTMLInputElement>('[name="amount"]', body)!.value = chosen.dataset.value!;
      for (const one of $$('[data-act="preset"]', body)) one.classList.toggle('active', one === chosen);
    },
    anonymous: (element) => void flip(element),
    give: (button) => void busy(button, give),
    person: ({ dataset }) => openUser(Number(dataset.id)),
    expense: () => addExpense(draw),
    // Asks for the summary afresh, so the form starts from the goal as it is now and not as it was
    // when the page was drawn.
    goal: (_) => void api.get('/api/support', { as: supportSummary }).then((summary) => setGoal(summary, draw), showError),
    remove: ({ dataset }) => void remove(dataset.id!),
  });
  await load();
}
