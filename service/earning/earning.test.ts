/*
 * Follows one new account through earning in the common chat: the question, the yes that makes
 * them a member, and then three messages of which one is paid.
 */
import { expect, test } from 'vitest';
import type { Chat } from '#common/types';
import { newcomer, useService } from '../testing';

useService();

test('a newcomer is asked once whether they want to earn, and earns by what is worth reading', async () => {
  const vera = await (await newcomer()).listen();
  expect(await vera.get('/api/me')).toMatchObject({ earn_asked: false });
  const { chat_id } = await vera.post<{ chat_id: number }>('/api/earn/choice', { join: true });
  expect(await vera.get('/api/me')).toMatchObject({ earn_asked: true });
  expect(await vera.get<Chat>(`/api/chats/${chat_id}`)).toMatchObject({ member: true, title: 'Общий чат Vantiro' });
  const balance = async () => (await vera.get<{ balance: number }>('/api/wallet')).balance;
  const before = await balance();
  // Two letters are too short to be paid, so the balance stays as it was.
  await vera.say(chat_id, 'ку');
  expect(await balance()).toBe(before);
  await vera.say(chat_id, 'Кто-нибудь видел мою перчатку?');
  // Sent right after a paid message, this one falls into the pause between payments, so the
  // balance grows by 0.5 and not by 1.
  await vera.say(chat_id, 'Левую, серую, одинокую');
  expect(await balance()).toBe(before + 0.5);
  expect(await vera.hear('earn')).toMatchObject({ today: 0.5, count: 1, amount: 0.5 });
  expect(await vera.get('/api/earn')).toEqual({ today: 0.5, count: 1, cap: 10 });
});
