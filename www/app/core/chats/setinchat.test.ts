/*
 * Follows one field of a chat through two overlapping changes, a push from the service, a success
 * and a refusal.
 */
import { expect, test } from 'vitest';
import type { Chat } from '#common/types';
import { bus } from '../bus';
import { state } from '../state';
import { upsertChat } from './chats';
import { setInChat } from './setinchat';

test('a chat shows the last wish, whatever comes meanwhile, and what the service says once that refuses', async () => {
  upsertChat({ id: 7, type: 'group', title: 'Поход', muted: false });
  const answers: { done(record: Partial<Chat>): void; fail(error: Error): void }[] = [];
  // Each request leaves its two handlers in `answers`, so the test decides when and how it ends.
  const ask = () => new Promise<Partial<Chat>>((done, fail) => answers.push({ done, fail }));
  const muted = () => state.chats.get(7)?.muted;
  const push = (part: Partial<Chat>) => bus.emit('ws:chat', { id: 7, ...part });

  const first = setInChat(7, 'muted', true, ask);
  const second = setInChat(7, 'muted', false, ask);
  expect(muted()).toBe(false);
  // The title is taken over at once, while `muted` keeps showing the pending wish.
  push({ muted: true, title: 'Поход на Ладогу' });
  expect([muted(), state.chats.get(7)?.title]).toEqual([false, 'Поход на Ладогу']);
  answers[0].done({ id: 7, muted: true });
  await first;
  expect(muted()).toBe(false);
  answers[1].fail(new Error('Нельзя'));
  await expect(second).rejects.toThrow('Нельзя');
  // The refused wish falls back to true, which the first answer had confirmed, not to the initial
  // false.
  expect(muted()).toBe(true);

  push({ muted: false });
  expect(muted(), 'afterwards the service alone decides').toBe(false);
});
