import { refuse } from './http';

const FREE = 5;
const FIRST_WAIT = 30_000;
const LONGEST_WAIT = 3_600_000;

/** Slows down whoever guesses passwords or codes: after five wrong ones in a row each further one costs twice the wait. */
export class Attempts {
  private wrong = new Map<string, { count: number; until: number }>();

  /** Refuses while the wait lasts. */
  check(key: string): void {
    const until = this.wrong.get(key)?.until ?? 0;
    if (until > Date.now()) refuse(429, 'Слишком много попыток. Немного подождите', { retry_at: until });
  }

  fail(key: string, text: string): never {
    const count = (this.wrong.get(key)?.count ?? 0) + 1;
    const wait = count < FREE ? 0 : Math.min(FIRST_WAIT * 2 ** (count - FREE), LONGEST_WAIT);
    const until = Date.now() + wait;
    this.wrong.set(key, { count, until });
    refuse(403, text, wait ? { retry_at: until } : undefined);
  }

  forget(key: string): void {
    this.wrong.delete(key);
  }
}
