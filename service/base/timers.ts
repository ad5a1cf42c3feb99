import { inspect } from 'node:util';
import type { Database } from './database';
import { Refusal } from './refusal';

/** The timers by name, with their data. An area declares its own: `interface Due { 'poll ends': { id: number } }`. */
// biome-ignore lint/suspicious/noEmptyInterface: the areas fill it
export interface Due {}

interface TimerRow {
  id: number;
  name: string;
  key?: string;
  at: number;
  data?: unknown;
  /** How often it has failed. */
  failed?: number;
}

declare module './database' {
  interface Tables {
    timers: TimerRow;
  }
}

/**
 * Longest `setTimeout` in ms. It stands still while the computer sleeps, and the clock may be changed, so the time is checked this
 * often.
 */
const LONGEST = 30_000;
/** After a failure, a timer runs again in a minute, then in two, and so on up to half a day. */
const FIRST_PAUSE = 60_000;
const LAST_PAUSE = 12 * 3_600_000;
/** Pause in ms when not even the timers can be written, as on a full disk. */
const FULL_PAUSE = 10_000;

/** Timers that survive a restart. What was due while the service was down happens at the next start. */
export class Timers {
  private runs = new Map<string, (data: never) => void>();
  private regular = new Map<string, number>();
  private wake?: NodeJS.Timeout;
  private running = false;

  constructor(
    private db: Database,
    private print: (text: string) => void,
  ) {}

  /** Registers the handler of a timer. It runs in a transaction of its own. */
  on<N extends keyof Due>(name: N, run: (data: Due[N]) => void): void {
    this.runs.set(name, run);
  }

  /** Runs something every `ms`. The next run is never further away than that, even if the clock was wrong when it was set. */
  every<N extends keyof Due>(name: N, ms: number, run: () => void): void {
    this.regular.set(name, ms);
    this.on(name, run);
  }

  /** Sets a timer. With a key, it replaces the one of the same name and key. */
  set<N extends keyof Due>(name: N, at: number, data: Due[N], key?: string | number): void {
    if (key !== undefined) this.cancel(name, key);
    this.db.add('timers', { name, key: key?.toString(), at, data });
    this.db.afterwards(() => this.wait());
  }

  cancel(name: keyof Due, key: string | number): void {
    this.db.run`DELETE FROM timers WHERE name = ${name} AND key = ${String(key)}`;
  }

  begin(): void {
    this.running = true;
    this.goOn();
    this.wait();
  }

  end(): void {
    this.running = false;
    clearTimeout(this.wake);
  }

  /** Timers that have no handler belong to a newer version, and stay for it. */
  private next = (): TimerRow | undefined =>
    this.db.one<TimerRow>`
      SELECT * FROM timers WHERE name IN (SELECT value FROM json_each(${[...this.runs.keys()]})) ORDER BY at, id LIMIT 1`;

  private wait(): void {
    clearTimeout(this.wake);
    if (!this.running) return;
    const at = this.next()?.at ?? Number.POSITIVE_INFINITY;
    this.wake = setTimeout(() => this.run(), Math.min(Math.max(at - Date.now(), 0), LONGEST));
  }

  /** Sets the next run of regular timers. */
  private goOn(): void {
    for (const [name, ms] of this.regular) {
      const latest = Date.now() + ms;
      if (this.db.number`SELECT 1 FROM timers WHERE name = ${name} AND at <= ${latest}`) continue;
      this.db.run`DELETE FROM timers WHERE name = ${name}`;
      this.db.add('timers', { name, at: latest });
    }
  }

  private run(): void {
    try {
      const next = this.next();
      if (next && next.at <= Date.now()) this.do(next);
      this.goOn();
      this.wait();
    } catch (error) {
      // The database can't be written, as on a full disk.
      this.log('Timers', error);
      if (this.running) this.wake = setTimeout(() => this.run(), FULL_PAUSE);
    }
  }

  private do({ id, name, data, failed = 0 }: TimerRow): void {
    try {
      this.db.transaction(() => {
        this.db.delete('timers', id);
        this.runs.get(name)?.(data as never);
      });
    } catch (error) {
      // Not an error: somebody may have lost the right since the timer was set.
      if (error instanceof Refusal) return void this.db.delete('timers', id);
      this.log(`Timer ${name}`, error);
      const at = Date.now() + Math.min(FIRST_PAUSE * 2 ** failed, LAST_PAUSE);
      this.db.run`UPDATE timers SET at = ${at}, failed = ${failed + 1} WHERE id = ${id}`;
    }
  }

  private log = (what: string, error: unknown): void => this.print(`${what}: ${inspect(error)}`);
}
