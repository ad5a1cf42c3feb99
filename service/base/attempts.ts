import { refuse } from './refusal';

const FREE = 5;
const FIRST_WAIT = 30_000;
const LONGEST_WAIT = 3_600_000;
/** Tries are forgotten after so many ms, or strangers could fill the memory with names. */
const KEPT = 86_400_000;

/** Slows down guessing: after a few wrong tries, each further one doubles the wait. The key names the person and the secret. */
export class Attempts {
  /** Wrong tries by key, the oldest first. */
  private vain = new Map<string, { count: number; at: number; until: number }>();

  constructor(private free = FREE) {}

  /** Refuses while the wait lasts. */
  check(key: string): void {
    const until = this.vain.get(key)?.until ?? 0;
    if (until > Date.now()) refuse(429, 'Слишком много попыток. Немного подождите', { retry_at: until });
  }

  /** Counts a try. Returns when the next one is allowed, if that isn't at once. */
  count(key: string): number | undefined {
    const now = Date.now();
    for (const [old, { at }] of this.vain) {
      if (now - at < KEPT) break;
      this.vain.delete(old);
    }
    const count = (this.vain.get(key)?.count ?? 0) + 1;
    const wait = count < this.free ? 0 : Math.min(FIRST_WAIT * 2 ** (count - this.free), LONGEST_WAIT);
    const until = now + wait;
    this.vain.delete(key);
    this.vain.set(key, { count, at: now, until });
    return wait ? until : undefined;
  }

  fail(key: string, text: string): never {
    const retry_at = this.count(key);
    refuse(403, text, retry_at ? { retry_at } : undefined);
  }

  /** Tests a secret. The try is counted before the slow test: otherwise many requests at once would get round the wait. */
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
