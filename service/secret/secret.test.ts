/*
 * Exercises secret chats and device keys from outside, through the HTTP interface and the events
 * that listeners receive. The first test follows one chat from its creation to a block and tries
 * to get readable content into it. The others cover what counts as a public key, when replacing
 * one takes the password, and two devices that register at once. The keys and envelopes have only
 * the right form, since the service checks no more than that.
 */
import { expect, test } from 'vitest';
import type { Chat, Message } from '#common/types';
import { newcomer, PASSWORD, useService } from '../testing';

useService();

/**
 * `more` comes last, so it can replace a field, as `kty` below, or add one, as `d`.
 */
const key = (more = {}) => JSON.stringify({ kty: 'EC', crv: 'P-256', x: 'x', y: 'y', ...more });
const enc = (text: string) => ({ type: 'enc', text });

test('a secret chat takes envelopes and nothing that could be read', async () => {
  const [anna, boris, stranger] = [await (await newcomer()).listen(), await (await newcomer()).listen(), await newcomer()];
  const { id: talk } = await anna.chatWith(boris);
  const chat = await anna.post<Chat>('/api/secret', { user_id: boris.me.id });
  expect(chat).toMatchObject({ type: 'secret', secret: true, title: boris.me.name, peer: { id: boris.me.id }, member: true });
  expect(chat.id).not.toBe(talk);
  const own = (chats: Chat[]) => chats.some(({ id }) => id === chat.id);
  // Boris is already a member, but marked as away until the first message arrives.
  expect([own(await anna.get('/api/chats')), own(await boris.get('/api/chats'))], 'nothing was written yet').toEqual([true, false]);

  const to = `/api/chats/${chat.id}/messages`;
  // The long `ct` stays below the 100,000 characters that the kind `enc` allows.
  const envelope = JSON.stringify({ v: 1, s: {}, r: {}, iv: 'aXY=', ct: 'x'.repeat(40_000) });
  // In turn: another type, text that isn't JSON, JSON that isn't an object, and media. Each has to
  // fail with 400.
  for (const plain of [{ type: 'text', text: 'Привет' }, enc('Привет'), enc('null'), { type: 'contact', media: { name: 'Я', phone: '1' } }])
    expect((await anna.ask('POST', to, plain)).status).toBe(400);
  // The rule holds the other way round too: an envelope has no place in an ordinary chat.
  expect((await anna.ask('POST', `/api/chats/${talk}/messages`, enc(envelope))).status).toBe(400);
  // Drafts and forwarded messages are other ways by which readable text could get into the chat.
  expect((await anna.ask('PUT', `/api/drafts/${chat.id}`, { text: 'Секр' })).status).toBe(400);
  const open = await anna.say(talk, 'Открытое');
  expect((await anna.ask('POST', `/api/messages/${open.id}/forward`, { chat_ids: [chat.id] })).status).toBe(400);

  const sent = await anna.post<Message>(to, enc(envelope));
  expect(await boris.hear('chat', ({ id }: Chat) => id === chat.id)).toMatchObject({ secret: true, title: anna.me.name, unread: 1 });
  expect(await boris.hear('message', ({ id }: Message) => id === sent.id)).toMatchObject({ type: 'enc', text: envelope });
  // `iv` is a key in the envelope just sent, so it would be a hit if encrypted messages were
  // searched.
  expect(await anna.get('/api/search/messages?q=iv')).toEqual([]);
  // The pair is the same from either side, so Boris gets the existing chat instead of a second
  // one.
  expect((await boris.post<Chat>('/api/secret', { user_id: anna.me.id })).id).toBe(chat.id);
  expect((await stranger.ask('GET', to)).status).toBe(404);

  await anna.post(`/api/blocks/${boris.me.id}`);
  expect(await boris.hear('chat', ({ id, write_restricted }: Chat) => id === chat.id && !!write_restricted)).toBeTruthy();
  expect((await boris.ask('POST', to, enc(envelope))).status).toBe(403);
});

test('everybody has one public key, and no private one ever gets there', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const path = `/api/users/${anna.me.id}/key`;
  expect(await boris.get(path)).toEqual({ pub: '' });
  // An empty text, something that isn't JSON, a key with its private part `d`, and one of the
  // wrong type.
  for (const pub of ['', 'key', key({ d: 'secret' }), key({ kty: 'RSA' })])
    expect((await anna.ask('PUT', '/api/keys', { pub })).status).toBe(400);
  expect((await anna.ask('PUT', '/api/keys', { pub: key() })).status).toBe(200);
  expect(await boris.get(path)).toEqual({ pub: key() });
});

test('another key takes the password, and both sides read that it is new', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const chat = await anna.post<Chat>('/api/secret', { user_id: boris.me.id });
  // This message brings the chat to Boris. Chats in which somebody is still away get no note about
  // a new key.
  await anna.post(`/api/chats/${chat.id}/messages`, enc(JSON.stringify({ iv: 'aXY=', ct: 'eA==' })));
  const put = async (x: string, password?: string) => (await anna.ask('PUT', '/api/keys', { pub: key({ x }), password })).status;
  // The first key needs no password, and sending the same one again changes nothing. A different
  // one is refused both without a password and with a wrong one.
  expect([await put('first'), await put('first'), await put('second'), await put('second', 'не тот')]).toEqual([200, 200, 400, 403]);
  const path = `/api/users/${anna.me.id}/key`;
  // The refused attempts must have left the first key in place.
  expect(await boris.get(path)).toEqual({ pub: key({ x: 'first' }) });
  expect(await put('second', PASSWORD)).toBe(200);
  expect(await boris.get(path)).toEqual({ pub: key({ x: 'second' }) });
  expect(await boris.hear('message', ({ type }: Message) => type === 'system')).toMatchObject({ chat_id: chat.id });
  const notes = (await anna.get<Message[]>(`/api/chats/${chat.id}/messages`)).filter(({ type }) => type === 'system');
  // Exactly one note: neither the first key, nor its repetition, nor the refused attempts may
  // write any.
  expect(notes.map(({ text }) => text)).toEqual([expect.stringContaining('ключи шифрования новые')]);

  // Of two devices that make the account's first key at once, one stays.
  const racing = ['one', 'two'].map((x) => boris.ask('PUT', '/api/keys', { pub: key({ x }) }));
  const answers = (await Promise.all(racing)).map(({ status }) => status).sort();
  expect(answers[0]).toBe(200);
  // The loser's status depends on timing. It is 409 if the other key arrived while its call was
  // under way, and another refusal if that key was already there and the password is missing.
  expect(answers[1]).toBeGreaterThanOrEqual(400);
});
