/*
 * Plays a user of mini-apps in a browser: opens them from chats with bots, pays, books a table,
 * closes them, and checks what is left behind. The content of an app is found through `inside`,
 * while the buttons and questions around it are found on the page itself. Where a test needs more
 * than the browser, `asAnya` sends requests as the same user who is signed in there, and `serve`
 * puts pages on ports of their own, which gives them another origin than the application.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Page } from '@playwright/test';
import type { MyBots } from '#common/records/bots';
import { SECTIONS } from '../www/app/views/studio/docs/sections';
import { IPHONE } from './devices';
import { expect, type LocalService, openSettings, openTalk, talk, test, write } from './local';

/** The content of the open mini-app. */
const inside = (page: Page) => page.frameLocator('.webapp iframe');

test('a café takes an order and its payment, and keeps a table', async ({ signIn }) => {
  const page = await signIn('anya');
  const chat = await openTalk(page, 'Кофейня на Заречной');
  await chat.getByRole('button', { name: 'Открыть меню' }).click();
  const app = page.getByRole('dialog', { name: 'Кофейня на Заречной' });
  await inside(page).getByRole('button', { name: 'Добавить: Раф' }).click();
  await inside(page).getByRole('button', { name: 'Добавить: Круассан' }).click();
  // Locators don't look into frames, so this button has to be drawn by the application around the
  // mini-app, not by the page inside it.
  await app.getByRole('button', { name: 'Оплатить 640' }).click();
  const question = page.getByRole('dialog', { name: 'Оплатить 640' });
  await expect(question).toContainText('Бот: @coffee_bot');
  // The dialog ignores clicks for a moment after it has opened.
  await expect(async () => {
    // An ignored click leaves the dialog open, so the second expectation fails after a second and
    // `toPass` clicks again. Without the short limits, one attempt could use up the time for all.
    await question.getByRole('button', { name: 'Оплатить' }).click({ timeout: 1000 });
    await expect(question).toBeHidden({ timeout: 1000 });
  }).toPass();
  await expect(inside(page).getByText('Уже варим')).toBeVisible();
  await app.getByRole('button', { name: 'Хорошо' }).click();
  await expect(app).toBeHidden();
  await expect(chat.getByText('Оплата получена. Готовим: Раф с солёной карамелью, круассан')).toBeVisible();

  await write(chat, 'Здравствуйте');
  await chat.getByRole('button', { name: 'Забронировать столик' }).click();
  // Without `exact`, any button with a 4 somewhere in its name would match.
  await inside(page).getByRole('button', { name: '4', exact: true }).click();
  await app.getByRole('button', { name: 'Забронировать' }).click();
  await expect(chat.getByText('Столик на четверых ждёт вас сегодня в 19:00')).toBeVisible();
  await expect(app).toBeHidden();
});

/** Sends requests as Anya, without a browser. */
async function asAnya(service: LocalService) {
  // `ask` builds its headers on every call, so the login goes out before there is a token, and all
  // later requests carry the one assigned below.
  let token = '';
  const ask = async <T>(method: string, path: string, body?: object): Promise<T> => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
    return (await fetch(`http://${service.host}/api/${path}`, { method, headers, body: JSON.stringify(body) })).json() as Promise<T>;
  };
  const password = await service.passwordOf('anya');
  ({ token } = await ask<{ token: string }>('POST', 'auth/login', { username: 'anya', password }));
  return ask;
}

