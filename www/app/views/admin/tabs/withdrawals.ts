/*
 * Lists withdrawal requests and records what the staff did with them; no money is sent from here.
 * `read` checks the answer, `card` draws a request, and the handlers copy the destination or
 * settle the request through `list.decide`. Both decisions ask first, in a dialog that repeats the
 * details through `summary`. `plainTarget` prepares the destination for copying, while the card
 * shows it unchanged.
 */
import { ago } from '#common/format';
import { coins } from '#common/money';
import type { WithdrawalRequest } from '#common/records/admin';
import { all, type Fields, flag, number, PERSON, record, text, word } from '#core/records';
import { copyText } from '#kit/clipboard';
import { confirmDlg } from '#kit/dialog';
import { type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { askReason } from '../ask';
import { type Requests, requests, toned } from '../requests';
import type { StaffTab, Tab } from '../tab';
import { asker } from '../who';

type Payee = NonNullable<WithdrawalRequest['user']>;
/**
 * The payee has more fields than a plain person: the card shows the balance and the earnings, and
 * warns about a ban.
 */
const checkPayee = record<Payee>({ ...(PERSON as Fields<Payee>), balance: number, earned: number, banned: flag }, ['id'], {
  name: '',
  banned: false,
  balance: 0,
  earned: 0,
});
const read = all(
  record<WithdrawalRequest>(
    {
      id: number,
      user: checkPayee,
      amount: number,
      method: word,
      method_name: text,
      card: text,
      holder: text,
      comment: text,
      status: word,
      created_at: number,
      processed_at: number,
    },
    ['id', 'amount'],
    { card: '', status: 'pending', created_at: 0 },
  ),
);

/**
 * A method without an entry here gets the wallet icon in `card`.
 */
const SIGNS = { card: 'wallet', phone: 'phone', game: 'bolt' } as const;

/** The destination for copying. Banks expect only digits; the name in a game stays as it is. */
export const plainTarget = ({ method, card }: Pick<WithdrawalRequest, 'method' | 'card'>): string =>
  method === 'game' ? card : card.replace(/[\s-]/g, '');

/** Recipient, amount and destination in one line, since dialogs cover the card. */
const summary = ({ user, amount, method_name = 'Карта РФ', card }: WithdrawalRequest): string =>
  [user?.name ?? 'удалённый аккаунт', coins(amount), `${method_name} ${card}`.trim()].join(', ');

const card = (request: WithdrawalRequest): Html => {
  // The defaults apply to undefined only: a request without a method counts as a card payment and
  // shows the holder's line. The destination isn't unpacked, since `card` is also this function's
  // name; the markup reads `request.card`.
  const { user, amount, method = 'card', method_name = 'Карта РФ', holder, comment, status, created_at, processed_at } = request;
  return html`
    <article class="card adm-req">
      ${asker(user, created_at, html`<strong>${coins(amount)}</strong>`)}
      ${user?.banned && html`<div>${toned('bad', 'аккаунт заблокирован')}</div>`}
      <div class="adm-pay">
        ${icon(SIGNS[method] ?? 'wallet')}
        <span class="grow"><small>${method_name}:</small>${request.card || '—'}</span>
        ${request.card && html`<button type="button" class="icon-btn" data-act="copy" aria-label="Копировать">${icon('copy')}</button>`}
      </div>
      <p>${method === 'card' && html`Владелец карты: <b>${holder || '—'}</b><br>`}Баланс: ${coins(user?.balance)} · заработал в чате: ${coins(user?.earned)}${
        comment && html`<br>Комментарий: ${comment}`
      }</p>
      ${
        status === 'pending'
          ? html`<div class="adm-acts">
              <button type="button" class="btn" data-act="reject">Отклонить</button>
              <button type="button" class="btn soft" data-act="pay">${icon('check', 20)}Выплачено</button>
            </div>`
          : toned(
              status === 'paid' ? 'ok' : 'bad',
              `${status === 'paid' ? 'Выплачено' : 'Отклонено'}${processed_at ? ` · ${ago(processed_at)}` : ''}`,
            )
      }
    </article>`;
};

/** Withdrawals, which the staff pay by hand and confirm here. */
function withdrawals(box: HTMLElement, tab: Tab): void {
  // The handlers below use `list` themselves, which works because they run only after a tap, when
  // it has been assigned.
  const list: Requests<WithdrawalRequest> = requests<WithdrawalRequest>(box, tab, {
    path: '/api/admin/withdrawals',
    read,
    statuses: [
      { value: 'pending', label: 'Новые' },
      { value: 'paid', label: 'Выплаченные' },
      { value: 'rejected', label: 'Отклонённые' },
    ],
    card,
    acts: {
      // For a card, `2200 1234-56` is copied as `2200123456`. A name in a game keeps its spaces
      // and hyphens.
      copy: (request) => copyText(plainTarget(request)),
      async pay(request, button) {
        // The transfer happens elsewhere, so the dialog asks whether it was really made and names
        // recipient, amount and destination. A ban adds a warning but doesn't prevent the payment.
        const agreed = await confirmDlg(
          'Отметить как выплаченную?',
          `Подтвердите, что вы перевели деньги: ${summary(request)}.${request.user?.banned ? '\nЭтот аккаунт заблокирован.' : ''}`,
          'Выплачено',
        );
        // Without consent nothing is sent and the request stays as it is.
        if (agreed) await list.decide(request, button, { action: 'paid' }, 'Заявка закрыта');
      },
      async reject(request, button) {
        // The dialog says that the roubles return to the user's balance. The request sent from
        // here carries only the action and the comment, so the refund itself is up to the server.
        // A comment from a failed attempt is filled in again.
        const comment = await askReason({
          title: 'Отклонить заявку?',
          text: `Рубли вернутся пользователю на баланс: ${summary(request)}.`,
          button: 'Отклонить',
          value: list.failed(request)?.comment,
        });
        // Only null, the cancelled dialog, stops the rejection; an empty comment would still be
        // sent.
        if (comment !== null) await list.decide(request, button, { action: 'reject', comment }, 'Заявка отклонена');
      },
    },
    empty: ['cash', 'Новых заявок нет', 'Здесь появятся заявки пользователей на вывод рублей на карту'],
  });
}

export default {
  key: 'wd',
  title: 'Выводы',
  icon: 'cash',
  sub: 'Заявки на вывод средств',
  place: ['Деньги', 2],
  duty: 'service',
  waits: 'withdrawals',
  news: 'withdraw',
  draw: withdrawals,
} satisfies StaffTab;
