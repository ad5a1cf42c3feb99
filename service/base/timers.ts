import { inspect } from 'node:util';
import type { Database } from './database';
import { Refusal } from './refusal';

/** What is to happen later, by name, with its data. An area declares its own: `interface Due { 'poll ends': { id: number } }`. */
// biome-ignore lint/suspicious/noEmptyInterface: the areas fill it
export interface Due {}

interface TimerRow {
  id: number;
  name: string;
  key?: string;
  at: number;
  data?: unknown;
  /** How often its work has failed. */
  failed?: number;
}

declare module './database' {
  interface Tables {
    timers: TimerRow;
  }
}

/**
 * The clock is looked at again after so many ms at most: a computer's waits stand still while it sleeps, and its clock may be put
 * right.
 */
const LONGEST = 30_000;
/** Work that failed is tried again after a minute, then two, and so on up to half a day. */
const FIRST_PAUSE = 60_000;
const LAST_PAUSE = 12 * 3_600_000;
/** The data can't be written at all, as on a full disk: no work is tried before so many ms. */
const FULL_PAUSE = 10_000;

/** Timers that survive a restart: what was due meanwhile happens at the next start. */
export class Timers {
  private runs = new Map<string, (data: never) => void>();
  private regular = new Map<string, number>();
  private wake?: NodeJS.Timeout;
  private running = false;

  constructor(
    private db: Database,
    private print: (text: string) => void,
  ) {}

  /** Tells what to do when the time has come, in a transaction of its own. */
  on<N extends keyof Due>(name: N, run: (data: Due[N]) => void): void {
    this.runs.set(name, run);
  }

  /**
   * Has something done again and again, with so many ms between. A clock that once stood far ahead puts nothing off: the next
   * time is never further away than that.
   */
  every<N extends keyof Due>(name: N, ms: number, run: () => void): void {
    this.regular.set(name, ms);
    this.on(name, run);
  }

  /** Sets a timer. With a key it takes the place of the one that has it. */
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

  /** Those of a newer version stay until it runs again. */
  private next = (): TimerRow | undefined =>
    this.db.one<TimerRow>`
      SELECT * FROM timers WHERE name IN (SELECT value FROM json_each(${[...this.runs.keys()]})) ORDER BY at, id LIMIT 1`;

  private wait(): void {
    clearTimeout(this.wake);
    if (!this.running) return;
    const at = this.next()?.at ?? Number.POSITIVE_INFINITY;
    this.wake = setTimeout(() => this.run(), Math.min(Math.max(at - Date.now(), 0), LONGEST));
  }

  /** Sets what is done regularly anew. */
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
      // Nothing can be written, as on a full disk.
      this.tell('Timers', error);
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
      // A refusal is no fault: somebody may have lost the right to it since the timer was set.
      if (error instanceof Refusal) return void this.db.delete('timers', id);
      this.tell(`Timer ${name}`, error);
      const at = Date.now() + Math.min(FIRST_PAUSE * 2 ** failed, LAST_PAUSE);
      this.db.run`UPDATE timers SET at = ${at}, failed = ${failed + 1} WHERE id = ${id}`;
    }
  }

  private tell = (what: string, error: unknown): void => this.print(`${what}: ${inspect(error)}`);
}
