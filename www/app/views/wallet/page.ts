/*
 * Runs the wallet page: balance card, withdrawal requests and a history that can be filtered and
 * loads page by page. Everything passes through `draw`, which fetches the wallet and the requests,
 * redraws the top and then builds or reloads the list. The filter, the eye button, finished
 * transfers and withdrawals, and news from the bus all lead back to it. Its runs may overlap, so
 * after each wait a run goes on only if it is still the newest and the page is open.
 */
import { ago } from '#common/format';
import { coins, fmt } from '#common/money';
import { own } from '#common/own';
import type { WithdrawalRequest } from '#common/records/wallet';
import type { WalletInfo, WalletOperation, WalletSide } from '#common/types';
import { paySection } from '#components/paylook';
import { pickUsers } from '#components/pickers';
import { checkWallet, refreshBalance, walletPath } from '#core/account/wallet';
import { api } from '#core/api';
import { afterFrame, debounce, latest } from '#core/async';
import { bus } from '#core/bus';
import { lsPlain } from '#core/ls';
import { all, number, record, text, time, word } from '#core/records';
import { onActs } from '#kit/actions';
import { againButton } from '#kit/again';
import { choices } from '#kit/choices';
import { $, each, fill, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page, stack } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { type RemoteList, remoteList } from '#kit/remotelist';
import { facts } from '#kit/rows';
import { emptyState, skeletonList } from '#kit/states';
import { haptic } from '#kit/touch';
import { operationRow, roundTile } from './operations';
import { sendTransfer } from './transfer';
import { leastOf, withdraw } from './withdraw';
import './wallet.css';

const answer = all(record<WithdrawalRequest>({ id: number, amount: number, card: text, status: word, created_at: time }, ['id', 'amount']));

const SETTLES = 400;

const HIDDEN = 'wl_hide';
/**
 * Only a stored 1 hides the balance. A missing or unexpected value leaves it visible.
 */
const isHidden = (): boolean => lsPlain.get<unknown>(HIDDEN) === 1;

const STATES: Record<string, [label: string, colour: string]> = {
  pending: ['В обработке', 'var(--warn)'],
  paid: ['Выплачено', 'var(--ok)'],
  rejected: ['Отклонено', 'var(--danger)'],
};

/**
 * A status without an entry in `STATES` gives a row without a tag.
 */
function requestRow({ amount, method_name, card, created_at, comment, status }: WithdrawalRequest): Html {
  const state = own(STATES, status);
  return html`
    <div class="item">
      ${roundTile('download', '#ff9500')}
      <span class="grow">
        <span>${coins(amount)} · ${method_name || 'Карта'}</span>
        <small>${facts(card, ago(created_at), comment)}</small>
        ${state && html`<span class="tag" style="--c:${state[1]}">${state[0]}</span>`}
      </span>
    </div>`;
}

const total = ({ balance }: WalletInfo, veiled: boolean): Html => {
  const sum = veiled ? '••••' : fmt(balance);
  // `--n` is the number of characters for the styles to use: the sum, plus two for the no-break
  // space and the rouble sign. "500" gives 5. The veiled sum always gives 6, so it doesn't betray
  // how long the real one is.
  return html`<span style="--n:${sum.length + 2}">${sum}<i>\u00A0₽</i></span>`;
};

const eye = (veiled: boolean): Html => icon(veiled ? 'eyeOff' : 'eye');
const eyeLabel = (veiled: boolean): string => (veiled ? 'Показать баланс' : 'Скрыть баланс');

/**
 * Value, label and text for an empty list. The empty value stands for both sides, and its chip is
 * the one checked at the start.
 */
const FILTERS = [
  ['', 'Все', 'Операций пока нет'],
  ['in', 'Поступления', 'Поступлений пока нет'],
  ['out', 'Списания', 'Списаний пока нет'],
] as const;

const about = (wallet: WalletInfo): string => `Переводите рубли друзьям и выводите на карту от ${coins(leastOf(wallet))}.`;

/**
 * The line about pending money and the section of requests are left out when there is nothing to
 * show. At most the first five requests appear, in the order in which they came.
 */
