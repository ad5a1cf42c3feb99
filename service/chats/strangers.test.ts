/*
 * Plays several people against a running service over HTTP and live connections, and checks mostly
 * what they are refused. Each test makes its own newcomers, so none relies on the people of
 * another. Within a test the order counts: later steps use the chats, messages and files of
 * earlier ones. Whoever has to hear pushed frames calls `listen` first, and `hear` then waits for
 * a frame that fits.
 */
import { expect, test } from 'vitest';
import type { Chat, Message, UploadResult, User } from '#common/types';
import { newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

/**
 * Uploads raw bytes under a name and type of the caller's choosing, even false ones. The name is
 * encoded because it travels in the query and may hold quotes or Cyrillic letters. The status
 * isn't checked here, so a refused upload shows only in what the test does with the result.
 */
const put = async (who: Person, name: string, mime: string, content: BodyInit): Promise<UploadResult> => {
  const headers = { Authorization: `Bearer ${who.token}`, 'Content-Type': mime };
  const answer = await fetch(`${service.url}/api/upload?name=${encodeURIComponent(name)}`, { method: 'PUT', headers, body: content });
  return (await answer.json()) as UploadResult;
};

test('strangers get nothing out of a chat and nothing into it', async () => {
  const [anna, boris, stranger] = [await newcomer(), await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  const said = await anna.say(id, 'Секрет');
  // A chat where the stranger may write, so that forwarding into it or replying in it can fail
  // only because of the foreign message.
  const own = await stranger.chatWith(stranger);
  const text = { type: 'text', text: 'Я' };
  const tries: [string, string, object?][] = [
    ['GET', `/api/chats/${id}`],
    ['GET', `/api/chats/${id}/messages`],
    ['POST', `/api/chats/${id}/messages`, text],
    ['POST', `/api/chats/${id}/join`],
    ['POST', `/api/chats/${id}/read`, { message_id: 1 }],
    ['POST', `/api/chats/${id}/pin`, { message_id: said.id }],
    ['PUT', `/api/drafts/${id}`, { text: 'Я' }],
    ['DELETE', `/api/chats/${id}`],
    ['PATCH', `/api/messages/${said.id}`, { text: 'Я' }],
    ['POST', `/api/messages/${said.id}/react`, { emoji: '👍' }],
    ['POST', `/api/messages/${said.id}/forward`, { chat_ids: [own.id] }],
    ['POST', '/api/messages/delete', { ids: [said.id], for_all: true }],
  ];
  // The path stands on both sides so that a failure names its request. The answer has to be 404,
  // not 403, which would admit that the chat or message exists.
  for (const [method, path, body] of tries) expect([path, (await stranger.ask(method, path, body)).status]).toEqual([path, 404]);
  expect(await stranger.get('/api/search/messages?q=секрет')).toEqual([]);
  // A reply to a message of another chat must not quote it.
  expect((await stranger.say(own.id, 'Что там?', { reply_to: said.id })).reply_to).toBeUndefined();
  // Boris is in the chat and can see the message, so here the refusal is an open 403.
  expect((await boris.ask('PATCH', `/api/messages/${said.id}`, { text: 'Не мой' })).status).toBe(403);
});

test('a channel: anybody reads and joins, only its owner writes', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const channel = { type: 'channel', title: 'Маяк', is_public: true, username: 'lighthouse', members: [] };
  const { id } = await anna.post<Chat>('/api/chats', channel);
  expect((await boris.ask('POST', '/api/chats', channel)).body.error).toBe('Это имя уже занято');
  const post = await anna.say(id, 'Свет');
  // Part of the username is enough to find the channel, and the one member counted is Anna.
  expect(await boris.get<Chat[]>('/api/chats/search?q=@light')).toEqual([expect.objectContaining({ id, member: false, members_count: 1 })]);
  expect(await boris.get<Message[]>(`/api/chats/${id}/messages`)).toContainEqual(expect.objectContaining({ id: post.id, views: 0 }));
  expect((await boris.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Я' })).body.error).toBe(
    'Сначала подпишитесь на канал',
  );

  expect(await boris.post(`/api/chats/${id}/join`)).toMatchObject({ member: true, unread: 0, members_count: 2 });
  // Joining is also pushed: `tellCount` sends a channel's new count to those whose role isn't
  // plain member, here the owner.
  await anna.hear('chat', (chat: Chat) => chat.id === id && chat.members_count === 2);
  expect((await boris.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Я' })).status).toBe(403);
  expect((await boris.ask('POST', `/api/chats/${id}/pin`, { message_id: post.id })).status).toBe(403);
  expect(await boris.get<Message[]>(`/api/chats/${id}/messages`)).toContainEqual(expect.objectContaining({ id: post.id, views: 1 }));
  // Usernames resolve whatever the case of their letters.
  expect(await boris.get('/api/resolve/Lighthouse')).toMatchObject({ kind: 'chat', chat: { id } });
  // Without `for_all`, a subscriber's DELETE only ends their own membership: the channel can still
  // be read afterwards. The owner's, with `for_all`, removes it for everybody.
  await boris.ask('DELETE', `/api/chats/${id}`);
  expect(await boris.chat(id)).toMatchObject({ member: false });
  await anna.ask('DELETE', `/api/chats/${id}`, { for_all: true });
  expect((await boris.ask('GET', `/api/chats/${id}`)).status).toBe(404);
});

test('who is blocked writes, reacts and types in vain', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const { id } = await anna.chatWith(boris);
  const said = await anna.say(id, 'Хватит');
  await anna.post(`/api/blocks/${boris.me.id}`);
  // Anna is connected at this moment, yet the blocked Boris must be told that she is offline and
  // was never seen.
  expect(await boris.hear('chat', (chat: Chat) => !!chat.write_restricted)).toMatchObject({ id, peer: { online: false, last_seen: null } });
  expect((await boris.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Я' })).status).toBe(403);
  expect((await boris.ask('POST', `/api/messages/${said.id}/react`, { emoji: '👎' })).status).toBe(403);
  expect(await boris.get<User[]>(`/api/users/search?q=${anna.me.username}`)).toEqual([]);
  // A typing frame brings no answer to check. So the test waits until Anna gets a later message,
  // and then looks through all her frames for a trace of it.
  boris.send('typing', { chat_id: id });
  await anna.ask('DELETE', `/api/blocks/${boris.me.id}`);
  await boris.say(id, 'Прости');
  await anna.hear('message', (message: Message) => message.text === 'Прости');
  expect(anna.frames.filter((frame) => frame.t === 'typing')).toEqual([]);
});

test('files: what a browser would run is only saved, and the record tells the truth', async () => {
  const anna = await newcomer();
  const { id } = await anna.chatWith(anna);
  const send = (type: string, media: object) => anna.ask<Message>('POST', `/api/chats/${id}/messages`, { type, media });

  const content = sampleOf('video/webm', '0123456789');
  const film = await put(anna, 'Фильм "1".webm', 'video/webm', content);
  // Width and height are taken from the sender, but size and name stay those of the upload, and
  // the invented `locked` is dropped.
  expect((await send('video', { ...film, w: 640, h: 360, size: 1, name: 'другое', locked: true })).body.media).toEqual({
    ...film,
    w: 640,
    h: 360,
  });
  // A range includes its last byte, while the end of `subarray` is exclusive: `2-4` is three
  // bytes, the same as `subarray(2, 5)`.
  const part = await fetch(service.url + film.url, { headers: { Range: 'bytes=2-4' } });
  expect([part.status, Buffer.from(await part.arrayBuffer()), part.headers.get('content-range')]).toEqual([
    206,
    content.subarray(2, 5),
    `bytes 2-4/${content.length}`,
  ]);
  // Starts one past the last byte, so there is nothing to send.
  expect((await fetch(service.url + film.url, { headers: { Range: `bytes=${content.length}-` } })).status).toBe(416);

  for (const [name, mime] of [
    ['a.html', 'text/html'],
    ['a.svg', 'image/svg+xml'],
    ['a.js', 'text/javascript'],
    ['a.png', 'image/any+xml'],
    ['a.txt', 'text/plain'],
  ]) {
    const { headers } = await fetch(service.url + (await put(anna, name, mime, '<script>')).url);
    expect(headers.get('content-disposition')).toMatch(/^attachment/);
    expect(headers.get('content-type')).toBe('application/octet-stream');
    // Keeps browsers from guessing a type of their own from the content.
    expect(headers.get('x-content-type-options')).toBe('nosniff');
  }
  expect((await send('file', await put(anna, 'игра.EXE', '', 'MZ'))).body.media).toMatchObject({ warn: expect.any(String) });
  // The standard harmless sample that virus scanners report. Its message is still accepted, with
  // the finding in the record, but the file itself is not served.
  const virus = await put(anna, 'a.com', '', `X5O!P%@AP[4\\PZX54(P^)7CC)7}$${'EICAR'}-STANDARD-ANTIVIRUS-TEST-FILE!$H+H*`);
  expect((await send('file', virus)).body.media).toMatchObject({ virus: 'EICAR-Test-File' });
  expect((await fetch(service.url + virus.url)).status).toBe(404);

  // A picture on another server would reveal to its owner who has looked.
  expect((await send('image', { url: 'https://example.org/a.png' })).status).toBe(400);
  expect((await send('poll', {})).status).toBe(400);
  // `fetch` resolves the plain `..` before sending, while the `%2f` forms reach the server as
  // written. The lone `%` can't be decoded at all.
  for (const path of ['/uploads/../journal', '/uploads/%2e%2e%2fjournal', '/web/..%2f..%2fpackage.json', '/emoji/..%2fjournal', '/%'])
    expect([path, (await fetch(service.url + path)).ok]).toEqual([path, false]);
});
