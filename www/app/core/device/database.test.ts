import '../standin';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

let unanswered: { onerror?: () => void }[];

/** Loads the module again, as the next visit does. */
const visit = async (name: string): Promise<typeof import('../net/session')> => {
  const session = await import(/* @vite-ignore */ `../net/session.ts?${name}`);
  await session.tokenReady();
  return session;
};

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  unanswered = [];
  vi.spyOn(IDBFactory.prototype, 'open').mockImplementation(() => {
    unanswered.push({});
    return unanswered.at(-1) as unknown as IDBOpenDBRequest;
  });
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('a database that does not answer keeps nobody waiting, and whoever signs in meanwhile stays signed in', async () => {
  const { openStore, databaseWakes } = await import('./database');
  const ask = () => openStore('silent')('readonly', () => 'an answer').catch(() => 'none');
  const first = ask();
  await vi.advanceTimersByTimeAsync(3000);
  expect(await first).toBe('none');
  expect(await ask(), 'nobody waits a second time').toBe('none');

  const session = await visit('silent');
  expect(session.token).toBeNull();
  await session.setToken('a secret');
  expect((await visit('silent again')).token).toBe('a secret');

  const waking = databaseWakes();
  for (const request of unanswered) request.onerror?.();
  await waking;
  expect(databaseWakes()).toBeNull();
});
