/*
 * Opens the sheet in which money is withdrawn to a card, a phone or a game account. One
 * destination field serves all three ways: `choose` gives it the label, keyboard and mask of the
 * chosen one. The amount is checked against the minimum and against `available`, which follows the
 * balance while the sheet is open, and only then is the request sent.
 */
import { LENGTHS } from '#common/limits';
import { coins, fmt, rublesOf } from '#common/money';
import type { WithdrawMethod } from '#common/records/wallet';
import type { WalletInfo } from '#common/types';
import { isShort, pay } from '#components/pay';
import { refreshBalance } from '#core/account/wallet';
import { bus } from '#core/bus';
import { busy, onActs } from '#kit/actions';
import { choices } from '#kit/choices';
import { modal } from '#kit/dialog';
import { field } from '#kit/form';
import { $, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { applyMask, MASKS } from './masks';
import '#components/paylook';
import './wallet.css';

/** The smallest amount for a withdrawal: the staff's setting, or one kopeck. */
export const leastOf = ({ withdraw_min = 0 }: WalletInfo): number => Math.max(withdraw_min, 0.01);

/**
 * What changes on the sheet and in the final message when another way is chosen.
 */
interface Way {
  icon: IconName;
  label: string;
  /** The label of the field for the destination. */
  target: string;
  inputmode: string;
  autocomplete: string;
  hint: string;
  /** Completes the sentence "… ₽ поступят". */
  where: string;
}

/**
 * The buttons appear in the order of these keys. `card` is the way chosen at the start, both in
 * the markup and in `method`, and the two must agree.
 */
const WAYS: Record<WithdrawMethod, Way> = {
  card: {
    icon: 'wallet',
    label: 'Карта РФ',
    target: 'Номер карты',
    inputmode: 'numeric',
    autocomplete: 'cc-number',
    hint: 'Любая карта российского банка (Мир, Visa, Mastercard)',
    where: 'на карту',
  },
  phone: {
    icon: 'phone',
    label: 'Мобильная связь',
    target: 'Номер телефона',
    inputmode: 'tel',
    autocomplete: 'tel',
    hint: 'Пополним баланс вашего мобильного номера',
    where: 'на баланс телефона',
  },
  game: {
    icon: 'bolt',
    label: 'Vantiro Online',
    target: 'Игровой ник',
    inputmode: 'text',
    autocomplete: 'off',
    hint: 'Рубли поступят на игровой аккаунт Vantiro Online',
    where: 'на аккаунт Vantiro Online',
  },
};

/** Cuts an amount to whole kopecks. `toFixed` first corrects floating point errors: 256.03 × 100 is 25602.999… */
export const wholeKopecks = (rubles: number): number => Math.floor(Number((rubles * 100).toFixed(6))) / 100;

/** Opens the sheet for a withdrawal. */
export async function withdraw(known?: WalletInfo, onDone?: () => void): Promise<void> {
  // A caller that already has the wallet saves a request. Without it, and without an answer, no
  // sheet is opened.
  const wallet = known ?? (await refreshBalance());
  if (!wallet) return;
  const { tied = 0 } = wallet;
  const minimum = leastOf(wallet);
  const { el, body, close, signal } = sheet({
    title: 'Вывод средств',
    full: true,
    body: html`
      <div class="pay-who"><div class="grow"><small>Доступно</small><b class="wallet-have"></b></div><button type="button" class="btn small" data-act="all">Всё</button></div>
      <label class="pay-sum"><input inputmode="decimal" maxlength="24" placeholder="${fmt(minimum)}" autocomplete="off" aria-label="Сумма"><span>₽</span></label>
      <p class="hint wallet-min">Минимум ${coins(minimum)}${!!tied && `. Ещё ${coins(tied)} — стартовые: их можно только потратить`}</p>
      <div class="qa-row wallet-ways" role="radiogroup" aria-label="Куда вывести">${Object.entries(WAYS).map(
        ([key, { icon: sign, label }]) =>
          html`<button type="button" class="qa" role="radio" aria-checked="${key === 'card'}" data-value="${key}">${icon(sign)}${label}</button>`,
      )}</div>
      <p class="hint wallet-hint"></p>
      <div class="wallet-fields">
        ${field('card', WAYS.card.target, { max: LENGTHS.card, plain: true })}
        ${field('holder', 'Имя и фамилия владельца (необязательно)', { max: LENGTHS.holder, autocomplete: 'cc-name' })}
      </div>
      <p class="note">Заявку проверяет администратор, обычно в течение 1–3 дней. Рубли списываются сразу, а если заявку отклонят — вернутся на баланс.</p>`,
    foot: html`<button type="button" class="btn primary wide">Создать заявку на вывод</button>`,
  });
  const amount = $<HTMLInputElement>('.pay-sum > input', body)!;
  const target = $<HTMLInputElement>('[name="card"]', body)!;
  const holder = $<HTMLInputElement>('[name="holder"]', body)!;
  // The button is in the foot of the sheet, outside `body`, so it is looked up from `el`.
  const send = $<HTMLButtonElement>('.sheet-foot > .btn', el)!;
  let method: WithdrawMethod = 'card';

  let available = 0;
  const showAvailable = (rubles: number) => {
    // Starting money can be spent but not withdrawn. With a balance of 1000 and 300 tied, 700 is
    // available; when more is tied than there is, the result is 0 and not a negative sum.
    available = Math.max(rubles - tied, 0);
    $('.wallet-have', body)!.textContent = coins(available);
  };
  showAvailable(wallet.balance);
  // If the answer to a withdrawal was lost, the balance shows whether it went through.
  bus.on('wallet:balance', showAvailable, { signal });

  const choose = (key: string) => {
    method = key as WithdrawMethod;
    const way = WAYS[method];
    $('.wallet-hint', body)!.textContent = way.hint;
    target.nextElementSibling!.textContent = way.target;
    target.inputMode = way.inputmode;
    target.autocomplete = way.autocomplete as AutoFill;
    // Drops what was typed for the previous way, because a card number means nothing as a phone
    // number. A way without a mask starts empty.
    target.value = MASKS[method]?.start ?? '';
    // The owner's name is asked for only with a card.
    holder.closest<HTMLElement>('.field-box')!.hidden = method !== 'card';
  };
  // Fills in the hint and the field's settings for the first way, which the markup leaves out.
  choose(method);
  choices($('.wallet-ways', body)!, choose);
  target.addEventListener('input', () => {
    // Looked up on each input, since the way may have changed since the listener was added.
    const mask = MASKS[method];
    if (mask) applyMask(target, mask);
  });
  onActs(body, {
    all() {
      // Cut down and never rounded up, so the filled-in sum can't exceed what is available:
      // 1234.567 gives 1234.56.
      amount.value = String(wholeKopecks(available));
    },
  });

  send.addEventListener('click', () => {
    const rubles = rublesOf(amount.value);
    // The negation also refuses NaN, for which every comparison is false.
    if (!(rubles >= minimum)) return void toast(`Минимальная сумма — ${coins(minimum)}`);
    // Compared with `available` and not with the whole balance, so tied rubles don't count.
    if (isShort(rubles, available)) return void toast('Недостаточно рублей');
    void busy(send, async () => {
      // When the payment fails this throws, and the sheet stays open with everything that was
      // typed.
      await pay('/api/wallet/withdraw', { amount: rubles, method, card: target.value, holder: holder.value.trim() });
      close();
      haptic(30);
      // `onDone` waits until this message is closed, so the caller continues after it has been
      // dismissed.
      void modal({
        title: 'Заявка создана',
        text: `${coins(rubles)} поступят ${WAYS[method].where} после проверки администратором. Статус заявки виден в кошельке.`,
        buttons: [{ label: 'Хорошо', cls: 'primary' }],
      }).then(onDone);
    });
  });
}
