import { isBanned } from '../auth/sessions';
import { readBody, STRANGERS_BODY, sendJson } from '../base/answers';
import { Refusal, refuse } from '../base/refusal';
import type { Call } from '../base/routes';
import type { Service } from '../base/service';
import { STRANGER, sendFile, typeOf } from '../base/web';
import { userByName } from '../people/names';
import { visitorOf } from '../webapps/launch';
import type { Site } from './engine/talk';
import type { Hosted } from './hosted';
import type { Hosting } from './hosting';
import { tidyPath } from './paths';

/** The sites of bots: files in `public/`, and the script's answers below `api/`. */

/** Destinations of requests whose content would run or apply within a page. */
const PARTS = /script|style|worker|worklet|manifest|object|embed/;

const PATIENCE = 15_000;

/** The page for errors. In a mini-app, it has the colours of the theme. */
const nothing = (words: string): string => `<!doctype html>
<html lang="ru">
<meta charset="utf-8"><meta name="viewport" content="width=device-width"><meta name="color-scheme" content="light dark">
<title>${words}</title>
<script src="/js/web-app.js"></script>
<style>
  body { display: grid; place-content: center; min-height: 100vh; margin: 0; font: 17px/1.4 system-ui, sans-serif; text-align: center;
    background: var(--tg-theme-bg-color); color: var(--tg-theme-hint-color); }
</style>
<p>${words}</p>`;

export function sites(service: Service, hosting: Hosting): void {
  const { db, routes } = service;

  const siteOf = (name: string): Hosted => {
    const bot = userByName(db, name);
    return bot?.is_bot && !isBanned(db, bot.id) && db.get('bot_projects', bot.id)?.site
      ? hosting.find(bot.id)
      : refuse(404, 'Здесь ничего нет');
  };

  /** Lets the script answer a request below `api/`. */
  const ask = async (hosted: Hosted, path: string, { request, response, query }: Call): Promise<void> => {
    hosted.wake();
    const process = await hosted.atWork();
    if (!process) refuse(503, 'Бот сейчас не запущен');
    // If the bot is too busy, the request is refused before its body is read.
    process.needTime();
    const body = await readBody(request, STRANGERS_BODY);
    hosted.requests++;
    const data = request.headers['x-init-data'];
    const asked: Site = {
      method: request.method ?? 'GET',
      path,
      query: Object.fromEntries(query),
      body,
      user: typeof data === 'string' ? visitorOf(service, hosted.bot, data) : undefined,
    };
    const { found, value = null } = ((await process.call('http', asked, PATIENCE)) ?? {}) as { found?: boolean; value?: unknown };
    if (!found) refuse(404, 'Бот не отвечает по этому адресу');
    sendJson(response, 200, value);
  };

  /** Sends a file of the site. For a folder, its `index.html`. */
  const show = async ({ project }: Hosted, path: string, get: Call): Promise<void> => {
    const isFolder = project.isFolder(`public/${path}`);
    const { pathname, search } = new URL(get.request.url ?? '', service.url);
    // With a slash at the end, relative links on the page work.
    if (isFolder && !pathname.endsWith('/')) return void get.response.writeHead(302, { Location: `${pathname}/${search}` }).end();
    const file = isFolder ? `${path}/index.html` : path;
    const sent = await sendFile(get, project.at(`public/${file}`), { 'Content-Type': typeOf(file), 'Cache-Control': 'no-cache' });
    if (!sent) refuse(404, 'Здесь ничего нет');
  };

  const serve = async (call: Call & { name: string }): Promise<void> => {
    const { request, response, name } = call;
    // The pages of bots are sandboxed and have no origin. So a request from the same origin comes from the application, which must
    // not run anything of a bot.
    if (request.headers['sec-fetch-site'] === 'same-origin' && PARTS.test(String(request.headers['sec-fetch-dest'])))
      refuse(403, 'Страницы ботов не часть приложения');
    response.setHeader('Content-Security-Policy', STRANGER);
    const hosted = siteOf(name);
    const { pathname } = new URL(request.url ?? '', service.url);
    const typed = pathname.split('/').slice(3).join('/');
    const path = tidyPath(decoded(typed)) ?? refuse(404, 'Здесь ничего нет');
    if (/^api(?:\/|$)/.test(path)) await ask(hosted, path.slice(4), call);
    else if (request.method === 'POST') refuse(405, 'Бот отвечает под api/');
    else await show(hosted, path, call);
  };

  /** Answers a missing page as HTML to browsers, and as JSON to programs. */
  const serveOrTell = (call: Call & { name: string }): Promise<void> =>
    serve(call).catch((error) => {
      const { request, response } = call;
      if (!(error instanceof Refusal) || error.status !== 404 || !request.headers.accept?.includes('text/html')) throw error;
      response.writeHead(404, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' }).end(nothing(error.message));
    });

  for (const method of ['GET', 'HEAD', 'POST'] as const) routes.openStream(`${method} /b/:name/*`, serveOrTell);
  routes.openAsync('GET /b/:name', async ({ name, response }) => void response.writeHead(302, { Location: `/b/${name}/` }).end());
}

const decoded = (path: string): string => {
  try {
    return decodeURIComponent(path);
  } catch {
    return refuse(400, 'Неверный адрес');
  }
};
