/*
 * Checks how accounts are kept on a device and what happens to local data when it changes between
 * them. `signIn` sets both `state.me` and the session's token, which `saveCurrent` and
 * `removeCurrent` read, so it has to run before them.
 */
import '../standin';
import { beforeEach, expect, test } from 'vitest';
import { ls } from '../ls';
import { isCurrent, keepToken, setToken, token } from '../net/session';
import { state } from '../state';
import { list, maxAccounts, removeCurrent, saveCurrent, swapHabits } from './accounts';

const signIn = async (id: number, name = `user${id}`) => {
  state.me = { id, name, username: name };
  await setToken(`token ${id}`);
};
const ids = async () => (await list()).map(({ id }) => id);

beforeEach(() => localStorage.clear());

test('accounts are kept once each, the last one first, their tokens out of sight', async () => {
  // Account 1 is saved twice: the second time replaces its entry and moves it to the front.
  for (const [id, name] of [[1], [2], [1, 'Новое имя']] as const) {
    await signIn(id, name);
    await saveCurrent();
  }
  expect(await list()).toMatchObject([
    { id: 1, name: 'Новое имя', token: 'token 1' },
    { id: 2, token: 'token 2' },
  ]);
  expect(JSON.stringify(localStorage)).not.toContain('token 2');
  expect((await removeCurrent()).map(({ id }) => id)).toEqual([2]);
  // When the service has refused the token, `state.me` was never loaded.
  state.me = null;
  await setToken('token 2');
  // With no `state.me`, the entry is found by its token alone.
  expect(await removeCurrent()).toEqual([]);
});

test('a list from an earlier version loses its plain tokens, odd entries count for nothing', async () => {
  ls.set('accounts', [null, 5, { name: 'без номера', token: 'x' }, { id: 8 }, { id: 9, name: 'Старый', token: 'plain' }]);
  // The first three entries have no numeric id, and 8 has no token in its record or the vault.
  expect(await ids()).toEqual([9]);
  await signIn(1);
  await saveCurrent();
  expect(await ids()).toEqual([1, 9]);
  // Reading moves the plain token to the vault; the record loses it when `saveCurrent` writes the
  // list again.
  expect(JSON.stringify(localStorage)).not.toContain('plain');
  state.me!.premium = true;
  expect(maxAccounts()).toBe(5);
});

test('a page keeps its own token while the device goes over to another account, and writes nothing more', async () => {
  await signIn(1);
  expect(isCurrent()).toBe(true);
  // Changes the token kept for the device, while this page's `token` stays as it was.
  await keepToken('token 2');
  expect([token, isCurrent()]).toEqual(['token 1', false]);
});

test('what one got used to waits for its account', () => {
  ls.set('recent_emoji', ['🦊']);
  swapHabits(1, 2);
  expect(ls.get('recent_emoji')).toBeNull();
  ls.set('recent_emoji', ['🐢']);
  swapHabits(2, 1);
  expect(ls.get('recent_emoji')).toEqual(['🦊']);
});

test('a text begun in a secret chat or a topic waits for its account; the service brings back the others', () => {
  state.chats.set(7, { id: 7, type: 'secret', title: 'Илья' });
  // Chat 7 is secret and `_t` marks a topic, so three drafts are put away; `draft_9` is only
  // deleted.
  const begun = { draft_7: 'Клад под ив', draft_re_7: { reply_to: 4 }, draft_8_t3: 'В теме', draft_9: 'Всем видно' };
  for (const [key, draft] of Object.entries(begun)) ls.set(key, draft);
  const kept = () => Object.keys(begun).map((key) => ls.get(key));
  swapHabits(1, 2);
  expect(kept()).toEqual([null, null, null, null]);
  // Both sides of a secret chat may be signed in on one device.
  ls.set('draft_7', 'Жду');
  // Account 2's own `draft_7` is put away before account 1's returns under the same key, so
  // neither overwrites the other.
  swapHabits(2, 1);
  expect(kept()).toEqual(['Клад под ив', { reply_to: 4 }, 'В теме', null]);
  swapHabits(1, 2);
  expect(kept()).toEqual(['Жду', null, null, null]);
});
