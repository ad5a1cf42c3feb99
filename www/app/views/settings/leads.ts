import { api } from '#core/api';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { type Act, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { type Html, html } from '#kit/html';
import { row } from '#kit/rows';
import {
  a11yPage,
  appsSheet,
  isReady,
  myBotsPage,
  openAdmin,
  openImport,
  openMusic,
  openMyBoosts,
  openPremium,
  openPrivate,
  openStorage,
  openUser,
  openWallet,
  proxyPage,
} from '#screens';

/** The opener of another family with what it is to open. It is there as soon as the opener is. */
const given = <A extends unknown[]>(open: (...args: A) => unknown, args: () => A): (() => unknown) =>
  isReady(open) ? () => open(...args()) : (open as () => unknown);

async function openSupport(): Promise<void> {
  const { id } = await api.get<{ id: number }>('/api/support/bot');
  await openPrivate(id);
}

async function signOut(): Promise<void> {
  if (await confirmDlg('Выйти из аккаунта?', '', 'Выйти', true)) bus.emit('logout');
}

/** Where the rows of the settings lead, by their names. */
const LEADS = {
  profile: given(openUser, (): [number] => [state.me!.id]),
  admin: openAdmin,
  wallet: openWallet,
  premium: openPremium,
  boosts: openMyBoosts,
  storage: openStorage,
  a11y: a11yPage,
  proxy: proxyPage,
  music: openMusic,
  bots: myBotsPage,
  apps: appsSheet,
  import: openImport,
  support: openSupport,
  logout: signOut,
} satisfies Record<string, () => unknown>;

export type Lead = keyof typeof LEADS;

/** The row that leads there, unless the screen is still to come. */
export const lead = (name: Lead, label: string | Html, options: Parameters<typeof row>[2]): Html | false =>
  isReady(LEADS[name]) && row(name, label, options);

/** A list of those of its rows that there are. */
export const listOf = (...rows: (Html | false)[]): Html | false => rows.some(Boolean) && html`<div class="list">${rows}</div>`;

const opening = new Set<string>();

/** A screen may take a moment to load: a second tap meanwhile opens no second one. */
async function follow(name: string, open: () => unknown): Promise<void> {
  if (opening.has(name)) return;
  opening.add(name);
  try {
    await open();
  } catch (error) {
    showError(error);
  } finally {
    opening.delete(name);
  }
}

/** For `onActs`: what the rows do. */
export const leads: Record<string, Act> = Object.fromEntries(
  Object.entries(LEADS).map(([name, open]) => [name, () => void follow(name, () => open())]),
);
