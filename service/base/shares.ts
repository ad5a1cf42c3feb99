import { Allowance } from './allowance';
import type { Causer } from './context';
import { refuse } from './refusal';

/** Notices to the same people: so many at once, and then so many a second. */
const NOTICES = 90;
const NOTICES_A_SECOND = 8;
/** Bytes that the data grow by. */
const BYTES = 4 << 20;
const BYTES_A_SECOND = 100_000;

/**
 * What everybody may cause, whatever they send. Each change is charged to whoever it is done for just before it is kept, and
 * undone where that is too much: no request has to think of it.
 */
export class Shares {
  private told = new Allowance<string>(NOTICES, NOTICES_A_SECOND);
  private kept = new Allowance<Causer>(BYTES, BYTES_A_SECOND);

  /** `readers` has one for each notice that goes to others: whoever of them hears it first stands for all. */
  charge(causer: Causer, bytes: number, readers: number[]): void {
    const notices = new Map<string, number>();
    for (const reader of readers) notices.set(`${causer} ${reader}`, (notices.get(`${causer} ${reader}`) ?? 0) + 1);
    // The last change may be larger than what is left, or nothing large could ever be done.
    const waits = [...notices.keys()].map((key) => this.told.wait(key));
    const wait = Math.max(bytes > 0 ? this.kept.wait(causer) : 0, ...waits);
    if (wait)
      refuse(429, 'Слишком много всего сразу. Немного подождите', { code: 'too_fast', retry_at: Date.now() + Math.ceil(wait * 1000) });
    for (const [key, count] of notices) this.told.take(key, Math.min(count, NOTICES));
    if (bytes > 0) this.kept.take(causer, bytes);
  }
}
