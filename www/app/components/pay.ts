import { ApiError, api, isUnanswered, requestKey } from '#core/api';
import { bus } from '#core/bus';
import { coins } from '#core/format';
import { balance, refreshBalance } from '#core/wallet';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';

export const TOO_LITTLE = 'Недостаточно рублей на балансе';

/** Whether the balance is enough for it; if not, the user is told. A balance that can't be read stops nobody: the service decides. */
export async function canPay(price: number): Promise<boolean> {
  await refreshBalance();
  if (balance === null || balance >= price) return true;
  toast(TOO_LITTLE);
  return false;
}

/** Asks whether to buy something, if the balance is enough for it. `what` is told along with the price: "12 стикеров". */
export async function agreeToBuy(title: string, price: number, what = ''): Promise<boolean> {
  return (await canPay(price)) && !!(await confirmDlg(`Купить «${title}»?`, `${what && `${what} за `}${coins(price)}`, 'Купить'));
}

/** Says why something wasn't bought. Services have many words for too little money. */
export function showRefusal(error: unknown): void {
  if (error instanceof ApiError && error.message.includes('Недостаточно')) toast(TOO_LITTLE);
  else showError(error);
}

/** Nobody knows whether the money went: as soon as there is a connection, the balance tells. */
function askAgainOnline(): void {
  const stop = bus.on('ws:open', () => {
    stop();
    void refreshBalance();
  });
}

export type Pay = <T>(path: string, order?: object) => Promise<T>;

/**
 * The way in which one sheet or page pays. Each order is sent once. Whoever tries the same one again because no answer came
 * sends it under the same key, and the service takes a key once.
 */
export function payer(): Pay {
  let open: { order: string; key: string } | undefined;
  return async <T>(path: string, order: object = {}) => {
    const text = JSON.stringify([path, order]);
    if (open?.order !== text) open = { order: text, key: requestKey() };
    try {
      const answer = await api.post<T>(path, { ...order, key: open.key }, { once: true });
      open = undefined;
      return answer;
    } catch (error) {
      if (isUnanswered(error)) askAgainOnline();
      throw error;
    }
  };
}
