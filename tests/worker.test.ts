/*
 * Delivers push messages to the service worker through the browser's devtools and reads back the
 * notifications it shows. One page is moved between the application and a blank page, which
 * decides whether a window of the application is in view when a message arrives. Notifications
 * pile up over the whole test, so each expected list also contains what earlier steps left.
 */
import { findChromium } from '../scripts/chromium.mjs';
import { expect, talk, test } from './local';

// The light browser has no notifications.
test.use({ launchOptions: { executablePath: findChromium() } });

test('push messages show as notifications while the application is out of view, and a click opens the chat', async ({
  service,
  signIn,
}) => {
  const page = await signIn('anya', { permissions: ['notifications'], serviceWorkers: 'allow' });
  await page.evaluate(() => navigator.serviceWorker.ready);
  const devtools = await page.context().newCDPSession(page);
  // Listening has to start before the domain is enabled below, or the report of the existing
  // registration could be missed. Later reports don't change the settled promise.
  const registered = new Promise<string>((done) =>
    devtools.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => done(registrations[0]?.registrationId)),
  );
  await devtools.send('ServiceWorker.enable');
  const registrationId = await registered;
  const push = (data: object | string) =>
    devtools.send('ServiceWorker.deliverPushMessage', {
      origin: new URL(service.url).origin,
      registrationId,
      data: typeof data === 'string' ? data : JSON.stringify(data),
    });
  const worker = () => page.context().serviceWorkers()[0];
  // Sorted, so the order of arrival doesn't matter. Latin letters come before Cyrillic ones, which
  // puts "Vantiro" first in the lists below.
  const shown = () =>
    worker().evaluate<string[]>(
      'registration.getNotifications().then((list) => list.map(({ title, body }) => [title, body].join(": ")).sort())',
    );

  await push({ title: 'Илья', body: 'Уже видно в окне' });
  await push({ title: 'Проверка', body: 'раз', kind: 'test', tag: 'check' });
  // The same tag replaces the notification before it, so only "два" remains. The message from
  // "Илья" has no `kind` and isn't shown while the window is visible.
  await push({ title: 'Проверка', body: 'два', kind: 'test', tag: 'check' });
  await expect.poll(shown).toEqual(['Проверка: два']);

  const id = Number(await page.getByRole('button', { name: /Поход/ }).getAttribute('data-id'));
  const tavern = page.locator('#tab-chats').getByRole('button', { name: /Таверна/ });
  const chat_id = Number(await tavern.getAttribute('data-id'));
  await tavern.click();
  await page.getByRole('button', { name: /^поиск-игроков/ }).click();
  const last = talk(page, 'поиск-игроков').locator('.msg').last();
  const message_id = Number(await last.getAttribute('data-id'));
  await page.goto('about:blank');
  // Sent as it is, not as JSON: plain text must still become a notification, under the
  // application's name.
  await push('Просто слова');
  await push({ title: 'Поход на Ладогу', body: 'Ты где?', chat_id: id });
  await expect.poll(shown).toEqual(['Vantiro: Просто слова', 'Поход на Ладогу: Ты где?', 'Проверка: два']);
  await push({ title: 'Таверна', body: 'Кто с нами?', chat_id, message_id });
  await expect.poll(shown).toContain('Таверна: Кто с нами?');
  await page.goto(service.url);

  // Hands the worker a click on a notification that is really shown. The title lands inside a
  // quoted string, so it can't contain an apostrophe.
  const tap = (title: string) =>
    worker().evaluate(`registration.getNotifications().then((list) => {
      const notification = list.find(({ title }) => title === '${title}');
      dispatchEvent(new NotificationEvent('notificationclick', { notification }));
    })`);
  await tap('Поход на Ладогу');
  await expect(page.getByRole('region', { name: 'Поход на Ладогу' })).toBeVisible();
  // On a server, a click opens the message's channel.
  await tap('Таверна');
  await expect(talk(page, 'поиск-игроков').locator(`[data-id="${message_id}"]`)).toBeInViewport();
  await expect.poll(shown).toEqual(['Vantiro: Просто слова', 'Проверка: два']);

  // The worker uses the settings of the application.
  const loudness = () =>
    worker().evaluate('registration.getNotifications().then((list) => list.map(({ silent, vibrate }) => [silent, ...vibrate].join()))');
  await page.evaluate(() => localStorage.setItem('qx_settings', JSON.stringify({ preview: false, vibrate: false })));
  await page.goto(service.url);
  // Workers can't read localStorage, but they can see caches. The page may be left only once this
  // one exists.
  await expect.poll(() => page.evaluate(() => caches.has('still'))).toBe(true);
  await page.goto('about:blank');
  // The tag replaces "Проверка: два", and without previews the text gives way to a general one.
  await push({ title: 'Марина', body: 'Это только для тебя', tag: 'check' });
  await expect.poll(shown).toEqual(['Vantiro: Просто слова', 'Марина: Новое сообщение']);
  expect(await loudness()).toContain('false,0');
  await page.goto(service.url);

  // While the application is locked, notifications don't show the sender.
  await page.evaluate(() => caches.open('applock'));
  await page.goto('about:blank');
  await push({ title: 'Илья', body: 'Никому не говори' });
  await expect.poll(shown).toEqual(['Vantiro: Просто слова', 'Vantiro: 🔒 Новое сообщение', 'Марина: Новое сообщение']);
});
