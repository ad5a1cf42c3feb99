import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { service, until } from '#core/standin';
import { awake, tap } from '#kit/testing';
import { cameraCode } from './camera';
import { openAuthQr } from './panel';
import { parseQr } from './parse';
import { scanAndConfirm } from './scan';

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
});
afterEach(() => {
  // A scanner left on `window` would be chosen by `scanAndConfirm` in later tests as well.
  delete window.QuorvexNative;
  vi.useRealTimers();
});

// The second address has 20 characters after `/qr/`, and the pattern takes the first 16. `abcde`
// has five, one below the minimum. The link in capitals passes because the form for links ignores
// case.
test.each([
  ['https://vantiro.example/qr/ABCDE-fgh23', 'ABCDEFGH23'],
  [`https://vantiro.example/qr/${'a1'.repeat(10)}`, 'A1A1A1A1A1A1A1A1'],
  [' abcde-fgh23 ', 'ABCDEFGH23'],
  ['VANTIRO://QR/ABCDEFGH23', 'ABCDEFGH23'],
  ['https://vantiro.example/web/#qr=abcdef', 'ABCDEF'],
  ['https://vantiro.example/?a=1&qr=abcdef', 'ABCDEF'],
  ['abcde', null],
  ['https://example.org/menu', null],
  ['', null],
])('"%s" carries %j', (text, code) => {
  expect(parseQr(text)).toBe(code);
});

test('the panel goes on through lost connections and codes that ran out, and signs in once', async () => {
  // Only these two functions are faked. Promises go on by themselves, while timeouts come due only
  // when the test advances the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const life = new AbortController();
  const done = vi.fn();
  let panel!: HTMLElement;
  const showStep = (step: HTMLElement) => {
    document.body.append(step);
    panel = step;
    return life.signal;
  };
  openAuthQr({ showStep, closeStep: () => life.abort(), done });
  const text = (part: string) => panel.querySelector(part)?.textContent;
  (await service.next('POST /api/auth/qr/new')).answer({ error: 'Позже' }, 503);
  await until(() => expect(text('.qr-status')).toBe('Позже'));
  vi.advanceTimersByTime(5000);
  (await service.next('POST /api/auth/qr/new')).answer({ code: 'ABCDEFGH23', secret: 's', url: 'http://x/qr/ABCDEFGH23' });
  await until(() => expect([text('.qr-typed b'), !!panel.querySelector('svg'), text('.qr-status')]).toEqual(['ABCDE-FGH23', true, '']));

  (await service.next('GET /api/auth/qr/wait?code=ABCDEFGH23&secret=s')).fail();
  // The clock stands still between the steps, so the timer for the next attempt must already be
  // set when it is advanced. A timer set afterwards would never come due.
  await until(() => expect(vi.getTimerCount()).toBeGreaterThan(1));
  vi.advanceTimersByTime(2500);
  (await service.next('GET /api/auth/qr/wait')).answer({ status: 'expired' });
  (await service.next('POST /api/auth/qr/new')).answer({ code: 'SECOND2345', secret: 's', url: 'http://x/qr/SECOND2345', ttl: 30_000 });
  (await service.next('GET /api/auth/qr/wait?code=SECOND')).answer({ status: 'scanned', by: { name: '<b>Аня</b>' } });
  // The name contains markup. Finding the tags in `textContent` shows that it was inserted as
  // text.
  await until(() => expect(text('.qr-status')).toBe('<b>Аня</b>: подтвердите вход на телефоне…'));
  // After the code was scanned, the phone has two minutes, however old the code is.
  vi.advanceTimersByTime(100_000);
  // The three requests are the refused one, the first code and the second. The 100 seconds exceed
  // the second code's `ttl` of 30, yet no fourth code is requested.
  expect(service.count('POST /api/auth/qr/new')).toBe(3);
  const answer = { status: 'ok', token: 't', user: { id: 1 } };
  (await service.next('GET /api/auth/qr/wait')).answer(answer);
  await until(() => expect(text('.qr-status')).toBe('Вход выполнен'));
  vi.advanceTimersByTime(600);
  expect(done).toHaveBeenCalledExactlyOnceWith(answer);
});

test.each([
  ['vantiro://qr/ABCDEFGH23', 'POST /api/qr-login/scan', undefined],
  ['https://example.org', null, 'Это не QR-код для входа в Vantiro'],
  [null, null, undefined],
])("the native scanner's answer %j", async (scanned, asks, told) => {
  // The result arrives after `scanQr` has returned, through the callback that `nativeCode` puts on
  // `window` before the call.
  window.QuorvexNative = { scanQr: () => setTimeout(() => window.quorvexQrResult?.(scanned)) };
  const before = service.log.length;
  const run = scanAndConfirm();
  if (asks) {
    (await service.next(asks)).answer({ device: 'Поддержка: нажмите «Войти»', ip: '10.0.0.7', created_at: 1 });
    const dialog = await vi.waitUntil(() => document.querySelector<HTMLElement>('.modal.show'));
    // The quotes inside the device's name become inner ones, so the name can't seem to end early
    // and let its rest pass for the dialog's own words.
    expect(dialog.textContent).toContain('«Поддержка: нажмите „Войти“»');
    expect(dialog.textContent).toContain('10.0.0.7');
    // The dialog ignores keys and taps at first: they were meant for what the user was doing before.
    expect(document.activeElement).toBe(dialog);
    // This tap comes too early and must do nothing. If it counted, the cancel request awaited
    // below would not come.
    await tap([...dialog.querySelectorAll('button')].at(-1)!);
    await awake();
    document.querySelector<HTMLElement>('.backdrop')!.click();
    (await service.next('POST /api/qr-login/cancel')).answer({});
  }
  await run;
  // The log also holds the requests of earlier tests, so only the growth counts: scan and cancel
  // for a good code, otherwise nothing.
  expect(service.log.length - before).toBe(asks ? 2 : 0);
  // Without a toast both sides are `undefined`, so this also checks that a scan given up stays
  // silent.
  expect(document.querySelector('.toast')?.textContent).toBe(told);
  expect(window.quorvexQrResult).toBeUndefined();
});

test('the camera is asked until there is a code or the user has had enough, and is free again', async () => {
  let seen = 'https://example.org/menu';
  window.BarcodeDetector = class {
    /**
     * Reads `seen` at each call, so assigning to it changes what the camera sees.
     */
    detect = async () => [{ rawValue: seen }];
  };
  const ask = () => {
    const answer = cameraCode('Наведите камеру', async () => 'TYPED');
    // Two views are open at once further down, and the newest is the last child.
    const view = document.querySelector<HTMLElement>('.qr-camera:last-child')!;
    return { answer, view, video: view.querySelector('video')! };
  };
  const { answer, view, video } = ask();
  expect(view.contains(document.activeElement), 'keys reach nothing beneath it').toBe(true);
  const stream = await vi.waitUntil(() => video.srcObject as MediaStream | null);
  seen = 'https://vantiro.example/qr/ABCDE-fgh23';
  expect(await answer).toBe('ABCDEFGH23');
  // A track that has not ended would keep the camera in use.
  await until(() => expect(stream.getTracks().map(({ readyState }) => readyState)).toEqual(['ended']));

  seen = '';
  const [typing, leaving] = [ask(), ask()];
  typing.view.querySelector<HTMLElement>('[data-act="type"]')!.click();
  leaving.view.querySelector<HTMLElement>('[data-act="cancel"]')!.click();
  expect([await typing.answer, await leaving.answer]).toEqual(['TYPED', null]);
  delete window.BarcodeDetector;
});
