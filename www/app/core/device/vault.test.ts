import { createStore, entries } from 'idb-keyval';
import { afterEach, expect, test, vi } from 'vitest';
import { cclear } from './cache';
import { vault } from './vault';

const records = async (): Promise<Map<IDBValidKey, unknown>> => new Map(await entries(createStore('quorvex-vault', 'kv')));

/** Loads the module again, as another tab or the next visit does. */
const anew = (name: string): Promise<typeof import('./vault')> => import(/* @vite-ignore */ `./vault.ts?${name}`);

afterEach(() => vi.unstubAllGlobals());

test('credentials are sealed with a key that nobody can read, and outlive the cache', async () => {
  await vault.set('token', 'a secret');
  await cclear();
  const kept = await records();
  expect(kept.get('key')).toMatchObject({ extractable: false });
  const { data } = kept.get('v_token') as { data: ArrayBuffer };
  expect(new TextDecoder().decode(data)).not.toContain('secret');
  expect(JSON.stringify(localStorage)).not.toContain('secret');
  expect(await (await anew('next')).vault.get('token')).toBe('a secret');
  await vault.del('token');
  expect(await vault.get('token')).toBeNull();
});

test('a page without sealing keeps them all the same, outside local storage', async () => {
  vi.stubGlobal('crypto', { getRandomValues: crypto.getRandomValues.bind(crypto) });
  await (await anew('plain')).vault.set('token', 'a secret');
  expect(await (await anew('plain again')).vault.get('token')).toBe('a secret');
  expect(JSON.stringify(localStorage)).not.toContain('secret');
});