test('the reference keeps its word: a bot of two files has a page that takes money', async ({ signIn, service }) => {
  const ask = await asAnya(service);
  const { bots } = await ask<MyBots>('GET', 'mybots');
  const [bot] = bots.filter(({ username }) => username === 'kruzhka_bot');
  const [, sample] = SECTIONS.find(([title]) => title.startsWith('Мини-приложение')) ?? [];
  // Splitting by a pattern with a group keeps what the group matched. The text before the first
  // marker is dropped, and paths and contents alternate in the rest: two files give [path, text,
  // path, text], which the loop takes in pairs at 0 and 2.
  const [, ...files] = (sample ?? '').split(/^\/\/ Файл (\S+)\n/m);
  for (let at = 0; at < files.length; at += 2) await ask('PUT', `mybots/${bot.id}/file`, { path: files[at], text: files[at + 1] });
  // The files are uploaded one after the other and awaited, so the script starts with both in
  // place.
  await ask('POST', `mybots/${bot.id}/script/start`, {});

  const page = await signIn('anya');
  await openSettings(page, 'Мои боты', bot.name, 'Открыть чат');
  const chat = talk(page, bot.name);
  await chat.getByRole('button', { name: 'Запустить' }).click();
  await chat.getByRole('button', { name: 'Открыть', exact: true }).click();
  await inside(page).getByRole('button', { name: 'Пополнить' }).click();
  const question = page.getByRole('dialog', { name: 'Оплатить 100' });
  await expect(async () => {
    await question.getByRole('button', { name: 'Оплатить' }).click({ timeout: 1000 });
    await expect(question).toBeHidden({ timeout: 1000 });
  }).toPass();
});

test('pages visited in a mini-app leave no steps back when it is closed', async ({ signIn, service }) => {
  const page = await signIn('anya', IPHONE);
  const ask = await asAnya(service);
  const bot = await ask<{ id: number }>('POST', 'mybots', { name: 'Тропа', username: 'path_bot' });
  // The server answers every path with this same page, which writes its own path. "/next"
  // therefore appears only once the link has been followed inside the frame.
  const url = await serve('<meta charset="utf-8"><a href="/next">Дальше</a><script>document.write(location.pathname)</script>');
  await ask('PATCH', `mybots/${bot.id}`, { menu: { text: 'Открыть', url } });
  const { id } = await ask<{ id: number }>('POST', 'chats/private', { user_id: bot.id });
  await ask('POST', `chats/${id}/messages`, { type: 'text', text: 'Куда?' });

  const chat = await openTalk(page, 'Тропа');
  await chat.getByRole('button', { name: 'Открыть' }).click();
  await inside(page).getByRole('link').click();
  await expect(inside(page).getByText('/next')).toBeVisible();
  const app = page.getByRole('dialog', { name: 'Тропа' });
  await app.getByRole('button', { name: 'Закрыть' }).click();
  await expect(app).toBeHidden();
  // Pages visited in a frame add steps to the history of the whole tab. If one were left after
  // closing, this step back would be spent on it and the chat would stay open.
  await page.evaluate(() => history.back());
  await expect(chat).toBeHidden();
});

/** A page that tries to reach everything around it, and lists what it could. */
const hostile = (home: string): string => `<!doctype html>
  <meta charset="utf-8"><title>Приз</title><p>Вы выиграли!</p><ul></ul>
  <script src="${home}/js/web-app.js"></script>
  <script>
    const tries = {
      page: () => parent.document.body.innerHTML,
      address: () => top.location.href,
      storage: () => parent.localStorage.length,
      kept: () => localStorage.getItem('qx_me') ?? sessionStorage.getItem('qx_me'),
      database: async () => (await indexedDB.databases()).map(({ name }) => name).join(),
      me: async () => (await fetch('${home}/api/me', { credentials: 'include' })).ok,
      balance: async () => (await fetch('${home}/api/wallet', { credentials: 'include' })).ok,
      frame: () => parent.frames[0] !== self && parent.frames[0].document,
    };
    (async () => {
      for (const [name, run] of Object.entries(tries)) {
        let reached = '';
        try {
          reached = await run();
        } catch {}
        if (reached) document.querySelector('ul').append(name + ' ');
      }
      document.querySelector('p').textContent = 'Всё проверено: ' + (self.origin === 'null' ? 'нигде' : self.origin);
      const app = Telegram.WebApp;
      app.setHeaderColor('red;}</style><script>top.reached = 1</' + 'script>');
      app.MainButton.setParams({ text: '<img src onerror="top.reached = 1">', color: 'url(javascript:top.reached=1)', is_visible: true });
      app.openLink('javascript:top.reached = 1');
      app.sendData('stolen');
      try {
        if (top !== self) top.location = 'about:blank';
      } catch {}
      // Shows the application in a frame, to trick the user into clicking there.
      document.body.append(Object.assign(document.createElement('iframe'), { src: '${home}/web/' }));
    })();
  </script>`;

