import { isUnanswered } from './api';
import { ignore, sleep } from './async';
import { beforeEnd, isEnding } from './ending';

/** Browsers break requests off up to so many ms before they tell the page that it ends. */
const END_IS_TOLD = 50;

/** Fails once it is known whether the page ends: what follows a request that was broken off must know that it goes out last. */
const orEnd = <T>(work: () => Promise<T>): Promise<T> =>
  work().catch(async (error) => {
    if (isUnanswered(error)) await sleep(END_IS_TOLD);
    throw error;
  });

/** The latest work on each thing. */
const last = new Map<string, Promise<unknown>>();

/** Has work that waits for its turn begin when the page ends, in its order. */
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
 * Runs work on one thing in the order of the calls: each request waits for the answer to the one before. For actions that all count, as
 * texts. To set a value, use `wish`.
 */
export function inTurn<T>(thing: string, work: () => Promise<T>): Promise<T> {
  const before = isEnding() ? undefined : last.get(thing);
  const own = () => orEnd(work);
  const mine = before ? atLatestNow(own, (begin) => before.then(begin, begin)) : own();
  last.set(thing, mine);
  const leave = () => {
    if (last.get(thing) === mine) last.delete(thing);
  };
  mine.then(leave, leave);
  return mine;
}

interface Open {
  /** The value as far as the service has confirmed it. */
  known: unknown;
  to: unknown;
}

const open = new Map<string, Open>();

/** The value that the user has chosen and the service hasn't confirmed yet, or else the recorded one. Screens draw this. */
export const wished = <T>(thing: string, recorded: T): T => (open.has(thing) ? (open.get(thing)!.to as T) : recorded);

/** Whether a wish for the thing is unconfirmed. */
export const isWished = (thing: string): boolean => open.has(thing);

export interface Wish<T, A> {
  /** The value at this moment. */
  from: T;
  to: T;
  /** Sends the request, and takes its answer over into the records. */
  send(): Promise<A>;
  /** Draws the thing with the value of `wished`: at once, and when the service has answered. */
  show?(): void;
}

/**
 * Sets a value: a switch, a vote, a text. The last wish shows at once and wins, however slow the connection. A wish that was
 * replaced before its turn isn't sent, and resolves to undefined. If the service refuses, the recorded value shows again and
 * the last caller gets the error.
 *
 *     await wish(`sound ${id}`, { from: chat.muted, to: !chat.muted, send: async () => upsertChat(await api.post(…)), show });
 */
export async function wish<T, A>(thing: string, { from, to, send, show }: Wish<T, A>): Promise<A | undefined> {
  const mine: Open = { known: open.has(thing) ? open.get(thing)!.known : from, to };
  open.set(thing, mine);
  const isLast = () => open.get(thing) === mine;
  show?.();
  let stay: (() => void) | undefined;
  try {
    return await inTurn(thing, async () => {
      if (!isLast() || JSON.stringify(mine.known) === JSON.stringify(to)) return undefined;
      // The next wish compares itself with this one's outcome, which is unknown until an answer comes.
      const { known } = mine;
      const learn = (now?: unknown) => {
        open.get(thing)!.known = now;
      };
      learn();
      // The end of the page breaks off this request, which may not have left yet.
      if (!isEnding()) stay = beforeEnd(() => isLast() && void send().catch(ignore));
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
    stay?.();
    if (isLast()) {
      open.delete(thing);
      show?.();
    }
  }
}
