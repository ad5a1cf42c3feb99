/*
 * Presents one local service to a browser as two public regions, and follows a user who switches
 * to the second and is led back when it stops answering. `publish` intercepts both HTTP requests
 * and WebSockets, and has to run before the page is opened so that the first requests are caught
 * too. The test and `publish` share two live collections: the test adds addresses to `silent` to
 * take a region away, and reads from `channels` which host each new connection went to.
 */
import type { BrowserContext } from '@playwright/test';
import { WebSocket } from 'ws';
import { expect, openTalk, talk, test, write } from './local';

const SITE = 'https://vantiro.test';
const EUROPE = 'https://eu.vantiro.test';
const REGIONS: Record<string, object> = {
  [SITE]: { region: 'RU', region_name: 'Россия' },
  [EUROPE]: { region: 'EU', region_name: 'Европа' },
};

/**
 * Serves the application under several public addresses, of which those in `silent` don't answer. Returns the hosts with a realtime
 * connection.
 */
async function publish(context: BrowserContext, service: string, silent: Set<string>): Promise<string[]> {
  const channels: string[] = [];
  await context.route(/^https:\/\/(?:\w+\.)?vantiro\.test\//, async (route) => {
    const { origin, pathname, search } = new URL(route.request().url());
    // `silent` is read anew at each request, so the test can silence a region midway. It holds
    // origins with their scheme, and a bare host would never match. Only the health check fails
    // there; pages, other requests and sockets of that region still work.
    if (pathname === '/api/health') return silent.has(origin) ? route.abort() : route.fulfill({ json: { ok: true, ...REGIONS[origin] } });
    if (pathname.endsWith('/config.js'))
      return route.fulfill({ contentType: 'text/javascript', body: `QUORVEX_SERVERS = ['${SITE}', '${SITE}', '${EUROPE}']` });
    // Path and query go to the local service unchanged. A request may still be under way when the
    // page leaves or the context closes, and its failure must not end the test.
    await route.fulfill({ response: await route.fetch({ url: `http://${service}${pathname}${search}` }) }).catch(() => {});
  });
  await context.routeWebSocket(/vantiro\.test/, (page) => {
    const { host, pathname, search } = new URL(page.url());
    channels.push(host);
    const channel = new WebSocket(`ws://${service}${pathname}${search}`);
    // The page may send before the connection to the service is open, and `send` would throw then.
    // Each message waits for `ready`, and since callbacks of one promise run in the order in which
    // they were added, the messages keep their order.
    const ready = new Promise((open) => channel.once('open', open));
    page.onMessage((text) => void ready.then(() => channel.send(text)));
    page.onClose(() => channel.close());
    channel.on('message', (data) => page.send(String(data)));
  });
  return channels;
}

test('whoever chooses another region goes on talking over it, and is led back when it falls silent', async ({
  browser,
  service,
  signIn,
}) => {
  // All files pass through this process.
  test.slow();
  const context = await browser.newContext();
  const silent = new Set<string>();
  const channels = await publish(context, service.host, silent);
  const page = await context.newPage();
  await page.goto(`${SITE}/web/`);
  await page.getByLabel('Логин').fill('anya');
  await page.getByLabel('Пароль').fill(await service.passwordOf('anya'));
  await page.getByRole('button', { name: 'Войти', exact: true }).click();
  await expect.poll(() => channels).toEqual(['vantiro.test']);

  await page.getByRole('button', { name: 'Настройки' }).click();
  await page.getByRole('button', { name: 'Прокси и зеркала' }).click();
  await expect(page.getByRole('button', { name: /Россия.*подключено/ })).toBeVisible();
  await page.getByRole('button', { name: 'Европа' }).click();
  await expect(page.getByText('Регион выбран')).toBeVisible();
  await expect(page.getByRole('button', { name: /Европа.*подключено/, pressed: true })).toBeVisible();
  // The whole list is compared, so an extra reconnection on the way would fail the test as well.
  expect(channels).toEqual(['vantiro.test', 'eu.vantiro.test']);

  const ilya = await signIn('ilya');
  await write(await openTalk(ilya, 'Аня Ветрова'), 'Слышно из Европы?');
  await expect(page.getByText('Слышно из Европы?').first()).toBeVisible();

  // The open connection isn't touched by this. The page learns of the silence when it measures the
  // ping again.
  silent.add(EUROPE);
  await page.getByRole('button', { name: 'Проверить пинг' }).click();
  await expect(page.getByText('нет ответа')).toBeVisible();
  await page.getByRole('button', { name: 'Автоматически' }).click();
  await expect(page.getByText('Регион выбирается автоматически')).toBeVisible();
  // Only the newest connection counts here, as the number of attempts before it isn't fixed.
  await expect.poll(() => channels.at(-1)).toBe('vantiro.test');
  await write(talk(ilya, 'Аня Ветрова'), 'А из России?');
  await expect(page.getByText('А из России?').first()).toBeVisible();
  await context.close();
});
