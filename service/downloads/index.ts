import type { Area } from '../base/service';

const page = (what: string): string => `<!doctype html>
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
<p><a href="/web/">Открыть Vantiro</a></p>
</html>
`;

/** Where the application sends those who want it as a program. */
export default {
  start({ routes }) {
    const PAGES = { '/download': 'Vantiro для Android', '/download/windows': 'Vantiro для Windows' };
    for (const [path, what] of Object.entries(PAGES))
      routes.openAsync(`GET ${path}`, async ({ response }) => {
        response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(page(what));
      });
  },
} satisfies Area;