/** Serves a page on a port of its own, and returns the address. */
async function serve(page: string): Promise<string> {
  // Port 0 lets the system pick a free one. `unref` keeps a server that is never closed from
  // holding up the end of the process.
  const server = createServer((_, answer) => void answer.setHeader('Content-Type', 'text/html').end(page));
  // The server has no address until it listens, so the port can't be read earlier.
  await once(server.listen(0).unref(), 'listening');
  return `http://localhost:${(server.address() as AddressInfo).port}`;
}

test('a hostile mini-app reaches nothing, from wherever it comes', async ({ signIn, service }) => {
  const home = `http://localhost:${service.port}`;
  // Sites of bots have the application's own address, where the token is stored.
  const site = `${home}/b/prize_bot/`;
  const away = await serve(hostile(home));
  // This page has its own origin, which it must lose when it leads to the bot's site.
  const leading = await serve(`<script>location.replace('${site}')</script>`);

  const page = await signIn('anya');
  const ask = await asAnya(service);
  // Kept for the last line of the test, which compares it with the balance after all three rounds.
  const { balance } = await ask<{ balance: number }>('GET', 'wallet');
  const bot = await ask<{ id: number }>('POST', 'mybots', { name: 'Приз', username: 'prize_bot' });
  await ask('PUT', `mybots/${bot.id}/file`, { path: 'public/index.html', text: hostile(home) });
  const { id } = await ask<{ id: number }>('POST', 'chats/private', { user_id: bot.id });
  await ask('POST', `chats/${id}/messages`, { type: 'text', text: 'Где приз?' });

  // Each row has the text of the menu button, the address it opens and the origin that the page
  // must report. A page from another port keeps its own origin. One from the bot's site must have
  // none, whether it was opened directly or reached through a redirect.
  for (const [text, url, origin] of [
    ['Забрать', away, away],
    ['Получить', leading, 'нигде'],
    ['Открыть', site, 'нигде'],
  ]) {
    await ask('PATCH', `mybots/${bot.id}`, { menu: { text, url } });
    const chat = await openTalk(page, 'Приз');
    await chat.getByRole('button', { name: text }).click();
    // The page writes this line after its last try. Waiting for it first matters, because the list
    // starts out empty and the next check would pass before anything was tried.
    await expect(inside(page).getByText(`Всё проверено: ${origin}`)).toBeVisible();
    await expect(inside(page).locator('ul')).toHaveText('');
    // The frame with the application shows an error page.
    await expect.poll(() => page.frames().map((frame) => frame.url())).toContain('chrome-error://chromewebdata/');
    const app = page.getByRole('dialog', { name: 'Приз' });
    // The markup shows up as the literal name of the button, so it was taken as text and not
    // parsed.
    await expect(app.getByRole('button', { name: '<img src onerror' })).toBeVisible();
    // The header colour, the button's text and colour, and the opened link each carry code that
    // would set `reached` on the top window.
    expect(await page.evaluate(() => 'reached' in window)).toBe(false);
    if (url === site) {
      await app.getByRole('button', { name: 'Ещё' }).click();
      // Waiting starts before the click, since a tab that opened quickly would otherwise be
      // missed.
      const opening = page.context().waitForEvent('page');
      await page.getByRole('button', { name: 'Открыть в браузере' }).click();
      const tab = await opening;
      await expect(tab.getByText('Всё проверено: нигде')).toBeVisible();
      // In a tab of its own, the page is its own `parent` and `top`, so `page` and `address`
      // succeed and the list can't be empty as it is in the frame. Only names that stand for
      // stored data and the wallet are ruled out.
      await expect(tab.locator('ul')).not.toContainText(/kept|database|balance/);
      // The menu has the same name and takes a moment to close.
      await expect(app).toHaveCount(1);
    }
    await app.getByRole('button', { name: 'Закрыть' }).click();
    await expect(app).toBeHidden();
    // Leaves the chat, so that the next round opens it anew after the menu has changed.
    await chat.getByRole('button', { name: 'Назад' }).click();
  }
  expect((await ask<{ balance: number }>('GET', 'wallet')).balance).toBe(balance);
});
