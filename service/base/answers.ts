import type { IncomingMessage, ServerResponse } from 'node:http';
import { Refusal } from './refusal';
import type { Body } from './routes';

const MAX_BODY = 1 << 20;
/** The largest body, in bytes, of a request without a token. */
export const STRANGERS_BODY = 1 << 16;
/** A connection is closed when its sender stops in the middle of a body for so many ms. */
const SILENCE = 30_000;
/** So many bytes beyond the limit are received and thrown away before the connection is cut. */
const PATIENCE = 64 << 20;

/**
 * Reads a body of at most `most` bytes. A longer one is refused while it still arrives: if the connection were cut at once, the
 * browser would never show the refusal.
 */
export function readBytes(request: IncomingMessage, most: number): Promise<Buffer> {
  const parts: Buffer[] = [];
  let size = 0;
  return new Promise((done, fail) => {
    request.on('error', fail);
    request.on('data', (part: Buffer) => {
      size += part.length;
      if (size <= most) return void parts.push(part);
      parts.length = 0;
      fail(new Refusal(413, 'Слишком большой запрос'));
      if (size > most + PATIENCE) request.destroy();
    });
    request.on('end', () => done(Buffer.concat(parts)));
  });
}

type InTurn = <T>(work: () => T | Promise<T>) => Promise<T>;
const turns = new WeakMap<IncomingMessage, InTurn>();

/** Has `readBody` parse this request's body through `inTurn`, and closes the connection when the sender falls silent. */
export function takeTurns(request: IncomingMessage, inTurn: InTurn): void {
  turns.set(request, inTurn);
  if (!Number(request.headers['content-length']) && !request.headers['transfer-encoding']) return;
  // Bytes that lie ready mean that the service is slow, not the sender.
  request.setTimeout(SILENCE, () => void (request.readableLength || request.complete || request.destroy()));
  request.once('close', () => request.socket?.setTimeout(0));
}

/** Reads a JSON body. Parsing a megabyte of small records takes a while, so long bodies wait for their sender's turn. */
export async function readBody(request: IncomingMessage, most = MAX_BODY): Promise<Body> {
  const bytes = await readBytes(request, most);
  const read = (): Body => {
    try {
      const body = bytes.length ? JSON.parse(bytes.toString()) : {};
      return body && typeof body === 'object' ? body : {};
    } catch {
      throw new Refusal(400, 'Неверный запрос');
    }
  };
  const inTurn = bytes.length > 1000 && turns.get(request);
  return inTurn ? inTurn(read) : read();
}

/** Pages on other addresses may call the API: it asks for a token in a header, never for a cookie. */
export const CORS = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, PATCH, DELETE, OPTIONS',
  // Mini-apps send `X-Init-Data` to their bot's server, to say who has opened them.
  'Access-Control-Allow-Headers': 'Authorization, Content-Type, Range, X-Init-Data',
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
