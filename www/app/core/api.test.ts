import { afterEach, beforeEach, expect, test, vi } from 'vitest';

// `servers.ts` reads the addresses as it loads.
window.QUORVEX_SERVERS = ['https://main.example', 'https://site.example'];
/**
 * Static imports would run before the assignment above, so these modules are loaded dynamically.
 */
const { service } = await import('./standin');
const { ApiError, api } = await import('./api');
const { bus } = await import('./bus');
const { setServer } = await import('./net/servers');
const { setToken } = await import('./net/session');

const HOME = location.origin;

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  Object.assign(service, { open: [], log: [], always: () => undefined });
  // A request that moved to another address leaves `SERVER` changed; each test has to begin at the
  // page's own.
  setServer(HOME);
});

afterEach(async () => {
  // `findServer` keeps a search for 3 seconds.
  await vi.advanceTimersByTimeAsync(3000);
  vi.useRealTimers();
});

interface FailOver {
  method: 'GET' | 'POST';
  once?: boolean;
  /**
   * The connection breaks after the answer has begun, so a write has surely reached the service.
   */
  midway?: boolean;
  /** The addresses that answer the health check. */
  healthy: string[];
  /** Where the request is sent the second time. */
  again?: string;
}

// A read may be repeated at the same address, a write can't: it may have arrived there. So with
// just HOME healthy, GET is sent again and POST fails. In the second row main.example is expected
// although site.example is named first.
test.each<FailOver>([
  { method: 'GET', healthy: [HOME], again: HOME },
  { method: 'GET', healthy: ['https://site.example', 'https://main.example'], again: 'https://main.example' },
  { method: 'GET', healthy: [] },
  { method: 'POST', healthy: [HOME] },
  { method: 'POST', healthy: ['https://site.example'], again: 'https://site.example' },
  { method: 'POST', healthy: ['https://site.example'], midway: true },
  { method: 'POST', healthy: ['https://site.example'], once: true },
])('after a broken request: %o', async ({ method, once, midway, healthy, again }) => {
  service.always = ({ path, address }) => (path === '/api/health' ? { ok: healthy.includes(new URL(address).origin) } : undefined);
  const outcome = api(method, '/api/x', undefined, { once }).catch((error) => error);
  (await service.next(method)).fail(midway);
  if (again) {
    const second = await service.next(method);
    expect(new URL(second.address).origin).toBe(again);
    second.answer({ fine: true });
    expect(await outcome).toEqual({ fine: true });
  } else {
    expect(await outcome).toMatchObject({ message: 'Нет соединения с сервером', status: 0 });
    // The error alone wouldn't show that a write had been sent twice.
    expect(service.count(`${method} /api/x`)).toBe(1);
  }
});

test('a read on a connection that died without a word is asked again', async () => {
  service.always = ({ path }) => (path === '/api/health' ? { ok: true } : undefined);
  const answer = api.get('/api/x');
  await service.next('GET');
  // This is as long as `ANSWER_WITHIN`: the request is aborted by its own timer, not by the
  // caller, and therefore goes on to a second attempt.
  await vi.advanceTimersByTimeAsync(30_000);
  (await service.next('GET')).answer('here');
  expect(await answer).toBe('here');
});

test('a write on such a connection gives its place to others, unless the service may take its time', async () => {
  service.always = ({ path }) => (path === '/api/health' ? { ok: true } : undefined);
  const [write, held] = [api.post('/api/x').catch((error) => error), api.post('/api/slow', {}, { held: true })];
  const [, slow] = [await service.next('POST /api/x'), await service.next('POST /api/slow')];
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await write).toMatchObject({ status: 0 });
  // A `held` request has no timer before its answer begins, so five more minutes don't end it.
  await vi.advanceTimersByTimeAsync(300_000);
  slow.answer('here');
  expect(await held).toBe('here');
});

// The first body isn't JSON, so `data` is null and the message is made from the status.
test.each([
  [500, '<html>', { message: 'Ошибка 500', data: null }],
  [403, '{"error":"Сначала докажите","bot_check":true}', { message: 'Сначала докажите', status: 403 }],
  [401, '{"error":"Неверный пароль"}', { message: 'Неверный пароль', status: 401 }],
])('a refusal with %i', async (status, text, error) => {
  const check = vi.fn();
  const off = bus.on('botcheck', check);
  const outcome = api.post('/api/auth/login').catch((caught) => caught);
  (await service.next('POST')).answerText(text, status);
  expect(await outcome).toBeInstanceOf(ApiError);
  expect(await outcome).toMatchObject(error);
  expect(check).toHaveBeenCalledTimes(Number(text.includes('bot_check')));
  off();
});

test.each(['GET', 'POST'])('a page that the network puts in the place of an answer is none: %s', async (method) => {
  service.always = ({ path }) => (path === '/api/health' ? { ok: false } : undefined);
  const outcome = api(method, '/api/x').catch((error) => error);
  // The page is refused despite its status 200. As its answer had begun, a POST couldn't be
  // repeated even if an address were healthy.
  (await service.next(method)).answerText('<!doctype html>', 200);
  expect(await outcome).toMatchObject({ message: 'Нет соединения с сервером', status: 0 });
});

test('only a refusal of the token in use signs out', async () => {
  const logout = vi.fn();
  const off = bus.on('logout', logout);
  // Sends a request now and returns a function that refuses it later, so that the token can change
  // in between.
  const ask = async (path: string) => {
    const outcome = api.get(path).catch(() => {});
    const asked = await service.next('GET');
    return async () => {
      asked.answer({}, 401);
      await outcome;
    };
  };
  await setToken('first');
  // Both requests carry 'first'. When their refusals come, 'second' is in use, so they say nothing
  // about the present session.
  const [signIn, old] = [await ask('/api/auth/sessions'), await ask('/api/me')];
  await setToken('second');
  await signIn();
  await old();
  expect(logout).not.toHaveBeenCalled();
  await (await ask('/api/me'))();
  expect(logout).toHaveBeenCalledOnce();
  off();
  await setToken(null);
});
