import { api } from './api';
import { bus } from './bus';
import type { WalletInfo } from './types';

/** What the user has, in rubles, as the service told last; null before that. Only the service adds and takes away. */
export let balance: number | null = null;

function take(rubles: number): void {
  balance = rubles;
  bus.emit('wallet:balance', rubles);
}

/** Asks for the wallet. Without an answer the last balance stays, and this gives null. */
export async function refreshBalance(): Promise<WalletInfo | null> {
  try {
    const wallet = await api.get<WalletInfo>('/api/wallet');
    take(wallet.balance);
    return wallet;
  } catch {
    return null;
  }
}

// Only who has seen it needs it to be right.
bus.on('resync', () => balance !== null && void refreshBalance());
bus.on('ws:wallet', ({ balance: rubles }) => typeof rubles === 'number' && take(rubles));
