import { isWished, type Wish, wish, wished } from './wishes';

/** The choices that the user has changed and the service hasn't confirmed. */
const touched = new Map<string, Set<unknown>>();

interface Choice<T, A> extends Omit<Wish<T[], A>, 'send'> {
  /** Asks for the choices in `on` to be set, and for those in `off` to be removed. */
  send(on: T[], off: T[]): Promise<A>;
}

/**
 * Like `wish`, for a set of choices, as reactions. The request names only choices that the user has touched, so it may arrive twice and
 * doesn't undo those from another device.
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
    if (!isWished(thing)) touched.delete(thing);
  }
}

/** The choices after a tap on one of them. Beyond `most`, the oldest is dropped. */
export const tapped = <T>(list: T[], one: T, most = Number.POSITIVE_INFINITY): T[] =>
  list.includes(one) ? list.filter((other) => other !== one) : [...list, one].slice(-most);
