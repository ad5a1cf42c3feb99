import type { IncomingMessage, ServerResponse } from 'node:http';
import { Refusal } from './refusal';
import type { Body } from './routes';

const MAX_BODY = 1 << 20;
/** Those who aren't signed in have little to say. */
export const STRANGERS_BODY = 1 << 16;
/** A sender who is silent for so many ms in the middle of a body has gone. */
const SILENCE = 30_000;
/** How much more is received, and thrown away, before a sender who doesn't listen is cut off. */
const PATIENCE = 64 << 20;

/** What a request brings along. More than that is refused while it goes on arriving: cut off, its sender would never see why. */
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

/** Has the body of a request wait for its sender's turn to be read, and ends the request when nothing more comes of it. */
export function takeTurns(request: IncomingMessage, inTurn: InTurn): void {
  turns.set(request, inTurn);
  if (!Number(request.headers['content-length']) && !request.headers['transfer-encoding']) return;
  // Where something lies ready, it is the service that hasn't come to read it.
  request.setTimeout(SILENCE, () => void (request.readableLength || request.complete || request.destroy()));
  request.once('close', () => request.socket?.setTimeout(0));
}

/** What a request says. A megabyte of small records takes its time, so it is read when its sender's turn has come. */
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

/** Clients on another address may ask too: what opens the door is the token, and no cookie does. */
export const CORS = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Methods': 'GET, HEAD, POST, PUT, PATCH, DELETE, OPTIONS',
  // The last one is what a mini-app tells its bot's server of who has opened it.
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
