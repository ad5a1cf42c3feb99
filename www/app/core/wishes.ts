import { isUnanswered } from './api';

/** The last piece of work for each thing that is being changed. */
const last = new Map<string, Promise<unknown>>();

/**
 * Does what concerns one thing in the order in which it was asked for: the next request leaves when the last one has its
 * answer. For changes that each count, such as texts; what is set to a value goes through `wish`.
 */
export function inTurn<T>(thing: string, work: () => Promise<T>): Promise<T> {
  const before = last.get(thing);
  const mine = before ? before.then(work, work) : work();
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
      // The next wish starts from what became of this one. Without an answer, nobody knows.
      const learn = (known?: T) => {
        open.get(thing)!.known = known;
      };
      try {
        const answer = await send();
        learn(to);
        return answer;
      } catch (error) {
        if (isUnanswered(error)) learn();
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

/**
 * Brings several choices to what is wished, for requests that only turn over what they find. `now` tells what the last answer
 * left: one choice may have taken the place of another. Where an answer shows that a choice stood otherwise than it seemed, as
 * after a lost answer, it is turned once more.
 */
export async function turnOver<T>(now: () => T[], to: T[], ask: (one: T) => Promise<unknown>): Promise<void> {
  const stands = (one: T) => now().includes(one) === to.includes(one);
  for (const one of new Set([...to, ...now()])) for (let tries = 0; tries < 2 && !stands(one); tries++) await ask(one);
}

/** The same for a single thing that a request turns over. */
export async function turnTo(to: boolean, ask: () => Promise<boolean>): Promise<void> {
  if ((await ask()) !== to) await ask();
}

/** The choices after a tap on one of them. With more than there may be, the oldest goes. */
export const tapped = <T>(list: T[], one: T, most = Number.POSITIVE_INFINITY): T[] =>
  list.includes(one) ? list.filter((other) => other !== one) : [...list, one].slice(-most);
