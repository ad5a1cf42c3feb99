import { beforeEach, expect, test } from 'vitest';
import type { Chat, Me, Message } from '#common/types';
import { changeMe } from './account/changeme';
import { keepMe } from './account/me';
import { api } from './api';
import { bus } from './bus';
import { removeChat, upsertChat } from './chats/chats';
import { setInChat } from './chats/setinchat';
import { service } from './standin';
import { state } from './state';

const message = (id: number): Message => ({ id, chat_id: 7, type: 'text', created_at: id });
const old: Chat = { id: 7, type: 'group', title: 'Дача', member: true, archived: false, muted: false, pinned_message: message(1) };
const shown = () => state.chats.get(7);

beforeEach(() => {
  // The tests share `state`, and one of them ends with chat 7 removed, so each starts from a fresh
  // record.
  state.chats.clear();
  upsertChat(old);
});

test('a late answer changes in a chat what it is about, and brings nothing else back', async () => {
  const renamed = api.patch<Chat>('/api/chats/7', { title: 'Дача у озера' }).then(upsertChat);
  // The request must be out before the changes below, as `noteChanged` records nothing while no
  // request is on its way.
  const late = await service.next('PATCH /api/chats/7');
  const archived = setInChat(7, 'archived', true, () => api.post('/api/chats/7/archive', { archived: true }));
  (await service.next('POST /api/chats/7/archive')).answer({ ok: true });
  await archived;
  bus.emit('ws:chat', { id: 7, pinned_message: message(2) });
  // Through `old` this answer still says `archived: false` and pins message 1; only its title is
  // news.
  late.answer({ ...old, title: 'Дача у озера' });
  await renamed;
  expect(shown()).toMatchObject({ title: 'Дача у озера', archived: true, pinned_message: { id: 2 } });
});

test('of two devices at the same switch, the last one counts, however late the answer to the first', async () => {
  const mute = setInChat(7, 'muted', true, () => api.post('/api/chats/7/settings', { muted: true }));
  const late = await service.next('POST /api/chats/7/settings');
  // Both frames overtake the answer, so the `true` it confirms is outdated by the final `false`.
  for (const muted of [true, false]) bus.emit('ws:chat', { id: 7, muted });
  late.answer({ ok: true });
  await mute;
  expect(shown()?.muted).toBe(false);
});

test('a chat that one has left meanwhile does not come back', async () => {
  const renamed = api.patch<Chat>('/api/chats/7', { title: 'Дача у озера' }).then(upsertChat);
  const late = await service.next('PATCH /api/chats/7');
  removeChat(7);
  // A whole record, enough to put the chat back if it were simply stored.
  late.answer({ ...old, title: 'Дача у озера' });
  await renamed;
  expect(shown()).toBeUndefined();
});

test('a late answer to a change of one’s name brings no older privacy back', async () => {
  const me: Me = { id: 1, name: 'Аня', privacy: { closed: false } };
  keepMe(me);
  const renamed = changeMe({ name: 'Анна' });
  const late = await service.next('PATCH /api/me');
  // Another device has closed the profile meanwhile, and this device has loaded it.
  const asked = api.get<Me>('/api/me').then(keepMe);
  // Sent second but answered first: with moments 1 for the PATCH and 2 for this GET, a field noted
  // at 2 fails `isNews` for the PATCH answer, since 2 <= 1 is false.
  (await service.next('GET /api/me')).answer({ ...me, privacy: { closed: true } });
  await asked;
  // Carries `closed: false` from `me`, next to the new name.
  late.answer({ ...me, name: 'Анна' });
  await renamed;
  expect(state.me).toMatchObject({ name: 'Анна', privacy: { closed: true } });
});
