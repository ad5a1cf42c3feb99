import type { WalletInfo, WalletOperation, WalletSide } from '#common/types';
import { api } from '../api';
import { latest } from '../async';
import { bus } from '../bus';
import { list, number, record, time } from '../records';

/** What the user has, in rubles, as the service told last; null before that. Only the service adds and takes away. */
export let balance: number | null = null;

function take(rubles: number): void {
  balance = rubles;
  bus.emit('wallet:balance', rubles);
}

/** An answer of `walletPath`. */
export const checkWallet = record<WalletInfo>(
  {
    balance: number,
    tied: number,
    history: list(record<WalletOperation>({ id: number, amount: number, created_at: time }, ['id'], { amount: 0, created_at: 0 })),
  },
  ['balance', 'history'],
);

/** Where the wallet is asked for, with the operations of one side alone, and with those that follow `after`. */
export function walletPath(only?: WalletSide, after?: number): string {
  const asked = new URLSearchParams({ ...(only && { only }), ...(after && { after: String(after) }) });
  return `/api/wallet${asked.size ? `?${asked}` : ''}`;
}

const begin = latest();

/** Asks for the wallet. Without an answer the last balance stays, and this gives null. */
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

// A balance that nobody has looked at yet needn't be kept right.
bus.on('resync', () => balance !== null && void refreshBalance());
bus.on('ws:wallet', ({ balance: rubles }) => {
  if (typeof rubles !== 'number') return;
  // An answer that is on its way was made before.
  begin();
  take(rubles);
});
