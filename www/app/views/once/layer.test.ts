import '#core/standin';
import { afterEach, expect, test, vi } from 'vitest';
import type { Message } from '#common/types';
import { forbidScreenshots } from '#core/device/screenshots';
import { service, until } from '#core/standin';
import { $, $$ } from '#kit/html';
import { openOnce } from './layer';
import { isUnseen, unseen } from './unseen';

/**
 * Every switch of the screenshot protection, in order. The tests share this array, so one that
 * compares it whole has to empty it first.
 */
const secure: boolean[] = [];
window.QuorvexNative = { setSecure: (on) => secure.push(on) };

// Most tests use message 5: an entry left behind would let the next one open it without the POST
// that `open` waits for.
afterEach(() => {
  unseen.clear();
  for (const toast of $$('.toast')) toast.remove();
});

const dot = 'data:image/gif;base64,R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

/** Opens a message that can be seen for so many ms. */
async function open(ms: number, more = {}): Promise<void> {
  // Not awaited: the promise settles only after the file has been answered for, which the test
  // does later.
  void openOnce({ id: 5 } as Message);
  const asked = await service.next('POST /api/messages/5/open-once');
  asked.answer({ url: '/once/key', expires: Date.now() + ms, ttl: 60, ...more });
  await until(() => expect($('.once')).toBeTruthy());
}

test('a picture is fetched once, shown from memory and gone with its layer', async () => {
  const revoked = vi.spyOn(URL, 'revokeObjectURL');
  await open(60_000);
  expect(secure).toEqual([true]);
  (await service.next('GET /once/key')).answerText(dot, 200);
  const picture = await until(() => $<HTMLImageElement>('.once img') ?? Promise.reject(new Error('no picture')));
  expect(picture.src).toMatch(/^blob:/);
  $<HTMLElement>('.once [aria-label="Закрыть"]')!.click();
  expect(revoked).toHaveBeenCalledWith(picture.src);
  expect(secure).toEqual([true, false]);
  await until(() => expect($('.once')).toBeNull());
});

test('closing while it loads shows nothing, and a secret chat beneath stays protected', async () => {
  secure.length = 0;
  // Stands for a secret chat that forbids screenshots itself. The protection may end only when
  // both the layer and this chat are gone, hence a single `true` until `chat.abort()`.
  const chat = new AbortController();
  forbidScreenshots(chat.signal);
  await open(60_000);
  const loading = await service.next('GET /once/key');
  $<HTMLElement>('.once [aria-label="Закрыть"]')!.click();
  // The answer comes after the closing has aborted the download, so neither a picture nor a toast
  // may follow.
  loading.answerText(dot, 200);
  await until(() => expect($('.once')).toBeNull());
  expect([secure, $$('.toast').length]).toEqual([[true], 0]);
  chat.abort();
  expect(secure).toEqual([true, false]);
});

test('a download that broke can be begun again, one that succeeded cannot', async () => {
  await open(60_000);
  // A broken connection isn't an answer of the service, so the address stays in `unseen` and the
  // second opening goes straight to the GET.
  (await service.next('GET /once/key')).fail();
  await until(() => expect($('.once')).toBeNull());
  expect(isUnseen(5)).toBe(true);
  void openOnce({ id: 5 } as Message);
  (await service.next('GET /once/key')).answerText(dot, 200);
  await until(() => expect($('.once img')).toBeTruthy());
  expect(isUnseen(5)).toBe(false);
  expect(service.open, 'the service was asked for it only once').toEqual([]);
  $<HTMLElement>('.once [aria-label="Закрыть"]')!.click();
  await until(() => expect($('.once')).toBeNull());
});

test('a photo whose opening got no answer is asked for once more, as the same one', async () => {
  void openOnce({ id: 6 } as Message).catch(() => {});
  const lost = await service.next('POST /api/messages/6/open-once');
  // No answer at all: the service may have counted the view, so the message has to stay openable.
  lost.fail();
  await until(() => expect(isUnseen(6)).toBe(true));
  void openOnce({ id: 6 } as Message).catch(() => {});
  const again = await service.next('POST /api/messages/6/open-once');
  // The body holds the key by which the service recognises a repeated request.
  expect(again.body).toEqual(lost.body);
  // This is an answer, though a refusal, so nothing is left to try.
  again.answer({ error: 'Уже просмотрено' }, 410);
  await until(() => expect(isUnseen(6)).toBe(false));
});

test('the layer closes when its time is over, and says when there is nothing to see', async () => {
  // 300 ms lie within the `ttl` of 60 s and are taken as they are. The layer checks its time every
  // 250 ms, so it closes at about the second check.
  await open(300);
  await service.next('GET /once/key');
  await until(() => expect($('.once')).toBeNull());
  await open(60_000);
  // A 404 drops the stored address, so the next `open` gets its POST again.
  (await service.next('GET /once/key')).answer({}, 404);
  await until(() => expect($('.toast')?.textContent).toBe('Не удалось открыть'));
  await until(() => expect($('.once')).toBeNull());

  await open(60_000, { kind: 'video' });
  const video = await until(() => $('.once video') ?? Promise.reject(new Error('no video')));
  video.dispatchEvent(new Event('error'));
  await until(() => expect($$('.toast').at(-1)?.textContent).toBe('Не удалось открыть видео'));
  expect(service.log.at(-1), 'no copy is made of a video').toBe('POST /api/messages/5/open-once');
  await until(() => expect($('.once')).toBeNull());
});

test('a clock that is an hour ahead takes no picture away unseen', async () => {
  // The end seems to lie 59 minutes in the past. The layer then grants the full 60 s; otherwise
  // its first check would close it.
  await open(60_000 - 3_600_000);
  (await service.next('GET /once/key')).answerText(dot, 200);
  await until(() => expect($('.once img')).toBeTruthy());
  $<HTMLElement>('.once [aria-label="Закрыть"]')!.click();
  await until(() => expect($('.once')).toBeNull());
});
