/*
 * Ends sessions from outside the browser and checks that the page then cancels its push
 * subscription. The faked subscription and the app both keep their state in local storage, which
 * `kept` reads. The first ending leaves a second account to move on to, and the second leaves
 * none.
 */
import type { Page } from '@playwright/test';
import { expect, showChats, test } from './local';

/** Fakes a push subscription, since a real one needs the browser maker's push server. */
function subscribed(): void {
  // This function is sent to the page as source and runs there, so it can use nothing from this
  // module.
  PushManager.prototype.getSubscription = async () =>
    localStorage.getItem('cancelled')
      ? null
      : ({
          endpoint: 'https://push.example.com/device',
          unsubscribe: async () => {
            localStorage.setItem('cancelled', 'yes');
            return true;
          },
        } as PushSubscription);
}

const tokenOf = async (page: Page): Promise<string> => {
  // The header is taken from the first request that has one, so the wait has to begin before the
  // reload.
  const asked = page.waitForRequest((request) => !!request.headers().authorization);
  await page.reload();
  return (await asked).headers().authorization;
};

test('whoever signs out leaves no notices behind; the next account of the device takes them over', async ({ service, signIn }) => {
  const [page, other] = [await signIn('anya', { serviceWorkers: 'allow' }), await signIn('ilya')];
  await page.evaluate(() => navigator.serviceWorker.ready);
  // The fake takes effect at the next load, which is the reload inside `tokenOf`.
  await page.addInitScript(subscribed);
  const token = await tokenOf(page);
  // The stored account needs the bare token: "Bearer abc" is split, and "abc" is kept.
  const [, next] = (await tokenOf(other)).split(' ');
  await page.evaluate(
    (token) => localStorage.setItem('qx_accounts', JSON.stringify([{ id: 2, token, name: 'Илья', username: 'ilya' }])),
    next,
  );
  const end = (Authorization: string) => fetch(new URL('/api/auth/logout', service.url), { method: 'POST', headers: { Authorization } });
  const kept = (key: string) => page.evaluate((key) => localStorage.getItem(key), key);

  await end(token);
  await showChats(page, 'Глеб Новиков');
  expect([await kept('cancelled'), await kept('qx_webpush')]).toEqual(['yes', null]);

  // Without the mark the fake reports a subscription again, so the second ending has something to
  // cancel.
  await page.evaluate(() => localStorage.removeItem('cancelled'));
  await end(`Bearer ${next}`);
  await expect(page.getByLabel('Логин')).toBeVisible();
  // With no account left, the setting is "false" instead of being absent as before.
  expect([await kept('cancelled'), await kept('qx_webpush')]).toEqual(['yes', 'false']);
});
