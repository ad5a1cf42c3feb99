import { realpathSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { auth } from './auth';
import { bots } from './bots';
import { channel } from './channel';
import { chats } from './chats';
import { Data } from './data';
import { drafts } from './drafts';
import { Routes } from './http';
import { aloneIn, instance } from './instance';
import { messages } from './messages';
import { people } from './people';
import { Realtime } from './realtime';
import { scheduled } from './scheduled';
import { search } from './search';
import { seed } from './seed';
import { listener } from './server';
import type { Service } from './service';
import { uploads } from './uploads';

/** Each area of the API is a file with a function that adds its requests. */
const AREAS = [bots, auth, people, chats, messages, drafts, scheduled, search, uploads, channel];

export interface Settings {
  /** 0 takes a free one. */
  port?: number;
  host?: string;
  /** Where everything is kept. */
  data?: string;
  /** The built client. */
  web?: string;
  log?: (text: string) => void;
}

export interface Running {
  url: string;
  port: number;
  /** What the service knows, for tests and tools. */
  data: Data;
  close: () => Promise<void>;
}

export async function startService(settings: Settings = {}): Promise<Running> {
  const { port = 8080, host = '127.0.0.1', web = 'dist/web', log = console.log } = settings;
  const folder = resolve(settings.data ?? 'data');
  await aloneIn(folder);
  const data = new Data(folder);
  await data.store.open();

  const timers = new Set<NodeJS.Timeout>();
  let ended = false;
  const after = (ms: number, run: () => void) => {
    if (ended) return;
    const timer = setTimeout(() => {
      timers.delete(timer);
      try {
        run();
      } catch (error) {
        log(`Later: ${error instanceof Error ? error.stack : error}`);
      }
    }, ms);
    timers.add(timer);
  };
  const service: Service = { data, realtime: new Realtime(data, after, log), routes: new Routes(), log, folder, after, readers: [] };
  const { note, forget } = instance(service);
  const first = !data.chats.size;
  for (const area of AREAS) await area(service);
  if (first) await seed(service);

  // A film takes its time, and a browser may use an idle connection again just when it would end.
  const server = createServer({ requestTimeout: 0, keepAliveTimeout: 75_000 }, listener(service, resolve(web)));
  service.realtime.listen(server);
  await new Promise<void>((done, fail) => server.once('error', fail).listen(port, host, done));
  const found = (server.address() as AddressInfo).port;
  // Whoever listens everywhere is reached here too.
  const name = host === '0.0.0.0' || host === '::' ? 'localhost' : host.includes(':') ? `[${host}]` : host;
  const url = `http://${name}:${found}`;
  note(url);
  return {
    url,
    port: found,
    data,
    async close() {
      service.realtime.close();
      ended = true;
      for (const timer of timers) clearTimeout(timer);
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
      await data.store.close();
      forget();
    },
  };
}

/** Runs as a program of its own, with the settings of the environment. */
async function run(): Promise<void> {
  const { PORT, HOST, DATA } = process.env;
  const service = await startService({ port: PORT ? Number(PORT) : undefined, host: HOST || undefined, data: DATA || undefined });
  console.log(`Vantiro: ${service.url}`);
  const stop = () => void service.close().then(() => process.exit());
  process.once('SIGINT', stop).once('SIGTERM', stop);
}

if (process.argv[1] && realpathSync(process.argv[1]) === fileURLToPath(import.meta.url)) {
  run().catch((error) => {
    console.error(error.code === 'EADDRINUSE' ? `${error.message}. PORT=0 takes a free port.` : error.message);
    process.exit(1);
  });
}
