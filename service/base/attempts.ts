import { refuse } from './refusal';

const FREE = 5;
const FIRST_WAIT = 30_000;
const LONGEST_WAIT = 3_600_000;

/** Slows down whoever guesses: after five tries in vain each further one costs twice the wait. A key says who tries what. */
export class Attempts {
  private vain = new Map<string, { count: number; until: number }>();

  /** Refuses while the wait lasts. */
  check(key: string): void {
    const until = this.vain.get(key)?.until ?? 0;
    if (until > Date.now()) refuse(429, 'Слишком много попыток. Немного подождите', { retry_at: until });
  }

  /** Counts a try, and gives the time of the next one when there is a wait. */
  count(key: string): number | undefined {
    const count = (this.vain.get(key)?.count ?? 0) + 1;
    const wait = count < FREE ? 0 : Math.min(FIRST_WAIT * 2 ** (count - FREE), LONGEST_WAIT);
    const until = Date.now() + wait;
    this.vain.set(key, { count, until });
    return wait ? until : undefined;
  }

  fail(key: string, text: string): never {
    const retry_at = this.count(key);
    refuse(403, text, retry_at ? { retry_at } : undefined);
  }

  /** Tests a secret, which takes its time. The try counts before: many at once are no way round the wait. */
  async trial(key: string, wrong: string, test: () => Promise<boolean>): Promise<void> {
    this.check(key);
    const retry_at = this.count(key);
    if (!(await test())) refuse(403, wrong, retry_at ? { retry_at } : undefined);
    this.forget(key);
  }

  forget(key: string): void {
    this.vain.delete(key);
  }
}
