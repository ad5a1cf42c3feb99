import type { IncomingMessage, ServerResponse } from 'node:http';
import type { SessionRow, UserRow } from './data';

/** An answer that refuses. The text is for the person who asked; `more` joins the body. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    readonly more: object = {},
  ) {
    super(message);
  }
}

export function refuse(status: number, message: string, more?: object): never {
  throw new Refusal(status, message, more);
}

/** The names of a path's parts: `/api/chats/:id/join` has `id`. */
type Names<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | Names<`/${Rest}`>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;
/** `:name` is a text; every other part is a number. */
type Parts<Path extends string> = { [N in Names<Path>]: N extends 'name' ? string : number };

export type Body = Record<string, unknown>;

export interface Call {
  request: IncomingMessage;
  response: ServerResponse;
  query: URLSearchParams;
  body: Body;
  /** Who asks, as far as the token tells. */
  session?: SessionRow;
}

export interface OwnCall extends Call {
  me: UserRow;
  session: SessionRow;
}

interface Route {
  method: string;
  pattern: RegExp;
  /** Answers without a token too. */
  open?: boolean;
  /** Reads the body itself. */
  stream?: boolean;
  run: (call: OwnCall & Record<string, unknown>) => unknown;
}

/**
 * The requests that the service answers. A handler gives back what becomes the answer's JSON; nothing gives `{ ok: true }`.
 * What a handler changes is on the disk before its answer goes out.
 */
export class Routes {
  private routes: Route[] = [];

  on<Path extends string>(path: Path, run: (call: OwnCall & Parts<Path>) => unknown, options?: { stream?: boolean }): void {
    this.add(path, run as unknown as Route['run'], options);
  }

  open<Path extends string>(path: Path, run: (call: Call & Parts<Path>) => unknown): void {
    this.add(path, run as unknown as Route['run'], { open: true });
  }

  private add(path: string, run: Route['run'], options?: Partial<Route>): void {
    const [method, address] = path.split(' ');
    const pattern = address.replace(/:(\w+)/g, (_, name) => `(?<${name}>${name === 'name' ? '[^/]+' : '\\d{1,15}'})`);
    this.routes.push({ method, pattern: new RegExp(`^${pattern}$`), run, ...options });
  }

  find(method: string, path: string): { route: Route; parts: Record<string, string | number> } | null {
    for (const route of this.routes) {
      const found = route.method === method && route.pattern.exec(path);
      if (!found) continue;
      const parts = Object.entries(found.groups ?? {}).map(([name, value]) => [name, name === 'name' ? decode(value) : Number(value)]);
      return { route, parts: Object.fromEntries(parts) };
    }
    return null;
  }
}

const decode = (text: string): string => {
  try {
    return decodeURIComponent(text);
  } catch {
    return refuse(400, 'Неверный адрес запроса');
  }
};

const MAX_BODY = 1 << 20;

export async function readBody(request: IncomingMessage): Promise<Body> {
  // Before reading: who breaks off in the middle has no way left to say why.
  if (Number(request.headers['content-length']) > MAX_BODY) refuse(413, 'Слишком большой запрос');
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request as AsyncIterable<Buffer>) {
    size += part.length;
    if (size > MAX_BODY) refuse(413, 'Слишком большой запрос');
    parts.push(part);
  }
  if (!size) return {};
  let body: unknown;
  try {
    body = JSON.parse(Buffer.concat(parts).toString());
  } catch {
    refuse(400, 'Неверный запрос');
  }
  return body && typeof body === 'object' ? (body as Body) : {};
}

/** Clients on another address may ask too: what opens the door is the token, and no cookie does. */
export const CORS = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, PATCH, DELETE, OPTIONS',
  'Access-Control-Allow-Headers': 'Authorization, Content-Type, Range',
  'Access-Control-Expose-Headers': 'Content-Length, Content-Range',
  'Access-Control-Max-Age': '86400',
};

export function sendJson(response: ServerResponse, status: number, value: unknown): void {
  const text = Buffer.from(JSON.stringify(value));
  response.writeHead(status, {
    ...CORS,
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': text.length,
    'Cache-Control': 'no-store',
    'X-Content-Type-Options': 'nosniff',
  });
  response.end(text);
}
