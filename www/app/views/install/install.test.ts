import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type InstallPrompt, offered } from '#core/device/installprompt';
import { ls } from '#core/ls';
import { service } from '#core/standin';
import { $, $$ } from '#kit/html';
import { endPush } from '#kit/worker';
import { appsSheet } from './appssheet';
import { maybeOfferInstall } from './offer';
import { pushEnabled, renew, subscribe } from './push';
import { pushBlock } from './pushblock';

/** Replaces the browser's subscription: a real one needs the push server of the browser's maker. */
class Subscription {
  constructor(
    readonly options: { applicationServerKey: ArrayBuffer },
    readonly endpoint: string,
  ) {}
  toJSON = () => ({ endpoint: this.endpoint });
  unsubscribe = async () => {
    // Only the present subscription is cleared, so a late call on an old one can't remove its
    // successor.
    if (subscribed === this) subscribed = null;
    return true;
  };
}
let subscribed: Subscription | null = null;
let permission: NotificationPermission;
/**
 * Not reset between tests, so every subscription gets an endpoint of its own and a replaced one
 * can be told from a kept one.
 */
let made = 0;

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  localStorage.clear();
  subscribed = null;
  permission = 'granted';
  const pushManager = {
    getSubscription: async () => subscribed,
    // Keeps the key as an `ArrayBuffer`, as a browser does: `subscribe` in `push.ts` compares it
    // with the service's key.
    subscribe: async ({ applicationServerKey }: { applicationServerKey: Uint8Array<ArrayBuffer> }) =>
      (subscribed = new Subscription({ applicationServerKey: applicationServerKey.buffer }, `https://push.example.com/${++made}`)),
  };
  // `subscribe` waits for `ready`, while `pushEnabled` asks `getRegistration`. Both must lead to
  // the same manager, or the two would disagree.
  vi.spyOn(navigator.serviceWorker, 'ready', 'get').mockResolvedValue({ pushManager } as unknown as ServiceWorkerRegistration);
  vi.spyOn(navigator.serviceWorker, 'getRegistration').mockResolvedValue({ pushManager } as unknown as ServiceWorkerRegistration);
  vi.spyOn(Notification, 'permission', 'get').mockImplementation(() => permission);
  vi.spyOn(Notification, 'requestPermission').mockImplementation(async () => permission);
});
afterEach(() => {
  vi.useRealTimers();
  // `offered` belongs to a module and outlives a test. A prompt left in it would make `canInstall`
  // true in the next one.
  offered.prompt = undefined;
});

test('a subscription of an older key is replaced, and a start renews what the user wants', async () => {
  // Answers the two requests of one subscription in their order: first the key, then the post of
  // the endpoint. Returns the body of the post.
  const take = async (key: string) => {
    (await service.next('GET /api/push/vapid')).answer({ key });
    const asked = await service.next('POST /api/push/subscribe');
    asked.answer({});
    return asked.body;
  };
  // Not awaited here: it can't finish before `take` has answered its requests.
  const first = subscribe();
  expect(await take('AAEC')).toEqual({ subscription: { endpoint: subscribed!.endpoint } });
  expect(await first).toBe(true);
  const old = subscribed!.endpoint;
  // The key is the same, so the existing endpoint is posted again.
  const same = renew();
  expect(await take('AAEC')).toEqual({ subscription: { endpoint: old } });
  await same;
  // The key differs from the one in the subscription, so the old one is ended and a new endpoint
  // is made.
  const other = renew();
  expect(await take('AAED')).not.toEqual({ subscription: { endpoint: old } });
  await other;
  expect(await pushEnabled()).toBe(true);

  expect(await endPush()).toBe(`https://push.example.com/${made}`);
  expect(await pushEnabled()).toBe(false);
  // This is what `unsubscribe` stores when the user switches notifications off. `renew` then stops
  // before its first request, so the log doesn't grow.
  ls.set('webpush', false);
  const asked = service.log.length;
  await renew();
  expect(service.log.length).toBe(asked);
});

test('the switch stays off and says why when the browser refuses', async () => {
  // Both the present permission and the answer to a request for it are now `denied`, so
  // `subscribe` throws the text that the toast shows.
  permission = 'denied';
  const block = await pushBlock();
  document.body.append(block);
  $('[role="switch"]', block)!.click();
  await vi.waitUntil(() => $('.toast')?.textContent?.includes('Уведомления запрещены в настройках браузера'));
  await vi.waitUntil(() => $('[role="switch"]', block)?.ariaChecked === 'false');
  expect(block.textContent).toContain('Запрещены в настройках браузера');
});

test('the installation is offered once, at the fourth visit, and the offer goes away by itself', async () => {
  // Only these two are faked; the other clocks and timers stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const prompt = Object.assign(new Event('beforeinstallprompt', { cancelable: true }), {
    prompt: vi.fn(),
    userChoice: Promise.resolve({ outcome: 'accepted' }),
  });
  const card = () => $('[aria-label="Установить Vantiro"]');
  // Each round first checks that the visit before it showed nothing. 7000 ms is enough, because a
  // card would come after 6000. The fourth visit is checked after the loop.
  for (let visit = 1; visit <= 4; visit++) {
    vi.advanceTimersByTime(7000);
    expect(card()).toBeFalsy();
    maybeOfferInstall();
  }
  vi.advanceTimersByTime(7000);
  // The fourth visit is enough, but no prompt has come yet, so the offer waits for
  // `pwa:installable`.
  expect(card()).toBeFalsy();
  // The browser may fire this event late.
  dispatchEvent(prompt);
  expect(prompt.defaultPrevented).toBe(true);
  vi.advanceTimersByTime(7000);
  expect(card()).toBeTruthy();
  // The card came at 6000 of the last 7000 ms, so its 20 seconds end within this step.
  vi.advanceTimersByTime(20_000);
  expect(card()).toBeFalsy();
  // The stored `pwa_offer_done` stops a second offer, although the prompt is still there.
  maybeOfferInstall();
  vi.advanceTimersByTime(7000);
  expect(card()).toBeFalsy();
  vi.useRealTimers();

  appsSheet();
  // The first child of `.grow` is the title; the small text comes after it. The browser row is
  // there because the offer was closed by time and its prompt is unused.
  expect($$('.sheet .action').map((row) => row.querySelector('.grow')?.firstChild?.textContent)).toEqual([
    'Установить из браузера',
    'Android',
    'Windows',
  ]);
  $('.sheet [data-act="install"]')!.click();
  // No waiting is needed: `installApp` reaches `prompt()` before its first await.
  expect(prompt.prompt).toHaveBeenCalledOnce();
});

test('nobody is offered what they have just installed', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Makes the next visit the fourth: 3 stored visits and this one. With the prompt already set,
  // the 6000 ms start at once.
  const offer = () => {
    ls.del('pwa_offer_done');
    ls.set('pwa_visits', 3);
    offered.prompt = new Event('beforeinstallprompt') as InstallPrompt;
    maybeOfferInstall();
  };
  const card = () => $('[aria-label="Установить Vantiro"]');
  offer();
  // Comes during the 6000 ms. `show` asks `canInstall` again when they are over, and so draws no
  // card.
  dispatchEvent(new Event('appinstalled'));
  vi.advanceTimersByTime(7000);
  expect(card()).toBeFalsy();
  offer();
  vi.advanceTimersByTime(7000);
  expect(card()).toBeTruthy();
  // Now the card is already on the page, and its own listener for this event removes it.
  dispatchEvent(new Event('appinstalled'));
  expect(card()).toBeFalsy();
});
