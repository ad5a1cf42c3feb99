import type { WalletInfo, WalletOperation, WalletSide } from '#common/types';
import { api } from '../api';
import { latest } from '../async';
import { bus } from '../bus';
import { list, number, record, time } from '../records';

/** The user's money in rubles, as the service last told it; null until then. */
export let balance: number | null = null;

function take(rubles: number): void {
  balance = rubles;
  bus.emit('wallet:balance', rubles);
}

export const checkWallet = record<WalletInfo>(
  {
    balance: number,
    tied: number,
    history: list(record<WalletOperation>({ id: number, amount: number, created_at: time }, ['id'], { amount: 0, created_at: 0 })),
  },
  ['balance', 'history'],
);

/** The address of the wallet, with the operations of one side `only`, or the page behind `after`. */
export function walletPath(only?: WalletSide, after?: number): string {
  const asked = new URLSearchParams({ ...(only && { only }), ...(after && { after: String(after) }) });
  return `/api/wallet${asked.size ? `?${asked}` : ''}`;
}

const begin = latest();

/** Loads the wallet. Without an answer the last balance stays, and this returns null. */
export async function refreshBalance(only?: WalletSide): Promise<WalletInfo | null> {
  const current = begin();
  try {
    const wallet = await api.get(walletPath(only), { as: checkWallet });
    if (current()) take(wallet.balance);
    return wallet;
  } catch {
    return null;
  }
}

// Reloads only a balance that some screen has shown.
bus.on('resync', () => balance !== null && void refreshBalance());
bus.on('ws:wallet', ({ balance: rubles }) => {
  if (typeof rubles !== 'number') return;
  // Drops an answer that is on its way: it is older than this frame.
  begin();
  take(rubles);
});
