import { ApiError, api, isUnanswered } from '#core/api';
import { bus } from '#core/bus';
import { coins, quoted } from '#core/format';
import { resender } from '#core/resend';
import { balance, refreshBalance } from '#core/wallet';
import { showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { toast } from '#kit/toast';

export const TOO_LITTLE = 'Недостаточно рублей на балансе';

/** The last order had no answer. Its money may have left already, and whoever tries it again needs no more. */
let unsure = false;

/** Whether there is certainly too little for it. A balance that can't be read stops nobody: the service decides. */
export const isShort = (price: number, has = balance): boolean => !unsure && has !== null && has < price;

/** Whether the balance, asked anew, is enough for it; if not, the user is told. */
export async function canPay(price: number): Promise<boolean> {
  await refreshBalance();
  if (!isShort(price)) return true;
  toast(TOO_LITTLE);
  return false;
}

/** Asks whether to buy something, if the balance is enough for it. `what` is told along with the price: "12 стикеров". */
export async function agreeToBuy(title: string, price: number, what = ''): Promise<boolean> {
  return (await canPay(price)) && !!(await confirmDlg(`Купить ${quoted(title)}?`, `${what && `${what} за `}${coins(price)}`, 'Купить'));
}

/** Says why something wasn't bought. Services have many words for too little money. */
export function showRefusal(error: unknown): void {
  if (error instanceof ApiError && error.message.includes('Недостаточно')) toast(TOO_LITTLE);
  else showError(error);
}

/** Whether something isn't sold any more as it was shown: at another price, or not at all. */
export const isOutdated = (error: unknown): boolean => error instanceof ApiError && [404, 409].includes(error.status);

/** Nobody knows whether the money went: as soon as there is a connection, the balance tells. */
let asks = false;
function askAgainOnline(): void {
  if (asks) return;
  asks = true;
  const stop = bus.on('ws:open', () => {
    stop();
    asks = false;
    void refreshBalance();
  });
}

export type Pay = <T>(path: string, order?: object) => Promise<T>;

/** The way in which one sheet or page pays: each order once, however often it is tried. */
export function payer(): Pay {
  const resend = resender();
  return async <T>(path: string, order: object = {}) => {
    // The price is only what was seen: at another one it is still the same order.
    const { price: _, ...what } = order as { price?: number };
    try {
      const answer = await resend([path, what], (key) => api.post<T>(path, { ...order, key }, { once: true }));
      unsure = false;
      return answer;
    } catch (error) {
      unsure = isUnanswered(error);
      if (unsure) askAgainOnline();
      throw error;
    }
  };
}
