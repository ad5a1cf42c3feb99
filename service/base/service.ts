import type { Database } from './database';
import type { Realtime } from './realtime';
import type { Routes } from './routes';
import type { Seed } from './seed';
import type { Step } from './steps';
import type { Timers } from './timers';

/**
 * A folder of the service with its tables, requests and first data; its `index.ts` gives this as the default. An area
 * that others add to declares what they give it here: `interface Area { bots?: Bot[] }`.
 */
export interface Area {
  /** The areas that come first, because this one uses their tables or their first data. */
  needs?: string[];
  /** What makes and changes its tables. New steps go to the end; one that was released never changes. */
  steps?: Step[];
  /** Adds its requests, and listens to what happens elsewhere. */
  start?: (service: Service) => void;
  /** What a new data folder begins with. */
  seed?: (seed: Seed) => void;
}

/** What areas tell each other, by name. Who tells declares it: `interface Happenings { joined: MemberRow }`. */
export interface Happenings {
  /** The service is about to end, and waits for whatever is put in here. Until then, everything still works. */
  ending: Promise<unknown>[];
}

/** Passes on what happens, at once and inside the same transaction: a listener that throws undoes all of it. */
export class Events {
  private listeners = new Map<keyof Happenings, ((what: never) => void)[]>();

  on<N extends keyof Happenings>(name: N, run: (what: Happenings[N]) => void): void {
    const known = this.listeners.get(name);
    if (known) known.push(run);
    else this.listeners.set(name, [run]);
  }

  tell<N extends keyof Happenings>(name: N, what: Happenings[N]): void {
    for (const run of this.listeners.get(name) ?? []) run(what as never);
  }
}

/** What every area works with. */
export interface Service {
  db: Database;
  routes: Routes;
  realtime: Realtime;
  timers: Timers;
  events: Events;
  /** All areas, those first that others need. */
  areas: Area[];
  /** The console. Codes that would be mailed are printed there. */
  print: (text: string) => void;
  /** Where the data and the uploaded files lie. */
  folder: string;
  /** Where it answers, for links that leave the application. People may come by another address. */
  url: string;
  /** On which of the machine's addresses it listens. */
  host: string;
  /** Fires when the service ends: what an area has started besides ends with it. */
  signal: AbortSignal;
}