const summary = (wallet: WalletInfo, requests: WithdrawalRequest[], veiled: boolean): Html => html`
  <div class="wallet-card">
    <header>${icon('wallet', 20)}<span class="grow">Общий баланс</span><button type="button" class="icon-btn" data-act="eye" aria-label="${eyeLabel(veiled)}">${eye(veiled)}</button></header>
    <b>${total(wallet, veiled)}</b>
    ${!!wallet.pending_withdraw && html`<p>${icon('clock', 18)}На выводе ${coins(wallet.pending_withdraw)}</p>`}
  </div>
  <div class="wallet-keys">
    <button type="button" class="btn primary" data-act="send">${icon('send', 20)}Перевести</button>
    <button type="button" class="btn" data-act="withdraw">${icon('download', 20)}Вывести</button>
  </div>
  ${requests.length > 0 && html`${paySection('Заявки на вывод')}<div class="list">${each(requests.slice(0, 5), requestRow)}</div>`}
  ${paySection('История')}`;

/** The placeholder until the first answer. */
const frame = html`
  <div class="wallet-top">
    <div class="wallet-card"><span class="sk" style="width:45%;height:20px;margin-block:12px"></span><span class="sk" style="width:60%;height:44px"></span></div>
    <h2 class="section"></h2>
  </div>
  <div class="chips wallet-filter" role="radiogroup" aria-label="Какие операции" hidden>${FILTERS.map(
    ([value, label]) =>
      html`<button type="button" class="chip" role="radio" aria-checked="${!value}" data-value="${value}">${label}</button>`,
  )}</div>
  <div class="wallet-history"><div class="list">${skeletonList(5)}</div></div>
  <p class="note" hidden></p>`;

/**
 * Shows placeholders at once and fills them with the first answer. Nothing happens if the wallet
 * is already the topmost page.
 */
