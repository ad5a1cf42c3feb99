import { realpathSync } from 'node:fs';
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
import { laterUntilEnd } from './later';
import { messages } from './messages';
import { people } from './people';
import { Realtime } from './realtime';
import { scheduled } from './scheduled';
import { search } from './search';
import { seed } from './seed';
import { type Door, listener, takeDoor } from './server';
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
  const folder = resolve(settings.data ?? 'data');
  await aloneIn(folder);
  const door = await takeDoor(settings.port ?? 8080, settings.host ?? '127.0.0.1');
  try {
    return await begin(door, folder, settings);
  } catch (error) {
    await door.close();
    throw error;
  }
}

async function begin(door: Door, folder: string, { web = 'dist/web', log = console.log }: Settings): Promise<Running> {
  const data = new Data(folder);
  await data.store.open();
  const { after, end } = laterUntilEnd(log);
  const realtime = new Realtime(data, after, log);
  const service: Service = { data, realtime, routes: new Routes(), log, folder, after, readers: [] };
  const { note, forget } = instance(service);
  const first = !data.chats.size;
  for (const area of AREAS) await area(service);
  if (first) await seed(service);

  realtime.listen(door.server);
  door.open(listener(service, resolve(web)));
  note(door.url);
  return {
    url: door.url,
    port: door.port,
    data,
    async close() {
      realtime.close();
      end();
      await door.close();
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
