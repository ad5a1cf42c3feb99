/*
 * Serves small HTML pages at the download addresses and redirects short shared links into the web
 * app. A page passes the `ref` of its query on to the app's link. Names, message ids and theme
 * slugs instead travel in the fragment after `/web/#`, which browsers don't send to a server, so
 * the app has to read it itself.
 */
import type { ServerResponse } from 'node:http';
import type { Area } from '../base/service';

/**
 * Both arguments go into the HTML unescaped. `what` comes from the fixed titles, and `ref` is
 * either empty or `?ref=` with up to 32 word characters.
 */
const page = (what: string, ref: string): string => `<!doctype html>
<html lang="ru">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${what} — Vantiro</title>
<style>
  body { display: grid; place-content: center; min-height: 90vh; margin: 0 24px; background: #08080a; color: #f6f5f4; font: 16px/24px system-ui, sans-serif; text-align: center; }
  h1 { line-height: 1.2; text-wrap: balance; }
  a { color: #ff7c00; }
</style>
<h1>${what}</h1>
<p>На этом сервисе нет готовых программ. Vantiro можно установить прямо из браузера.</p>
<p><a href="/web/${ref}">Открыть Vantiro</a></p>
</html>
`;

/** The username of the person whose link was opened. The sign-up needs it. */
const refOf = (query: URLSearchParams): string => /^\w{1,32}$/.exec(query.get('ref') ?? '')?.[0] ?? '';

const leadTo = (response: ServerResponse, fragment: string): void => void response.writeHead(302, { Location: `/web/#${fragment}` }).end();

/** Pages behind shared links, and the downloads of the apps. */
export default {
  start({ db, routes }) {
    const PAGES = { '/download': 'Vantiro для Android', '/download/': 'Vantiro', '/download/windows': 'Vantiro для Windows' };
    for (const [path, what] of Object.entries(PAGES))
      routes.openAsync(`GET ${path}`, async ({ query, response }) => {
        const ref = refOf(query);
        response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(page(what, ref && `?ref=${ref}`));
      });

    // A fixed address for the newest installer.
    routes.openAsync('GET /download/vantiro-setup.exe', async ({ response }) => {
      // Without a release or its `url`, the visitor lands on the Windows page.
      const url = db.get('releases', 'computer')?.record.url ?? '/download/windows';
      response.writeHead(302, { Location: url, 'Cache-Control': 'no-store' }).end();
    });

    routes.openAsync('GET /@:name', async ({ name, response }) => leadTo(response, `@${encodeURIComponent(name)}`));
    routes.openAsync('GET /@:name/:id', async ({ name, id, response }) => leadTo(response, `@${encodeURIComponent(name)}/${id}`));
    routes.openAsync('GET /theme/:slug', async ({ slug, response }) => leadTo(response, `theme=${encodeURIComponent(slug)}`));
  },
} satisfies Area;
