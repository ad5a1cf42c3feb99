import { offerPremium } from '#components/offerpremium';
import { list, MAX_FREE, MAX_PREMIUM, maxAccounts, type SavedAccount, saveCurrent, swapHabits } from '#core/account/accounts';
import { leaveFor } from '#core/account/signout';
import { api, offlineError } from '#core/api';
import { bus } from '#core/bus';
import { token } from '#core/net/session';
import { untilAnswered } from '#core/net/untilanswered';
import { uploadJobs } from '#core/net/uploadjobs';
import { isMe, state } from '#core/state';
import { busy, onActs } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { confirmDlg } from '#kit/dialog';
import { each, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { stillWanted } from '#kit/pages';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { showAuth } from '#screens';
import './accounts.css';

/** Asks before uploads are interrupted. Those that the device has a copy of go on when the account comes back. */
async function mayLeave(): Promise<unknown> {
  const stay = [...uploadJobs.values()].every(({ kept }) => kept);
  const then = stay ? 'они отправятся, когда вы вернётесь в этот' : 'их отправка прервётся';
  return !uploadJobs.size || confirmDlg('Файлы ещё отправляются', `Если сменить аккаунт сейчас, ${then}.`, 'Сменить');
}

/**
 * Waits until the service answers for the account: without an answer, the new page would be empty. Returns false if
 * the user has opened something else meanwhile.
 */
async function isReached({ name, token }: SavedAccount): Promise<boolean> {
  const wanted = stillWanted();
  const elsewhere = new AbortController();
  const { signal } = elsewhere;
  bus.on('tab:show', () => elsewhere.abort(), { signal });
  const ask = () =>
    api.get('/api/me', { token, signal }).catch((error) => {
      if (offlineError(error)) toast(`Нет соединения. Аккаунт ${name} откроется, как только оно появится`, 4000);
      // The account was signed out elsewhere. The next start shows the sign-in screen for it.
      if (error.status !== 401) throw error;
    });
  try {
    await untilAnswered(ask, signal);
    return wanted() && !signal.aborted;
  } finally {
    elsewhere.abort();
  }
}

let leaving = false;

/** Reloads the page for another account of this device. */
export async function switchTo(account: SavedAccount | undefined): Promise<void> {
  if (!account || account.token === token || leaving || !(await mayLeave()) || !(await isReached(account)) || leaving) return;
  leaving = true;
  await saveCurrent();
  haptic(15);
  swapHabits(state.me?.id, account.id);
  await leaveFor(account.token);
}

export async function addAccount(): Promise<void> {
  const accounts = await saveCurrent();
  if (accounts.length >= maxAccounts()) return refuse();
  if (!(await mayLeave())) return;
  await showAuth(
    (me, fresh) => {
      swapHabits(state.me?.id, me?.id);
      void leaveFor(fresh);
    },
    { closable: true, title: 'Добавить аккаунт' },
  );
}

async function refuse(): Promise<void> {
  if (state.me?.premium) return void toast(`Можно добавить не больше ${MAX_PREMIUM} аккаунтов`);
  await offerPremium('Нужен Premium', `Без Premium можно добавить ${MAX_FREE} аккаунта. С Vantiro Premium — до ${MAX_PREMIUM}.`);
}

const accountRow = (account: SavedAccount): Html => html`
  <button type="button" class="item" data-act="switch" data-id="${account.id}" ${isMe(account) && html`aria-current="true"`}>
    ${avatar(account, 40)}
    <span class="grow"><span class="name">${account.name}</span><small class="name">@${account.username}</small></span>
    ${isMe(account) && html`<span class="acc-mark">${icon('check', 18)}</span>`}
  </button>`;

/** The accounts of this device, with buttons to switch between them or add one. */
export async function accountsBlock(): Promise<HTMLElement> {
  const accounts = await saveCurrent();
  const block = h(html`
    <div>
      <h2 class="section">Аккаунты<span>${accounts.length} из ${maxAccounts()}</span></h2>
      <div class="list">
        ${each(accounts, accountRow)}
        <button type="button" class="item acc-add" data-act="add"><span class="tile orange">${icon('plus', 22)}</span><span class="grow">Добавить аккаунт</span></button>
      </div>
    </div>`);
  onActs(block, {
    switch: (row) => busy(row, async () => switchTo((await list()).find(({ id }) => id === Number(row.dataset.id)))),
    add: () => addAccount(),
  });
  return block;
}
