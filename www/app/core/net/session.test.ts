/*
 * Loads the session module under a new query for each visit, so its variables start afresh while
 * the stored token carries over.
 */
import '../standin';
import { afterEach, expect, test, vi } from 'vitest';
import { vault } from '../device/vault';
import { until } from '../standin';

type Session = typeof import('./session');
/** Loads the module again, as the next visit does. */
const visit = (name: string): Promise<Session> => import(/* @vite-ignore */ `./session.ts?${name}`);

afterEach(() => vi.restoreAllMocks());

test('a page that is loaded anew right after signing in is signed in', async () => {
  const first = await visit('sign-in');
  await first.tokenReady();
  // Not awaited: `setToken` writes the plain copy to local storage synchronously, so the second
  // visit finds it even if the vault has nothing yet.
  const storing = first.setToken('a secret');
  const second = await visit('reload');
  await second.tokenReady();
  expect(second.token).toBe('a secret');

  await storing;
  await until(async () => expect(await vault.get('token')).toBe('a secret'));
  expect(JSON.stringify(localStorage), 'once sealed, it is nowhere else').not.toContain('secret');
  await second.setToken(null);
  const third = await visit('signed out');
  await third.tokenReady();
  expect(third.token).toBeNull();
});
