/*
 * Tries the code for chats through the same requests that a client makes. The first test follows
 * one code from setting to reset, the next two look for protected content leaking into the feed,
 * hashtags and reminders, and the last one sends many guesses together. The steps inside a test
 * build on each other, since the code and the flags stay in force from one request to the next.
 */
import { expect, test } from 'vitest';
import type { Chat, Message, TagCount } from '#common/types';
import { newcomer, PASSWORD, useService } from '../testing';

useService();

test('a code protects chats for its owner alone, on all their devices; taking protection off needs it', async () => {
  const vera = await (await newcomer()).listen();
  const oleg = await newcomer();
  const { id } = await vera.chatWith(oleg);
  // Returns status and body instead of failing, so that refusals can be checked, too.
  const protect = (more: object) => vera.ask<Chat>('POST', '/api/chatlock/chat', { chat_id: id, ...more });

  // There is no code yet, so nothing can be locked.
  expect(await protect({ locked: true })).toMatchObject({ status: 409 });
  // Too short with 3 digits, too long with 17, a letter among the digits, and empty.
  for (const pin of ['123', '12345678901234567', '12a4', ''])
    expect((await vera.ask('POST', '/api/chatlock/pin', { pin })).status).toBe(400);
  await vera.post('/api/chatlock/pin', { pin: '1234' });
  expect(await vera.get('/api/me')).toMatchObject({ chatlock: true });

  expect((await protect({ locked: true })).body).toMatchObject({ id, locked: true, hidden: false });
  // Hiding leaves the lock as it was: the two flags are stored apart.
  expect((await protect({ hidden: true })).body).toMatchObject({ id, locked: true, hidden: true });
  // The flags stand in Vera's member row, so Oleg's view of the same chat has neither.
  expect(await oleg.chat(id)).toMatchObject({ locked: false, hidden: false });
  expect(await vera.get('/api/chatlock')).toEqual({ enabled: true, locked: 1, hidden: 1 });
  expect(await vera.post('/api/chatlock/hidden', { pin: '1234' })).toMatchObject([{ id, title: oleg.me.name }]);

  // Turning protection on took no code, but turning it off without one is refused.
  expect(await protect({ locked: false })).toMatchObject({ status: 403 });
  const remove = (body?: object) => vera.ask('DELETE', `/api/chats/${id}`, body);
  const clearing = await vera.ask('POST', `/api/chats/${id}/clear`, {});
  // Deleting without a code, deleting with a wrong one and clearing without one are all refused.
  expect([(await remove()).status, (await remove({ pin: '4321' })).status, clearing.status]).toEqual([403, 403, 403]);
  expect(await vera.chat(id), 'still there').toMatchObject({ id });
  // Only the lock goes, so the chat still counts as hidden afterwards.
  expect((await protect({ locked: false, pin: '1234' })).body).toMatchObject({ locked: false, hidden: true });
  const saved = (await vera.get<Chat[]>('/api/chats')).find((chat) => chat.saved)!;
  // The saved messages can't be hidden, even with a code set.
  expect((await vera.ask('POST', '/api/chatlock/chat', { chat_id: saved.id, hidden: true })).status).toBe(400);

  // Changing the code needs the old one. Removing it unlocks all chats.
  expect((await vera.ask('POST', '/api/chatlock/pin', { pin: '5678' })).status).toBe(403);
  await vera.post('/api/chatlock/pin', { pin: '5678', old_pin: '1234' });
  expect((await vera.ask('POST', '/api/chatlock/reset', { password: 'Не тот 1' })).status).toBe(403);
  // The account's password is enough here, and the code 5678 isn't asked for.
  await vera.post('/api/chatlock/reset', { password: PASSWORD });
  await vera.hear('chatlock', ({ enabled }: { enabled: boolean }) => !enabled);
  expect(await vera.get('/api/chatlock')).toEqual({ enabled: false, locked: 0, hidden: 0 });

  await vera.post('/api/chatlock/pin', { pin: '1234' });
  // Hiding alone, without a lock, is enough to make deletion ask for the code.
  await protect({ hidden: true });
  expect((await remove({ pin: '1234' })).status).toBe(200);
});

test('the feed tells nothing of a channel that its reader has hidden', async () => {
  const [vera, oleg] = [await newcomer(), await newcomer()];
  const news = { type: 'channel', title: 'Тихие новости', username: 'hush_news', is_public: true };
  const { id } = await vera.post<Chat>('/api/chats', news);
  await vera.say(id, 'Тсс');
  // Looks for the text anywhere in the answer, so it would be noticed in whatever field it turned
  // up.
  const reads = async () => JSON.stringify(await oleg.get('/api/feed?tab=foryou')).includes('Тсс');
  await oleg.post(`/api/chats/${id}/join`);
  expect(await reads()).toBe(true);
  await oleg.post('/api/chatlock/pin', { pin: '1234' });
  await oleg.post('/api/chatlock/chat', { chat_id: id, hidden: true });
  expect(await reads()).toBe(false);
});

test('neither the hashtags that are offered nor a reminder tell what stands in a protected chat', async () => {
  const [vera, oleg] = [await (await newcomer()).listen(), await newcomer()];
  const { id } = await vera.chatWith(oleg);
  const { id: message_id } = await oleg.say(id, 'Кольцо уже у меня #свадьба');
  const offered = async () => (await vera.get<TagCount[]>('/api/hashtags/suggest?q=сва')).map(({ tag }) => tag);
  expect(await offered()).toEqual(['свадьба']);
  await vera.post('/api/chatlock/pin', { pin: '1234' });
  await vera.post('/api/chatlock/chat', { chat_id: id, locked: true });
  // The tag was used in this chat alone, so locking the chat leaves nothing to offer.
  expect(await offered()).toEqual([]);
  // The reminder is due 200 ms from now, and the bot's message is awaited below. Its own note is
  // shown, but the quoted text is replaced.
  await vera.post('/api/reminders', { message_id, at: Date.now() + 200, note: 'Ответить', tz: 0 });
  const { text } = await vera.hear<Message>('message', ({ sender }) => !!sender?.is_bot);
  expect(text).toBe('⏰ Ответить\n> 🔒 Сообщение из защищённого чата');
});

test('many guesses at once are no way round the wait', async () => {
  const vera = await newcomer();
  await vera.post('/api/chatlock/pin', { pin: '0042' });
  // The guesses run from 0000 to 0042, so the last of the 43 is the right code.
  const guesses = Array.from({ length: 43 }, (_, n) => vera.ask('POST', '/api/chatlock/verify', { pin: String(n).padStart(4, '0') }));
  const statuses = (await Promise.all(guesses)).map(({ status }) => status);
  // Five guesses are judged wrong and the other 38 are turned away, which makes 43: even the right
  // code gets no answer while the wait lasts.
  expect(statuses.filter((status) => status === 403).length).toBe(5);
  expect(statuses.filter((status) => status === 429).length).toBe(38);
});
