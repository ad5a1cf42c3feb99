import { coins } from '#common/money';
import type { InvoiceLink } from '#common/records/webapp';
import { celebrate } from '#components/celebrate';
import { buy, canPay, showRefusal } from '#components/pay';
import { balance } from '#core/account/wallet';
import { api } from '#core/api';
import { number, record, text } from '#core/records';
import { inTurn } from '#core/wishes';
import { confirmDlg } from '#kit/dialog';
import { haptic } from '#kit/touch';
import type { Outcome } from './types';

const checkLink = record<InvoiceLink>({ amount: number, title: text, description: text }, ['amount'], { title: '', description: '' });

async function settle(slug: string, signal?: AbortSignal): Promise<Outcome> {
  if (signal?.aborted) return 'cancelled';
  const path = `/api/invoice-links/${encodeURIComponent(slug)}`;
  try {
    const invoice = await api.get(path, { as: checkLink });
    const { amount, title, description, bot } = invoice;
    if (!(await canPay(amount))) return 'cancelled';
    const sum = coins(amount);
    const about = `Бот: ${bot?.username ? `@${bot.username}` : ''}\nВаш баланс: ${coins(balance ?? 0)}`;
    const said = [title, description].filter(Boolean).join('\n');
    // The question appears without a tap on it, while the user may be typing in the page.
    if (!(await confirmDlg(`Оплатить ${sum}?`, about, 'Оплатить', false, true, said))) return 'cancelled';
    await buy(`${path}/pay`, invoice);
    celebrate(`✓ ${sum}`);
    haptic(30);
    return 'paid';
  } catch (error) {
    showRefusal(error);
    return 'failed';
  }
}

/** Shows a question when no other one is open. With one above another, the second half of a double tap would answer the lower one. */
export const askAlone = <T>(question: () => Promise<T>): Promise<T> => inTurn('question of a page', question);

/** The running payments by slug. */
const running = new Map<string, Promise<Outcome>>();

/**
 * Shows the price of an invoice link and pays it if the user agrees. Parallel calls for the same link share one
 * payment. When the `signal` fires, questions that aren't open yet are dropped.
 */
export function payInvoiceLink(slug: string, signal?: AbortSignal): Promise<Outcome> {
  const before = running.get(slug);
  if (before) return before;
  const outcome = askAlone(() => settle(slug, signal)).finally(() => running.delete(slug));
  running.set(slug, outcome);
  return outcome;
}
