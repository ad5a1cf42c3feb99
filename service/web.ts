/*
 * Answers a request path with a file from the web folder, a redirect to /web/ or a plain 404.
 * Files are streamed, and an unknown extension is sent as plain bytes.
 */
import { createReadStream, statSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, sep } from 'node:path';

const TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
};

export function sendPage(web: string, _request: IncomingMessage, response: ServerResponse, path: string): void {
  if (path === '/' || path === '/web') return void response.writeHead(302, { Location: '/web/' }).end();
  const file = join(web, path === '/web/' ? 'index.html' : decodeURIComponent(path.replace(/^\/web\//, '')));
  // join has already resolved any "..", so the prefix test sees the real target: /web/..%2Fx ends
  // up beside the folder and gets 404. The separator keeps out a sibling whose name merely begins
  // like the folder's.
  if (!path.startsWith('/web/') || !file.startsWith(web + sep) || !statSync(file, { throwIfNoEntry: false })?.isFile())
    return void response.writeHead(404, { 'Content-Type': 'text/plain; charset=utf-8' }).end('Здесь ничего нет');
  response.writeHead(200, { 'Content-Type': TYPES[extname(file)] ?? 'application/octet-stream', 'Cache-Control': 'no-cache' });
  createReadStream(file).pipe(response);
}
