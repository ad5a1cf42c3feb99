import { isUnanswered } from './api';
import { ignore } from './async';
import { beforeEnd, isEnding } from './ending';

/** The last piece of work for each thing that is being changed. */
const last = new Map<string, Promise<unknown>>();

/** Has work that waits for its turn go out with the page, should that end before: all of it, and in its order. */
export function atLatestNow<T>(work: () => Promise<T>, wait: (begin: () => Promise<T>) => Promise<T>): Promise<T> {
  let mine: Promise<T> | undefined;
  const begin = () => (mine ??= (async () => work())());
  const stay = beforeEnd(() => void begin().catch(ignore));
  return wait(() => {
    stay();
    return begin();
  });
}

/**
 * Does what concerns one thing in the order in which it was asked for: the next request leaves when the last one has its
 * answer. For changes that each count, such as texts; what is set to a value goes through `wish`.
 */
export function inTurn<T>(thing: string, work: () => Promise<T>): Promise<T> {
  const before = isEnding() ? undefined : last.get(thing);
  const mine = before ? atLatestNow(work, (begin) => before.then(begin, begin)) : work();
  last.set(thing, mine);
  const leave = () => {
    if (last.get(thing) === mine) last.delete(thing);
  };
  mine.then(leave, leave);
  return mine;
}

interface Open {
  /** What the thing is as far as the service has said. */
  known: unknown;
  to: unknown;
}

const open = new Map<string, Open>();

/** What the thing is to be while the service hasn't agreed yet, or else what its record says. Screens draw this. */
export const wished = <T>(thing: string, recorded: T): T => (open.has(thing) ? (open.get(thing)!.to as T) : recorded);

export interface Wish<T, A> {
  /** What the thing is now. */
  from: T;
  to: T;
  /** Asks the service, and takes its answer over into the records. */
  send(): Promise<A>;
  /** Draws the thing again, with what `wished` says of it: now, and when the service has decided. */
  show?(): void;
}

/**
 * Changes one thing: a switch, a vote, a text. The last wish shows at once and wins, however slow the line; one that was
 * overtaken before its turn isn't sent, and resolves to nothing. Refused, the thing shows as its record says, and the
 * error goes to whoever wished last.
 *
 *     await wish(`sound ${id}`, { from: chat.muted, to: !chat.muted, send: async () => upsertChat(await api.post(…)), show });
 */
export async function wish<T, A>(thing: string, { from, to, send, show }: Wish<T, A>): Promise<A | undefined> {
  const mine: Open = { known: open.has(thing) ? open.get(thing)!.known : from, to };
  open.set(thing, mine);
  const isLast = () => open.get(thing) === mine;
  show?.();
  try {
    return await inTurn(thing, async () => {
      if (!isLast() || JSON.stringify(mine.known) === JSON.stringify(to)) return undefined;
      // The next wish starts from what became of this one. Until the answer, and without one, nobody knows.
      const { known } = mine;
      const learn = (now?: unknown) => {
        open.get(thing)!.known = now;
      };
      learn();
      try {
        const answer = await send();
        learn(to);
        return answer;
      } catch (error) {
        if (!isUnanswered(error)) learn(known);
        throw error;
      }
    });
  } catch (error) {
    if (isLast()) throw error;
    return undefined;
  } finally {
    if (isLast()) {
      open.delete(thing);
      show?.();
    }
  }
}

/** What the user has touched among several choices, while the service hasn't agreed to all of it. */
const touched = new Map<string, Set<unknown>>();

interface Choice<T, A> extends Omit<Wish<T[], A>, 'send'> {
  /** Asks for these choices to be on, and for those to be off. */
  send(on: T[], off: T[]): Promise<A>;
}

/**
 * The same for several choices of one thing, as reactions. A request says how those are to stand that the user has touched: that
 * does no harm when it comes twice, nor to what another device has chosen meanwhile.
 */
export async function choose<T, A>(thing: string, { from, to, send, show }: Choice<T, A>): Promise<A | undefined> {
  const mine = touched.get(thing) ?? new Set();
  touched.set(thing, mine);
  const before = wished(thing, from);
  for (const one of [...before, ...to]) if (before.includes(one) !== to.includes(one)) mine.add(one);
  const isTouched = (one: unknown) => mine.has(one);
  const ask = () =>
    send(
      to.filter(isTouched),
      ([...mine] as T[]).filter((one) => !to.includes(one)),
    );
  try {
    return await wish(thing, { from, to, send: ask, show });
  } finally {
    if (!open.has(thing)) touched.delete(thing);
  }
}

/** The choices after a tap on one of them. With more than there may be, the oldest goes. */
export const tapped = <T>(list: T[], one: T, most = Number.POSITIVE_INFINITY): T[] =>
  list.includes(one) ? list.filter((other) => other !== one) : [...list, one].slice(-most);
