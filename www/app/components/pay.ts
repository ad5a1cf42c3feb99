import { quoted } from '#common/format';
import { coins } from '#common/money';
import { balance, refreshBalance } from '#core/account/wallet';
import { ApiError, api, isRefused, isUnanswered, NO_CONNECTION, requestKey } from '#core/api';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { inOneTab } from '#core/device/onetab';
import { ls } from '#core/ls';
import { nextConnection } from '#core/net/untilanswered';
import { checkMessage } from '#core/records';
import { state } from '#core/state';
import { showError } from '#kit/actions';
import { confirmDlg, modal } from '#kit/dialog';
import { $$ } from '#kit/html';
import { toast } from '#kit/toast';

export const TOO_LITTLE = 'Недостаточно рублей на балансе';

/** Whether the balance is known to be too low. If it can't be loaded, the service decides. */
export const isShort = (price: number, has = balance): boolean => has !== null && has < price;

/** Loads the balance and checks whether it is enough. If not, the user is told. */
export async function canPay(price: number): Promise<boolean> {
  await refreshBalance();
  if (!isShort(price)) return true;
  toast(TOO_LITTLE);
  return false;
}

/** Checks the balance, then asks whether to buy. `what` stands before the price: "12 стикеров". */
export async function agreeToBuy(title: string, price: number, what = ''): Promise<boolean> {
  return (await canPay(price)) && !!(await confirmDlg(`Купить ${quoted(title)}?`, `${what && `${what} за `}${coins(price)}`, 'Купить'));
}

export function showRefusal(error: unknown): void {
  if (isRefused(error, 'short_of_money')) toast(TOO_LITTLE);
  else showError(error);
}

/** Whether the item has changed since it was shown, or isn't for sale any more. */
const isOutdated = (error: unknown): boolean => error instanceof ApiError && [404, 409].includes(error.status);

/**
 * Buys exactly what a card shows: `mark` identifies that. If the offer has changed, nothing is paid, and `renew` has the card show the new
 * one. Cards in a conversation update by themselves.
 */
export async function buy<T>(path: string, { mark }: { mark?: string }, order: object = {}, renew?: () => unknown): Promise<T> {
  try {
    return await pay<T>(path, { ...order, mark });
  } catch (error) {
    if (isOutdated(error)) {
      const now = checkMessage((error as ApiError).data?.now);
      if (now) bus.emit('ws:message_edit', now);
      await Promise.resolve(renew?.()).catch(ignore);
    }
    throw error;
  }
}

/** An order without an answer. */
interface Order {
  path: string;
  key: string;
  /** The user knows that the outcome is open, and has to be told it. */
  told?: boolean;
}

const open = new Set<Order>();

/** The key of an order in local storage, so that nobody pays twice because of a reload. */
const nameOf = (key: string): string => `order_${state.me?.id}_${key}`;

const NOT_DONE = 'Связь прервалась, и запрос не дошёл. Ничего не списано, попробуйте ещё раз';
const LONGEST_WAIT = 15_000;

/**
 * Pays, and resolves when the outcome is known, however long there is no connection. After a lost answer, it only asks the service whether
 * the order was carried out, and never sends it again. Until then, other payments are refused: they may be the same one, tried again.
 */
export async function pay<T>(path: string, order: object = {}): Promise<T> {
  if (!navigator.onLine) throw new ApiError(NO_CONNECTION);
  for (const before of open) {
    if (!before.told && before.path !== path) continue;
    before.told = true;
    throw new ApiError('Ещё не известно, прошла ли предыдущая операция. Скажем, как только сервер ответит');
  }
  const key = requestKey();
  return settle<T>({ path, key }, { ...order, key });
}

/** Finds out the outcome of orders from an earlier page. Other tabs look after their own. */
export function settleLeft(): void {
  for (const name of ls.keys(nameOf(''))) {
    const settleOne = async () => {
      const order = ls.get<Order | null>(name);
      if (order) await settle({ ...order, told: true });
    };
    void inOneTab(name, settleOne).catch(showError);
  }
}

async function settle<T>(order: Order, body?: object): Promise<T> {
  const button = $$('.busy').at(-1);
  const name = nameOf(order.key);
  open.add(order);
  ls.set(name, order);
  const answered = answerTo<T & { never?: true }>(order, body).finally(() => {
    open.delete(order);
    ls.del(name);
  });
  // The lock keeps other tabs from asking about this order, which would cancel it.
  if (body) inOneTab(name, () => answered).catch(ignore);
  const answer = await answered;
  // Whoever still sees the busy button learns the outcome there.
  const alone = order.told && (document.hidden || !button?.isConnected);
  if (alone) {
    const [title, text] = answer.never
      ? ['Операция не выполнена', `${NOT_DONE}.`]
      : ['Операция выполнена', 'Ответ задержался из-за связи. Повторять ничего не нужно.'];
    await modal({ title, text, unasked: true, buttons: [{ label: 'Хорошо', cls: 'primary' }] });
  }
  if (answer.never) throw new ApiError(NOT_DONE, 0, null, alone);
  return answer;
}

/** Sends an order, then asks for its outcome until there is an answer. */
async function answerTo<T>(order: Order, body?: object): Promise<T> {
  const question = { key: order.key, late: true };
  for (let sent = body ?? question, wait = 0; ; sent = question, wait = Math.min(2 * wait + 1000, LONGEST_WAIT)) {
    try {
      return await api.post<T>(order.path, sent, { once: true, keepalive: true });
    } catch (error) {
      if (!isUnanswered(error)) throw error;
    }
    if (sent === question && !order.told) {
      order.told = true;
      toast(`${NO_CONNECTION}. Скажем, прошла ли операция, как только он ответит`, 6000);
    }
    if (wait) await nextConnection(undefined, wait);
  }
}
