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
    // A page may ask for money while the user types in it.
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

/**
 * Asks what matters when nothing of that kind is open any more: of two questions one above the other, a second tap would agree to
 * the lower one.
 */
export const askAlone = <T>(question: () => Promise<T>): Promise<T> => inTurn('question of a page', question);

/** What is being paid, by its slug. */
const running = new Map<string, Promise<Outcome>>();

/**
 * Shows what a link of a bot's costs, and pays it if the user agrees. Asked twice for the same link, it is paid once. The questions
 * that still wait when the `signal` fires are never asked.
 */
export function payInvoiceLink(slug: string, signal?: AbortSignal): Promise<Outcome> {
  const before = running.get(slug);
  if (before) return before;
  const outcome = askAlone(() => settle(slug, signal)).finally(() => running.delete(slug));
  running.set(slug, outcome);
  return outcome;
}
