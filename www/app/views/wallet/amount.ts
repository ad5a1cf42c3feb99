/*
 * Shows a sheet in which the user picks or types a sum, and hands it to the caller's `onSubmit`.
 * The text of the amount field is the only source of the sum: presets write into it, and the
 * button's label and the submission read it again. The button sends directly, while Enter in a
 * field first asks for confirmation and then clicks the same button. The balance is shown for
 * information and isn't compared with the sum.
 */
import { LENGTHS } from '#common/limits';
import { coins, fmt, rublesOf } from '#common/money';
import type { Face } from '#common/types';
import { celebrate } from '#components/celebrate';
import { balance, refreshBalance } from '#core/account/wallet';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { confirmDlg } from '#kit/dialog';
import { field } from '#kit/form';
import { $, $$, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import '#components/paylook';
import './wallet.css';

/** The length of the sheet's opening animation, in ms. */
const SETTLED = 350;

interface AmountOptions {
  title: string;
  /** The recipient. */
  to: Face;
  button: string;
  presets?: number[];
  /**
   * On unless set to false. Without the field, `onSubmit` gets an empty comment.
   */
  comment?: boolean;
  /** Sends the money. If it rejects, the sheet stays as it is. */
  onSubmit(amount: number, comment: string): Promise<unknown>;
}

/** Asks for an amount and sends it. */
export function amountSheet({ title, to, button, presets = [10, 50, 100, 500], comment = true, onSubmit }: AmountOptions): void {
  const { el, body, close, signal } = sheet({
    title,
    body: html`
      <div class="pay-who">${avatar(to, 56)}<div class="grow"><b class="name">${to.name || to.title}</b><small class="wallet-have"></small></div></div>
      <label class="pay-sum"><input inputmode="numeric" maxlength="24" placeholder="0" autocomplete="off" aria-label="Сумма"><span>₽</span></label>
      <div class="pay-set">${presets.map((preset) => html`<button type="button" class="chip" data-act="preset" data-value="${preset}">${fmt(preset)}</button>`)}</div>
      ${comment && field('comment', 'Комментарий (необязательно)', { max: LENGTHS.payment })}`,
    foot: html`<button type="button" class="btn primary wide">${button}</button>`,
  });
  const amount = $<HTMLInputElement>('.pay-sum > input', body)!;
  const words = $<HTMLInputElement>('[name="comment"]', body);
  const send = $<HTMLButtonElement>('.sheet-foot > .btn', el)!;

  // Rounds down, so a typed sum of 99.9 counts as 99. The checks below are written as `!(rubles >
  // 0)` because that also catches NaN, which `rubles <= 0` would let through.
  const wholeRubles = () => Math.floor(rublesOf(amount.value));

  // A string is shown as it is, which serves the "…" while no balance is known.
  const tellBalance = (known: number | null | string) => {
    $('.wallet-have', body)!.textContent = `Баланс: ${typeof known === 'string' ? known : coins(known)}`;
  };
  tellBalance(balance ?? '…');
  // `balance` is a live import, so the callback reads its value after the refresh and not the null
  // found here.
  if (balance === null) void refreshBalance().then(() => tellBalance(balance));
  bus.on('wallet:balance', tellBalance, { signal });

  const mark = () => {
    const rubles = wholeRubles();
    send.textContent = rubles > 0 ? `${button} ${coins(rubles)}` : button;
    // Compares text, not numbers: "100" lights up the chip for 100, while "0100" doesn't.
    for (const chip of $$('.pay-set > .chip', body)) chip.classList.toggle('active', chip.dataset.value === amount.value);
  };
  amount.addEventListener('input', mark);
  onActs(body, {
    preset({ dataset }) {
      haptic(6);
      amount.value = dataset.value!;
      // Setting `value` from code fires no `input` event, so the button and chips must be updated
      // by hand.
      mark();
    },
  });

  const submit = async () => {
    const rubles = wholeRubles();
    if (!(rubles > 0)) return void toast('Введите сумму');
    // `rubles` was read before the wait, so the celebration names the sum that was sent even if
    // the field has changed since. A rejection leaves the function here, before the sheet closes.
    await onSubmit(rubles, words?.value.trim() ?? '');
    close();
    haptic(30);
    celebrate(`−${coins(rubles)}`);
  };
  send.addEventListener('click', () => void busy(send, submit));
  // Enter may only have been meant to finish typing, so the dialog asks again.
  const ask = async () => {
    const rubles = wholeRubles();
    // Without a valid sum there is nothing to confirm. The click leads to `submit`, which shows
    // the hint.
    if (!(rubles > 0)) return send.click();
    const name = to.name || to.title;
    if (await confirmDlg(`${button} ${coins(rubles)}?`, name && `Получатель: ${name}`, button)) send.click();
  };
  body.addEventListener('keydown', (event) => {
    // During composition, Enter only accepts the suggested text. On a preset chip it must keep its
    // usual effect of pressing the chip.
    if (event.key !== 'Enter' || event.isComposing || !(event.target instanceof HTMLInputElement)) return;
    event.preventDefault();
    void ask();
  });
  // The user may have tapped another field meanwhile.
  after(SETTLED, () => !$(':focus', el) && amount.focus({ preventScroll: true }), signal);
}
