import { createReadStream } from 'node:fs';
import { readFile, rename, stat, writeFile } from 'node:fs/promises';
import type { IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { extname, join, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { brotliCompress, constants, gzip } from 'node:zlib';
import { CORS } from './answers';
import type { Service } from './service';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.wasm': 'application/wasm',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.m4a': 'audio/mp4',
  '.webm': 'video/webm',
  '.mp4': 'video/mp4',
};

export const typeOf = (name: string): string => TYPES[extname(name).toLowerCase()] ?? 'application/octet-stream';

/** For files whose address changes with their content. */
export const FOREVER = 'public, max-age=31536000, immutable';

/**
 * The `Content-Security-Policy` of pages that users bring, as sites of bots. They lie on the application's own address: without the
 * sandbox, they could read the user's token.
 */
export const STRANGER = 'sandbox allow-scripts allow-forms allow-popups allow-modals allow-downloads allow-pointer-lock';

/** Types that compress well; pictures, sound and fonts are compressed already. */
const PACKABLE = /^(?:text\/|application\/(?:json|wasm)|image\/svg)/;

const PACKERS = {
  br: (bytes: Buffer) =>
    promisify(brotliCompress)(bytes, { params: { [constants.BROTLI_PARAM_QUALITY]: 9, [constants.BROTLI_PARAM_SIZE_HINT]: bytes.length } }),
  gzip: (bytes: Buffer) => promisify(gzip)(bytes, { level: 9 }),
};

/** Compressed files of the client, made on first use. */
const packed = new Map<string, { etag: string; bytes: Promise<Buffer> }>();

/** Compressing the whole client takes seconds, so the result is also saved beside the file, if the folder can be written. */
async function packOnce(path: string, etag: string, encoding: keyof typeof PACKERS): Promise<Buffer> {
  const kept = `${path}.${etag.replaceAll('"', '')}`;
  const before = await readFile(kept).catch(() => null);
  if (before) return before;
  const bytes = await PACKERS[encoding](await readFile(path));
  const unfinished = `${kept}.${process.pid}`;
  await writeFile(unfinished, bytes)
    .then(() => rename(unfinished, kept))
    .catch(() => {});
  return bytes;
}

function pack(path: string, etag: string, encoding: keyof typeof PACKERS): Promise<Buffer> {
  const key = `${encoding} ${path}`;
  let found = packed.get(key);
  if (found?.etag !== etag) packed.set(key, (found = { etag, bytes: packOnce(path, etag, encoding) }));
  return found.bytes;
}

type Get = { request: IncomingMessage; response: ServerResponse };

function sendText({ response }: Get, status: number, text: string, headers: OutgoingHttpHeaders = {}): void {
  response.writeHead(status, { ...CORS, 'Content-Type': 'text/plain; charset=utf-8', ...headers }).end(text);
}

/** The bytes that a `Range` header asks for; the whole file without one. */
function rangeOf(header: string | undefined, size: number): { start: number; end: number; whole: boolean } | null {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? [];
  if (!from && !to) return { start: 0, end: size - 1, whole: true };
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  return start <= end ? { start, end, whole: false } : null;
}

/** Sends a file or the requested range. False when there is no such file. `packs` allows compression. */
export async function sendFile({ request, response }: Get, path: string, headers: OutgoingHttpHeaders, packs = false): Promise<boolean> {
  const found = await stat(path).catch(() => null);
  if (!found?.isFile()) return false;
  const { size } = found;
  const accepted = String(request.headers['accept-encoding']);
  const encoding = (['br', 'gzip'] as const).find((one) => packs && !request.headers.range && accepted.includes(one));
  const etag = `"${size.toString(36)}-${found.mtimeMs.toString(36)}${encoding ? `-${encoding}` : ''}"`;
  const all = {
    ...CORS,
    ...(packs && { Vary: 'Accept-Encoding' }),
    'X-Content-Type-Options': 'nosniff',
    'Accept-Ranges': 'bytes',
    ETag: etag,
    ...headers,
  };
  if (request.headers['if-none-match'] === etag) {
    response.writeHead(304, all).end();
    return true;
  }
  if (encoding) {
    const bytes = await pack(path, etag, encoding);
    response.writeHead(200, { ...all, 'Content-Encoding': encoding, 'Content-Length': bytes.length });
    response.end(request.method === 'HEAD' ? undefined : bytes);
    return true;
  }
  const range = rangeOf(request.headers.range, size);
  if (!range) {
    response.writeHead(416, { ...CORS, 'Content-Range': `bytes */${size}` }).end();
    return true;
  }
  const { start, end, whole } = range;
  response.writeHead(whole ? 200 : 206, {
    ...all,
    'Content-Length': end - start + 1,
    ...(!whole && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
  });
  if (request.method === 'HEAD' || !size) response.end();
  // The stream fails when a browser stops in the middle of a video: not an error.
  else await pipeline(createReadStream(path, { start, end }), response).catch(() => {});
  return true;
}

/** Answers everything outside the API: emoji pictures and the built client. */
export async function sendPage(service: Service, web: string, get: Get, address: string): Promise<void> {
  const { method } = get.request;
  if (method !== 'GET' && method !== 'HEAD') return sendText(get, 405, 'Сюда можно только смотреть', { Allow: 'GET, HEAD' });
  let path: string;
  try {
    path = decodeURIComponent(address);
  } catch {
    return sendText(get, 400, 'Неверный адрес');
  }
  if (path === '/' || path === '/web') return sendText(get, 302, '', { Location: `/web/${/\?.*/.exec(get.request.url ?? '') ?? ''}` });
  // Shared links to chats and people: `/+code` and `/@name`.
  const [, sign, code] = /^\/([+@])(\w{3,32})$/.exec(path) ?? [];
  if (sign) return sendText(get, 302, '', { Location: `/web/?${sign === '+' ? 'join' : 'u'}=${code}` });

  // The payment provider sends people to this address without `.html`.
  if (path === '/web/pay/done') path += '.html';
  const [root, name] = path.startsWith('/web/') ? [web, path.slice(5) || 'index.html'] : [join(service.folder, 'emoji'), path.slice(7)];
  const file = join(root, name);
  const known = /^\/(?:web|emoji)\//.test(path) && file.startsWith(root + sep) && !name.includes('\0');
  const type = TYPES[extname(file)] ?? 'application/octet-stream';
  const headers = {
    'Content-Type': type,
    // Built files have a hash of their content in the name. All others may change with the next release.
    'Cache-Control': /^assets\/[^/]+-[\w-]{8}\.\w+$/.test(name) ? FOREVER : 'no-cache',
    // Another page must neither show the application in a frame, where a click could land on something hidden, nor keep control of
    // a window that it has opened.
    ...(file === join(web, 'index.html') && {
      'Content-Security-Policy': "frame-ancestors 'none'",
      'Cross-Origin-Opener-Policy': 'same-origin-allow-popups',
    }),
  };
  if (known && (await sendFile(get, file, headers, root === web && PACKABLE.test(type)))) return;
  // The client draws the emoji as text then. A 404 would appear in the browser's console.
  if (known && path.startsWith('/emoji/')) return sendText(get, 204, '', { 'Cache-Control': 'max-age=86400' });
  sendText(get, 404, 'Здесь ничего нет');
}
