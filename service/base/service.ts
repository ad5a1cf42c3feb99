import type { Database } from './database';
import type { Realtime } from './realtime';
import type { Routes } from './routes';
import type { Seed } from './seed';
import type { Step } from './steps';
import type { Timers } from './timers';

/**
 * A folder of the service with its tables, requests and first data: the default export of its `index.ts`. An area that others
 * contribute to declares the field for it: `interface Area { bots?: Bot[] }`.
 */
export interface Area {
  /** Areas that come before this one, as it uses their tables or first data. */
  needs?: string[];
  /** Steps that make and change its tables. New ones go to the end; a released one never changes. */
  steps?: Step[];
  /** Registers its requests and listeners. */
  start?: (service: Service) => void;
  /** Fills a new data folder. */
  seed?: (seed: Seed) => void;
}

/** Events between areas. The area that sends one declares it: `interface Happenings { joined: MemberRow }`. */
export interface Happenings {
  /** The service is about to end. It waits for the promises that listeners add here, and still works until then. */
  ending: Promise<unknown>[];
}

/** Listeners run at once and inside the same transaction: one that throws undoes all of it. */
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

/** What all areas work with. */
export interface Service {
  db: Database;
  routes: Routes;
  realtime: Realtime;
  timers: Timers;
  events: Events;
  /** All areas, each after those that it needs. */
  areas: Area[];
  /** Writes to the console. Without a mail server, codes are printed there, too. */
  print: (text: string) => void;
  /** The data folder, with the uploaded files. */
  folder: string;
  /** The public address, for links in mails and pushes. People may use another one. */
  url: string;
  /** The network address that the service listens on. */
  host: string;
  /** Aborts when the service ends. Processes and ports that an area starts take it. */
  signal: AbortSignal;
}
