import type { IncomingMessage, ServerResponse } from 'node:http';
import { Refusal } from './refusal';
import type { Body } from './routes';

const MAX_BODY = 1 << 20;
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

export async function readBody(request: IncomingMessage, most = MAX_BODY): Promise<Body> {
  const text = await readBytes(request, most);
  try {
    const body = text.length ? JSON.parse(text.toString()) : {};
    return body && typeof body === 'object' ? body : {};
  } catch {
    throw new Refusal(400, 'Неверный запрос');
  }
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
