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

/** Timers that survive a restart: what was due meanwhile happens at the next start. */
export class Timers {
  private runs = new Map<string, (data: never) => void>();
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
    const next = this.running && this.next();
    if (next) this.wake = setTimeout(() => this.run(), Math.min(Math.max(next.at - Date.now(), 0), LONGEST));
  }

  private run(): void {
    const next = this.next();
    if (next && next.at <= Date.now()) {
      this.db.transaction(() => {
        this.db.delete('timers', next.id);
        try {
          this.db.transaction(() => this.runs.get(next.name)?.(next.data as never));
        } catch (error) {
          // A refusal is no fault: somebody may have lost the right to it since the timer was set.
          if (!(error instanceof Refusal)) this.print(`Timer ${next.name}: ${error instanceof Error ? error.stack : error}`);
        }
      });
    }
    this.wait();
  }
}
