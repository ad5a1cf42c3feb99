import { Allowance } from './allowance';
import type { Causer } from './context';
import { refuse } from './refusal';

/** Notices that one person may cause for the same reader: at once, and then per second. */
const NOTICES = 90;
const NOTICES_A_SECOND = 8;
/** Bytes that one person may add to the database: at once, and then per second. */
const BYTES = 7 << 19;
const BYTES_A_SECOND = 100_000;

/** Refuses whoever is too fast, and says when to go on. Clients wait by themselves. */
export function needPatience(seconds: number): void {
  if (seconds)
    refuse(429, 'Слишком много всего сразу. Немного подождите', { code: 'too_fast', retry_at: Date.now() + Math.ceil(seconds * 1000) });
}

/**
 * Limits what one person can cause, whichever requests they use. `Database.charge` calls this before it keeps a change, so no
 * request has to think of it.
 */
export class Shares {
  private told = new Allowance<string>(NOTICES, NOTICES_A_SECOND);
  private kept = new Allowance<Causer>(BYTES, BYTES_A_SECOND);

  /** `readers` has the first reader of each notice, who stands for all its readers. */
  charge(causer: Causer, bytes: number, readers: number[]): void {
    const notices = new Map<string, number>();
    for (const reader of readers) notices.set(`${causer} ${reader}`, (notices.get(`${causer} ${reader}`) ?? 0) + 1);
    // A change that is larger than the whole allowance takes all of it: otherwise it would never be possible.
    const waits = [...notices].map(([key, count]) => this.told.wait(key, Math.min(count, NOTICES)));
    needPatience(Math.max(bytes > 0 ? this.kept.wait(causer, Math.min(bytes, BYTES)) : 0, ...waits));
    for (const [key, count] of notices) this.told.take(key, Math.min(count, NOTICES));
    if (bytes > 0) this.kept.take(causer, bytes);
  }
}