export function openWallet(): void {
  // Notices about money also open the wallet. An open one updates by itself.
  if (stack.at(-1)?.el.classList.contains('wallet-page')) return;
  const { el, signal } = page({ title: 'Кошелёк', cls: 'wallet-page', body: html`<div class="page-body">${frame}</div>` });
  const body = $('.page-body', el)!;
  const begin = latest();
  // Stays null until the first success. That tells `draw` whether a failure needs an error screen
  // or can be passed over.
  let wallet: WalletInfo | null = null;
  let requests: WithdrawalRequest[] = [];
  let list: RemoteList<WalletOperation> | undefined;
  /** The chosen side of the history; undefined for both. */
  let only: WalletSide | undefined;
  /** The side for which the list was loaded. */
  let listed: WalletSide | undefined;

  /**
   * Puts the newest page in front of the loaded list. If both overlap, the older rows stay, so that a user who has
   * scrolled down keeps their place.
   */
  const newest = ({ history, next }: WalletInfo) => {
    // Rows loaded for another side must not be joined to this one, so after a change of filter the
    // list starts from nothing.
    const known = listed === only ? (list?.items ?? []) : [];
    listed = only;
    // Looks for the last new row among the known ones. With 9, 8, 7, 6 loaded and a new page 11,
    // 10, 9, 8, it is found at 1, so 7 and 6 stay below and loading goes on after 6. Without an
    // overlap, rows between the two could be absent, so the old ones are dropped. Without `next`,
    // the answer already reaches the end.
    const last = next ? known.findIndex(({ id }) => id === history.at(-1)?.id) : -1;
    const below = last < 0 ? [] : known.slice(last + 1);
    return { items: [...history, ...below], next: below.at(-1)?.id ?? next };
  };

  // Needs `wallet`, and must run only once per page, as it attaches the filter and creates the
  // list.
  const build = () => {
    choices($('.wallet-filter', body)!, (value) => {
      only = (value || undefined) as WalletSide | undefined;
      // The loaded operations of this side show at once.
      const known = wallet!.history.filter(({ incoming }) => !only || incoming === (only === 'in'));
      // If the page held so far has no row of the chosen side, the old list stays until `draw` has
      // the answer.
      if (known.length) list?.show(known);
      void draw();
    });
    list = remoteList<WalletOperation, number>($('.wallet-history', body)!, {
      async load({ after }) {
        // The first page came with the balance, so it needs no request of its own. Only older
        // pages are fetched below.
        if (!after) return newest(wallet!);
        const { history, next } = await api.get(walletPath(only, after), { as: checkWallet, signal });
        return { items: history, next };
      },
      row: operationRow,
      empty: () => emptyState('wallet', FILTERS.find(([value]) => value === (only ?? ''))![2], only ? '' : about(wallet!)),
      signal,
    });
  };

  const draw = async () => {
    // Makes this the newest run. Without it, a slow answer for the previous filter could overwrite
    // that of the current one.
    const current = begin();
    // The requests are less important than the balance: if they fail, the last known ones are used
    // and the page is still drawn.
    const [found, withdrawals] = await Promise.all([
      refreshBalance(only),
      api.get('/api/wallet/withdrawals', { as: answer, signal }).catch(() => requests),
    ]);
    if (!current() || signal.aborted) return;
    if (!found) {
      // An old balance is better than an error message.
      if (wallet) return;
      const why = 'Проверьте соединение и попробуйте ещё раз';
      return fill(body, emptyState('wallet', 'Не удалось загрузить кошелёк', why, againButton(null)));
    }
    // The error screen has replaced the whole body, so a successful retry must first put the frame
    // back.
    if (!$('.wallet-top', body)) fill(body, frame);
    // Must come before the list is built or reloaded, because its first page is read from
    // `wallet`.
    wallet = found;
    requests = withdrawals;
    redraw($('.wallet-top', body)!, summary(found, requests, isHidden()));
    if (list) void list.reload();
    else {
      // Building the page during its opening animation would make that stutter on a slow phone.
      await afterFrame();
      // Another run may have begun during the wait. It finds no list yet and builds it itself, so
      // going on here would build it twice.
      if (!current() || signal.aborted) return;
      build();
    }
    // Hides the filter only if there are no operations at all. When just the chosen side is empty,
    // the chips must stay so that the user can switch back.
    const none = !only && !found.history.length;
    $('.wallet-filter', body)!.hidden = none;
    const note = $(':scope > .note', body)!;
    note.hidden = none;
    note.textContent = about(found);
  };

  onActs(body, {
    // The handlers sit on the body, which stays when its content is replaced, so the button on the
    // error screen works too.
    again: () => void draw(),
    eye(button) {
      haptic(10);
      const veiled = !isHidden();
      lsPlain.set(HIDDEN, veiled ? 1 : 0);
      // Doesn't wait for the request, so it also works offline.
      if (wallet) fill($('.wallet-card > b', body)!, total(wallet, veiled));
      // The button is changed here as well as by the later redraw, so that icon and label match
      // the sum even if the request fails.
      fill(button, eye(veiled));
      button.ariaLabel = eyeLabel(veiled);
      void draw();
    },
    async send() {
      haptic(10);
      // If the picker gives back nothing, the empty array leaves `user` undefined and no transfer
      // starts.
      const [user] = (await pickUsers({ title: 'Кому перевести?', multiple: false, onlyPeople: true })) ?? [];
      if (user) sendTransfer(user, draw);
    },
    withdraw() {
      haptic(10);
      // The form takes its data from the loaded wallet, so before the first answer the button only
      // vibrates.
      if (wallet) void withdraw(wallet, draw);
    },
  });
  // One operation causes several frames.
  const soon = debounce(SETTLES, () => void draw());
  for (const news of ['ws:wallet', 'resync'] as const) bus.on(news, soon, { signal });
  // When a withdrawal is paid out, its state changes but not the balance, so there is no `ws:wallet`.
  bus.on('ws:notify', ({ kind }) => kind === 'withdraw' && soon(), { signal });
  // A delayed redraw that is still waiting would otherwise send requests for a page that has been
  // closed.
  signal.addEventListener('abort', soon.cancel);
  void draw();
}
