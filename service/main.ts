import { chmodSync, mkdirSync, realpathSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { inspect } from 'node:util';
import { findAreas } from './areas';
import { findSession, noteUse } from './auth/sessions';
import { restore } from './backups/restore';
import { callers } from './base/callers';
import { helpOf, takeCommands } from './base/commands';
import { Database } from './base/database';
import type { Guests } from './base/guests';
import { aloneIn, instance, lockFolder } from './base/instance';
import { findJournal } from './base/journal';
import { needKey } from './base/key';
import { Later } from './base/later';
import { Obstacle, obstacleOf } from './base/obstacle';
import { polling } from './base/poll';
import { Realtime } from './base/realtime';
import { Routes } from './base/routes';
import { Seed } from './base/seed';
import { type HeldPort, listener, takePort } from './base/server';
import { Events, type Service } from './base/service';
import { Shares } from './base/shares';
import { takeSteps } from './base/steps';
import { Timers } from './base/timers';
import { admit } from './duty/roles';
import { settingsFrom } from './environment';
import { userByName } from './people/names';
import { storeUpload } from './uploads/files';

export interface Settings {
  /** 0 takes any free port. */
  port?: number;
  host?: string;
  /** The public address, if people reach the service by another one than it listens on: `https://chat.example`. */
  address?: string;
  /** A backup to start from. */
  restore?: string;
  /** Makes a new key for data whose own is lost. */
  newKey?: boolean;
  /** How many proxies stand in front of the service. */
  proxies?: number;
  /** The data folder. */
  data?: string;
  /** The folder of the built client. */
  web?: string;
  print?: (text: string) => void;
  /** Further areas, for tests. */
  areas?: Parameters<typeof findAreas>[0];
}

const LOOPBACK = '127.0.0.1';

/** A running service. */
export interface Running extends Service {
  port: number;
  close: () => Promise<void>;
}

export async function startService(settings: Settings = {}): Promise<Running> {
  const folder = resolve(settings.data ?? 'data');
  const { port = 8080, host = LOOPBACK } = settings;
  const undo: (() => unknown)[] = [];
  try {
    await aloneIn(folder);
    const door = await takePort(port, host, !!settings.proxies);
    undo.push(door.close);
    mkdirSync(folder, { recursive: true });
    // Other users of the machine must not read the data.
    chmodSync(folder, 0o700);
    const release = lockFolder(folder);
    undo.push(release);
    if (settings.restore) await restore(folder, settings.restore);
    return begin(door, folder, release, settings);
  } catch (error) {
    for (const step of undo.reverse()) await step();
    throw obstacleOf(error, { folder, port, host });
  }
}

/** Opens the database or makes a new one. `filled` is false for a new folder. */
function openData(folder: string, areas: ReturnType<typeof findAreas>, newKey?: boolean): { db: Database; filled: boolean } {
  const db = new Database(join(folder, 'vantiro.db'));
  const isNew = !db.number`SELECT count(*) FROM sqlite_master`;
  const journal = isNew ? findJournal(join(folder, 'journal')) : undefined;
  needKey(db, folder, areas, newKey);
  takeSteps(db, areas, journal);
  return { db, filled: !!db.number`SELECT 1 FROM chats LIMIT 1` };
}

function begin(
  door: HeldPort,
  folder: string,
  release: () => void,
  { host = LOOPBACK, address, proxies = 0, newKey, web = 'dist/web', print = console.log, areas: more }: Settings,
): Running {
  const areas = findAreas(more);
  const { db, filled } = openData(folder, areas, newKey);
  db.onFault = (error) => print(`After a change: ${inspect(error)}`);
  const later = new Later(print);
  const events = new Events();
  const url = address ? new URL(address).origin : door.url;
  const routes = new Routes(db, url, admit);
  const timers = new Timers(db, print);
  const guests: Guests = {
    find: (token) => findSession(db, token),
    note: (session, address) => noteUse(db, session, address),
  };
  const realtime = new Realtime(db, guests, events, later, print);
  const life = new AbortController();
  const service: Service = { db, realtime, routes, timers, events, areas, print, folder, url, host, signal: life.signal };
  const { note, forget } = instance(service);
  const endPolls = polling(routes, realtime);
  db.transaction(() => {
    for (const area of areas) area.start?.(service);
    if (filled) return;
    const seed = new Seed(
      service,
      (name) => userByName(db, name),
      (...made) => storeUpload(service, ...made),
    );
    for (const area of areas) area.seed?.(seed);
  });

  const shares = new Shares();
  db.charge = (...cost) => shares.charge(...cost);
  timers.begin();
  realtime.listen(door.server);
  door.open(listener({ service, guests, web: resolve(web), callerOf: callers(url, !!address, proxies) }));
  note(door.url);
  return {
    ...service,
    port: door.port,
    async close() {
      const waits: Promise<unknown>[] = [];
      events.tell('ending', waits);
      await Promise.all(waits);
      life.abort();
      endPolls();
      realtime.close();
      timers.end();
      later.end();
      await door.close();
      db.close();
      forget();
      release();
    },
  };
}

/** Runs as a program, with settings from the environment. */
async function run(): Promise<void> {
  const running = await startService(settingsFrom(process.env));
  console.log(`Vantiro: ${running.url}`);
  running.print(helpOf(running));
  takeCommands(running);
  // An unexpected error must not end the service for everybody. The transaction in which it happened is undone.
  process.on('uncaughtException', (error) => console.error(error));
  const stop = () => {
    // Both the terminal and npm may send the signal.
    if (!running.signal.aborted) void running.close().then(() => process.exit());
  };
  process.once('SIGINT', stop).once('SIGTERM', stop);
}

if (process.argv[1] && realpathSync(process.argv[1]) === fileURLToPath(import.meta.url)) {
  run().catch((error) => {
    console.error(error instanceof Obstacle ? error.message : error);
    process.exit(1);
  });
}
