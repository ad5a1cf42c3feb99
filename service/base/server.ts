import { createServer, type IncomingMessage, type RequestListener, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { inspect } from 'node:util';
import { CORS, readBody, STRANGERS_BODY, sendJson, takeTurns } from './answers';
import type { Caller } from './callers';
import { causedBy } from './context';
import { FULL, isFull } from './full';
import { type Guests, tokenOf } from './guests';
import { ownOf } from './own';
import { Refusal, refuse } from './refusal';
import type { Call } from './routes';
import type { Service } from './service';
import { Spells } from './spells';
import { sendPage } from './web';

export interface Serving {
  service: Service;
  guests: Guests;
  /** The folder of the built client. */
  web: string;
  callerOf: (request: IncomingMessage) => Caller;
}

const spellsOf = ownOf(() => new Spells<number | string>());

async function answer({ service, guests, web, callerOf }: Serving, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { routes } = service;
  const method = request.method ?? 'GET';
  const address = `http://service${request.url}`;
  if (!URL.canParse(address)) refuse(400, 'Неверный адрес');
  const { pathname, searchParams: query } = new URL(address);
  if (method === 'OPTIONS') return void response.writeHead(204, CORS).end();
  const found = routes.find(method, pathname);
  if (!found && !/^\/(?:api|rt)\//.test(pathname)) return sendPage(service, web, { request, response }, pathname);

  const { route, parts } = found ?? refuse(404, 'Такой возможности здесь пока нет');
  const who = (): Pick<Call, 'session' | 'me'> => {
    const found = guests.find(tokenOf(request));
    return found ?? (route.open ? {} : refuse(401, 'Войдите в аккаунт'));
  };
  const { session } = who();
  const from = callerOf(request);
  if (session) guests.note(session, from.ip);
  const asker = session?.user_id ?? from.ip;
  const inTurn = <T>(work: () => T | Promise<T>): Promise<T> => spellsOf(service).run(asker, () => causedBy(asker, work));
  takeTurns(request, inTurn);
  const body = route.stream ? {} : await readBody(request, session ? undefined : STRANGERS_BODY);
  // The session is looked up anew for each step: it may have ended while the body arrived.
  const call = () => ({ ...from, request, response, query, body, ...who(), ...parts }) as Call;
  const result = await routes.answer(route, call, inTurn);
  // A handler that sends a file has answered already.
  if (!response.headersSent) sendJson(response, 200, result ?? { ok: true });
}

export const listener =
  (serving: Serving): RequestListener =>
  (request, response) => {
    answer(serving, request, response).catch((error) => {
      // The client has closed the connection: nobody would get an answer.
      if (response.headersSent || !request.socket || request.socket.destroyed) return response.destroy();
      if (error instanceof Refusal) return sendJson(response, error.status, { error: error.message, ...error.more });
      if (isFull(error)) return sendJson(response, 507, { error: FULL });
      serving.service.print(`${request.method} ${request.url}: ${inspect(error)}`);
      sendJson(response, 500, { error: 'Что-то сломалось. Попробуйте ещё раз' });
    });
  };

export interface HeldPort {
  server: Server;
  url: string;
  port: number;
  /** Starts answering. Requests that came earlier have waited for this. */
  open: (run: RequestListener) => void;
  close: () => Promise<void>;
}

/**
 * Connections that may wait at the same moment: after a restart, all devices come at once. Those beyond are refused and try again.
 */
const CROWD = 4096;
/** A connection is closed when its headers take longer, in ms. */
const LONGEST_HEADERS = 15_000;

/** Limits the connections of one IP address, since each takes memory and a file handle. */
function boundAddresses(server: Server): void {
  const open = new Map<string, number>();
  server.on('connection', (socket) => {
    const address = socket.remoteAddress ?? '';
    const count = (open.get(address) ?? 0) + 1;
    if (count > CROWD) return void socket.destroy();
    open.set(address, count);
    socket.once('close', () => {
      const left = (open.get(address) ?? 1) - 1;
      if (left) open.set(address, left);
      else open.delete(address);
    });
  });
}

/**
 * Takes the port before anything else: if it is taken, the start fails without leaving data behind. Behind a proxy, all connections
 * have its address, and it has bounds of its own.
 */
export async function takePort(port: number, host: string, proxied = false): Promise<HeldPort> {
  let open: HeldPort['open'] = () => {};
  const opened = new Promise<RequestListener>((done) => {
    open = done;
  });
  // Downloads may last long. Idle connections stay open for 75 s: a browser may use one again just as it closes.
  const times = { requestTimeout: 0, headersTimeout: LONGEST_HEADERS, connectionsCheckingInterval: 5000, keepAliveTimeout: 75_000 };
  const server = createServer(times, (request, response) => {
    void opened.then((run) => run(request, response));
  });
  if (!proxied) boundAddresses(server);
  await new Promise<void>((done, fail) => server.once('error', fail).listen({ port, host, backlog: CROWD }, done));
  const found = (server.address() as AddressInfo).port;
  // When the service listens on all addresses, the printed link leads to `localhost`.
  const name = host === '0.0.0.0' || host === '::' ? 'localhost' : host.includes(':') ? `[${host}]` : host;
  const close = async () => {
    server.closeAllConnections();
    await new Promise((done) => server.close(done));
  };
  return { server, url: `http://${name}:${found}`, port: found, open, close };
}
