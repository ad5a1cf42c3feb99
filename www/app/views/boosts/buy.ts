/*
 * Sells votes for a chat or bot in a sheet, and holds the arithmetic of counts that goes with it.
 * A tapped offer and a typed number both end in `choose`, which keeps the one current count and
 * redraws the pay button from it. Paying reads that count, checks the balance, sends the order and
 * then reports back through `onDone`, so that the opener can load the new level.
 */
import { plural, pluralForm, quoted } from '#common/format';
import { coins } from '#common/money';
import type { BoostStatus, Target } from '#common/records/boosts';
import { celebrate } from '#components/celebrate';
import { buy, isShort } from '#components/pay';
import { balance, refreshBalance } from '#core/account/wallet';
import { busy, onActs } from '#kit/actions';
import { $, $$, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';

/** The votes missing for the next level; 0 at the highest. */
export const neededOf = ({ votes, next }: BoostStatus): number => (next ? Math.max(1, next - votes) : 0);

/** The counts to choose from: the usual ones and the missing votes, up to the most that can be bought at once. */
export const countsFor = (needed: number, most = Number.POSITIVE_INFINITY): number[] =>
  [...new Set([1, 5, 10, 25, 50, needed])].filter((count) => count > 0 && count <= most).sort((a, b) => a - b);

/** The entered count within its limits; 0 for anything that isn't a count. */
export const countOf = (value: string | undefined, most = Number.POSITIVE_INFINITY): number =>
  Math.min(most, Math.max(0, Math.trunc(Number(value)) || 0));

/** The toast after voting: the new level, or `done`. */
export const newsOf = (before: number, level: number, done: string): string => (level > before ? `🚀 Уровень ${level}!` : done);

/**
 * Rounds to hundredths, because the product of fractions may be slightly off: 3 × 0.1 gives
 * 0.30000000000000004, which becomes 0.3.
 */
const costOf = (count: number, price: number): number => Math.round(count * price * 100) / 100;

function lead(status: BoostStatus): Html {
  const { level, next, buy } = status;
  const needed = neededOf(status);
  const missing = html`До ${level + 1} уровня не хватает <b>${needed} ${pluralForm(needed, 'голоса', 'голосов', 'голосов')}</b>.`;
  // A missing or zero number of days means that the votes don't expire.
  const term = buy?.days
    ? `Купленные голоса действуют ${plural(buy.days, 'день', 'дня', 'дней')}.`
    : 'Купленные голоса действуют навсегда.';
  return html`<p class="level-lead">${next ? missing : 'Максимальный уровень уже достигнут — голоса укрепят позицию.'} ${term}</p>`;
}

/** Opens the sheet that sells votes. There is no confirmation, so the button is disabled during the payment. */
export async function buyVotes(aim: { type: Target; id: number; title: string }, status: BoostStatus, onDone: () => void): Promise<void> {
  // Without a limit `most` stays undefined, and the helpers' default of infinity applies.
  const { price = 0, most } = status.buy ?? {};
  const needed = neededOf(status);
  // Awaited before the sheet opens, because the balance is written into its body once and not
  // updated there.
  await refreshBalance();
  const { body, el, close, signal } = sheet({
    title: `Голоса для ${quoted(aim.title)}`,
    body: html`
      ${lead(status)}
      <div class="level-counts">${countsFor(needed, most).map(
        (count) => html`
          <button type="button" class="shop-good${count === needed && ' needed'}" data-act="choose" data-value="${count}" aria-pressed="false">
            ${count === needed && html`<span class="tag">до уровня</span>`}<span>${icon('bolt', 18)} ${count}</span><small>${coins(costOf(count, price))}</small>
          </button>`,
      )}</div>
      <label class="field"><input inputmode="numeric" maxlength="6" placeholder=" " autocomplete="off"><span class="field-name">Своё количество</span></label>
      <p class="hint">Баланс: ${coins(balance ?? 0)}</p>`,
    foot: html`<button type="button" class="btn primary wide"></button>`,
  });
  const [own, button] = [$<HTMLInputElement>('input', body)!, $<HTMLButtonElement>('.sheet-foot > .btn', el)!];
  // The count that the button sells; 0 while nothing is chosen. Only `choose` changes it, so the
  // button's words and the order agree.
  let chosen = 0;

  const choose = (count: number) => {
    chosen = count;
    // Compares by value, so typing 5 also marks the offer of 5, and typing 7 unmarks them all.
    for (const other of $$('[data-act="choose"]', body)) {
      const on = Number(other.dataset.value) === count;
      other.classList.toggle('active', on);
      other.ariaPressed = String(on);
    }
    button.disabled = !count;
    const words = `Купить ${plural(count, 'голос', 'голоса', 'голосов')} за ${coins(costOf(count, price))}`;
    fill(button, count ? html`${icon('bolt', 20)}${words}` : html`Выберите количество`);
  };
  // The button is created empty; this gives it its first words and disables it.
  choose(0);

  // The field keeps what was typed, while the button shows the count within the limit: with a
  // limit of 1000, typing 1500 offers 1000.
  own.addEventListener('input', () => choose(countOf(own.value, most)));
  onActs(
    body,
    {
      choose: ({ dataset }) => {
        haptic(6);
        // Setting the value from code fires no input event, so this doesn't reset the choice made
        // next.
        own.value = '';
        choose(Number(dataset.value));
      },
    },
    { signal },
  );

  const order = async () => {
    // Fixed for the whole order, since another count may be chosen while the payment is running.
    const count = chosen;
    const cost = costOf(count, price);
    if (isShort(cost)) {
      close();
      return void toast(`Не хватает рублей: нужно ${coins(cost)}`);
    }
    // Handed to the payment for the case that the terms on show no longer hold: the sheet was
    // drawn from the old status, so it closes and the opener loads a new one.
    const renew = () => {
      close();
      onDone();
    };
    // A refusal throws here, which skips everything below: the sheet stays open with the same
    // choice and can be used again.
    const { level } = await buy<{ level: number }>(`/api/boosts/${aim.type}/${aim.id}/buy`, status.buy ?? {}, { count }, renew);
    close();
    haptic(30);
    celebrate(`⚡ +${count}`);
    // `status` still holds the level from before the purchase, which is what the new one is
    // compared with.
    toast(newsOf(status.level, level, `Куплено голосов: ${count}`));
    onDone();
  };
  button.onclick = () => void busy(button, order);
}
