import { say } from './door';

/** What the bot keeps from one start to the next. A value that was got is a copy: only `set` changes what is kept. */
export class Storage {
  private kept = new Map<string, string>();
  /** What an update that was interrupted found here the first time, for as long as it is dealt with again. */
  private past: Record<string, string | null> = {};

  fill(storage: Record<string, string>): void {
    for (const [key, value] of Object.entries(storage)) this.kept.set(key, value);
  }

  look(past: Record<string, string | null> = {}): void {
    this.past = past;
  }

  get(key: string): unknown {
    const value = Object.hasOwn(this.past, key) ? this.past[key] : this.kept.get(String(key));
    return value === undefined || value === null ? undefined : JSON.parse(value);
  }

  set(key: string, value: unknown): void {
    const text = value === undefined || value === null ? null : JSON.stringify(value);
    // What was kept before the interruption may have changed since.
    if (say({ t: 'keep', key: String(key), value: text })) this.past[String(key)] = text;
    else if (text === null) this.kept.delete(String(key));
    else this.kept.set(String(key), text);
  }

  /** Adds to a number, and gives the sum. */
  incr(key: string, by = 1): number {
    const sum = (Number(this.get(key)) || 0) + by;
    this.set(key, sum);
    return sum;
  }

  all = (): Record<string, unknown> => Object.fromEntries([...this.kept].map(([key, value]) => [key, JSON.parse(value)]));
}
