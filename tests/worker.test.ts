import { expect, test } from './local';

test('push messages show as notifications, unless the application is in view', async ({ service, signIn }) => {
  const page = await signIn('anna', { permissions: ['notifications'] });
  await page.evaluate(() => navigator.serviceWorker.ready);
  const devtools = await page.context().newCDPSession(page);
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
  const shown = () =>
    page.evaluate(async () => {
      const list = await (await navigator.serviceWorker.ready).getNotifications();
      return list.map(({ title, body }) => `${title}: ${body}`).sort();
    });

  await push({ title: 'Илья', body: 'Уже видно в окне' });
  await push({ title: 'Проверка', body: 'раз', kind: 'test', tag: 'check' });
  await push({ title: 'Проверка', body: 'два', kind: 'test', tag: 'check' });
  await expect.poll(shown).toEqual(['Проверка: два']);

  await page.goto('about:blank');
  await push('Просто слова');
  await push({ title: 'Илья', body: 'Ты где?', chat_id: 2 });
  await page.goto(service.url);
  await expect.poll(shown).toEqual(['Vantiro: Просто слова', 'Илья: Ты где?', 'Проверка: два']);
});
