import { post } from './door';

/** The bot's storage, which survives restarts. `get` returns a copy: only `set` changes the stored value. */
export class Storage {
  private kept = new Map<string, string>();
  /** While an interrupted update is repeated, the values that it found the first time. */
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
    // If the interrupted process has stored this already, the stored value is kept: it may have changed since.
    if (post({ t: 'keep', key: String(key), value: text })) this.past[String(key)] = text;
    else if (text === null) this.kept.delete(String(key));
    else this.kept.set(String(key), text);
  }

  /** Adds to a number and returns the sum. */
  incr(key: string, by = 1): number {
    const sum = (Number(this.get(key)) || 0) + by;
    this.set(key, sum);
    return sum;
  }

  all = (): Record<string, unknown> => Object.fromEntries([...this.kept].map(([key, value]) => [key, JSON.parse(value)]));
}
