/*
 * Turns a notice about money into a message on screen. A top-up gets a celebration and a toast,
 * and everything else is treated as a decision on a withdrawal, shown in a banner that opens the
 * wallet.
 */
import { coins } from '#common/money';
import type { Notice } from '#common/types';
import { celebrate } from '#components/celebrate';
import { banner } from '#kit/banner';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { toast } from '#kit/toast';
import { openWallet } from './screens';
import './wallet.css';

/** Shows that the balance was topped up, or that a withdrawal was decided on. */
export function tellMoney({ kind, status, amount, comment }: Notice): void {
  if (kind === 'topup') {
    celebrate(`+${coins(amount)}`, true);
    return void toast('Баланс пополнен');
  }
  // Any status other than "paid" is told as a rejection, so undecided requests must not be passed
  // in.
  const paid = status === 'paid';
  // The reason is added only to a rejection, and only if it is a non-empty string.
  const why = typeof comment === 'string' && comment ? ` · ${comment}` : '';
  const line = paid ? `${coins(amount)} отправлены на вашу карту` : `${coins(amount)} вернулись на баланс${why}`;
  banner(
    html`<span class="wallet-news ${paid && 'ok'}">${icon(paid ? 'check' : 'close', 24)}</span>
      <span class="grow"><b>${paid ? 'Вывод выполнен' : 'Вывод отклонён'}</b><small>${line}</small></span>`,
    openWallet,
  );
}
