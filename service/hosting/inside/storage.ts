import { say } from './door';

/** What the bot keeps from one start to the next. A value that was got is a copy: only `set` changes what is kept. */
export class Storage {
  private kept = new Map<string, string>();

  fill(storage: Record<string, string>): void {
    for (const [key, value] of Object.entries(storage)) this.kept.set(key, value);
  }

  get(key: string): unknown {
    const value = this.kept.get(String(key));
    return value === undefined ? undefined : JSON.parse(value);
  }

  set(key: string, value: unknown): void {
    const text = value === undefined || value === null ? null : JSON.stringify(value);
    say({ t: 'keep', key: String(key), value: text });
    if (text === null) this.kept.delete(String(key));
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
