import { realpathSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { auth } from './auth';
import { bots } from './bots';
import { channel } from './channel';
import { chats } from './chats';
import { Data } from './data';
import { drafts } from './drafts';
import { CORS, type OwnCall, Refusal, Routes, readBody, refuse, sendJson } from './http';
import { messages } from './messages';
import { people } from './people';
import { Realtime } from './realtime';
import { scheduled } from './scheduled';
import { search } from './search';
import { seed } from './seed';
import type { Service } from './service';
import { findSession } from './sessions';
import { uploads } from './uploads';
import { sendPage } from './web';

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
  close: () => Promise<void>;
}

async function answer(service: Service, web: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { data, routes } = service;
  const method = request.method ?? 'GET';
  const { pathname, searchParams: query } = new URL(request.url ?? '/', 'http://service');
  if (method === 'OPTIONS') {
    response.writeHead(204, CORS).end();
    return;
  }
  if (!/^\/(api|rt)\//.test(pathname)) return sendPage(service, web, { request, response }, pathname);

  try {
    const { route, parts } = routes.find(method, pathname) ?? refuse(404, 'Такой возможности здесь пока нет');
    const session = findSession(data, request.headers.authorization?.replace(/^Bearer /, ''));
    const me = data.users.get(session?.user_id);
    if (!me && !route.open) refuse(401, 'Войдите в аккаунт');
    const body = route.stream ? {} : await readBody(request);
    const result = await route.run({ request, response, query, body, session, me, ...parts } as OwnCall & Record<string, unknown>);
    await data.store.settled();
    if (!response.headersSent) sendJson(response, 200, result ?? { ok: true });
  } catch (error) {
    if (response.headersSent) return void response.destroy();
    if (error instanceof Refusal) return sendJson(response, error.status, { error: error.message, ...error.more });
    service.log(`${method} ${pathname}: ${error instanceof Error ? error.stack : error}`);
    sendJson(response, 500, { error: 'Что-то сломалось. Попробуйте ещё раз' });
  }
}

export async function startService(settings: Settings = {}): Promise<Running> {
  const { port = 8080, host = '127.0.0.1', data: folder = 'data', web = 'dist/web', log = console.log } = settings;
  const data = new Data(resolve(folder));
  await data.store.open();
  const timers = new Set<NodeJS.Timeout>();
  const after = (ms: number, run: () => void) => {
    const timer = setTimeout(() => {
      timers.delete(timer);
      run();
    }, ms);
    timers.add(timer);
  };
  const service: Service = {
    data,
    realtime: new Realtime(data, after),
    routes: new Routes(),
    log,
    folder: resolve(folder),
    after,
    readers: [],
  };
  const first = !data.chats.size;
  for (const area of AREAS) await area(service);
  if (first) await seed(service);

  const server = createServer((request, response) => void answer(service, resolve(web), request, response));
  service.realtime.listen(server);
  await new Promise<void>((done, fail) => server.once('error', fail).listen(port, host, done));
  const found = (server.address() as AddressInfo).port;
  return {
    url: `http://${host.includes(':') ? `[${host}]` : host}:${found}`,
    port: found,
    async close() {
      service.realtime.close();
      for (const timer of timers) clearTimeout(timer);
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
      await data.store.close();
    },
  };
}

const entry = process.argv[1] && realpathSync(process.argv[1]) === fileURLToPath(import.meta.url);
if (entry) {
  const { PORT, HOST, DATA } = process.env;
  const { url } = await startService({ port: PORT ? Number(PORT) : undefined, host: HOST, data: DATA });
  console.log(`Vantiro: ${url}`);
}
