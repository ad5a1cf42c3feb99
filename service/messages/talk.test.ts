/*
 * Plays conversations between made-up people against a running service and checks what each side
 * gets. Requests such as `post`, `get` and `say` give the direct answer, while `hear` waits for a
 * frame on the live connection of somebody who called `listen` and takes it out of their `frames`.
 * The tests create their own people with `newcomer`, so they don't disturb each other's chats,
 * though they share the service's database. Many checks come in pairs: what the person acting is
 * told, and what the others see.
 */
import { expect, test } from 'vitest';
import type { Chat, Frame, Message, Scheduled, User } from '#common/types';
import { ask, groupOf, newcomer, Person, service, useService } from '../testing';

useService();

test('two people talk: frames, unread counts, read marks, typing and presence', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  // A newcomer already has one chat in the list, so a length of 1 below means that this new one
  // isn't shown to Boris yet.
  const { id } = await anna.chatWith(boris);
  // The other side gets the chat only with its first message.
  expect(await boris.get<Chat[]>('/api/chats')).toHaveLength(1);
  const first = await anna.say(id, 'Привет!');
  expect(await boris.get<Chat[]>('/api/chats')).toContainEqual(expect.objectContaining({ id, unread: 1, title: anna.me.name }));

  // Anna has been listening since the start and Boris begins only now, so his coming online
  // reaches her as a frame.
  await boris.listen();
  expect(await anna.hear('presence')).toMatchObject({ user_id: boris.me.id, online: true });
  boris.send('typing', { chat_id: id, kind: 'voice' });
  expect(await anna.hear('typing')).toEqual({ chat_id: id, user_id: boris.me.id, name: boris.me.name, kind: 'voice' });

  // A second device of Boris, with the same token. A read mark has to reach the other person and
  // the reader's own devices too.
  const tablet = await new Person(boris.me, boris.token).listen();
  await boris.post(`/api/chats/${id}/read`, { message_id: first.id });
  for (const device of [anna, tablet])
    expect(await device.hear('read')).toEqual({ chat_id: id, user_id: boris.me.id, message_id: first.id });
  // A late mark of another device must not make messages unread again.
  await boris.post(`/api/chats/${id}/read`, { message_id: 0 });
  // The mark 0 is lower than the one already kept, so `last_read_id` stays at the first message.
  expect(await boris.chat(id)).toMatchObject({ unread: 0, last_read_id: first.id });

  const answer = await boris.say(id, 'И тебе', { reply_to: first.id, quote: 'Привет' });
  expect(await anna.hear('message', (message: Message) => message.id === answer.id)).toMatchObject({
    text: 'И тебе',
    sender: { id: boris.me.id },
    reply_to: { id: first.id, quote: 'Привет', sender_name: anna.me.name },
  });
  expect(await anna.chat(id)).toMatchObject({ unread: 1, peer_read_id: first.id, last_message: { id: answer.id } });
  // "Верну вдвое" doesn't occur in "Привет!", so the quote is dropped while the reply itself
  // stays. "Привет" above does occur and is kept.
  const invented = await boris.say(id, 'Ты же обещала', { reply_to: first.id, quote: 'Верну вдвое' });
  expect(invented.reply_to, 'a quotation says what was said').toMatchObject({ id: first.id, text: 'Привет!' });
  expect(invented.reply_to).not.toHaveProperty('quote');
});

test("a sender's own message comes before the answer at one time and after it at another", async () => {
  const anna = await (await newcomer()).listen();
  const { id } = await anna.chatWith(anna);
  const orders = new Set<boolean>();
  // The frame and the answer to the request race each other. The loop goes on until the frame has
  // been there first once and has been missing once; if one order never came up, it would run into
  // the time limit of the test.
  while (orders.size < 2) {
    const message = await anna.say(id, 'Раз');
    orders.add(anna.frames.some((frame) => frame.t === 'message' && (frame.d as Message).id === message.id));
  }
});

test('polls are held until something happens, and end with their session', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  const { sid } = await boris.post<{ sid: string }>('/rt/open');
  // The number of the last poll. A plain `poll()` raises it by one, while `poll(asked)` repeats
  // the last number, as a browser does after a lost answer.
  let asked = 0;
  const poll = (t = ++asked) => boris.get<Frame[]>(`/rt/poll?sid=${sid}&t=${t}`);

  let answered = false;
  const held = poll().finally(() => {
    answered = true;
  });
  // A whole other request goes out and comes back in the meantime. The poll that is still open
  // after it is being held, not just slow.
  await boris.get('/api/me');
  expect(answered).toBe(false);
  const { id: message } = await anna.say(id, 'Ты тут?');
  const frames = await held;
  // A held poll ends with whatever happens first, which may be another frame than the message, so
  // polling goes on until the message is there.
  while (!frames.some((frame) => frame.t === 'message')) frames.push(...(await poll()));
  expect(frames).toContainEqual({ t: 'message', d: expect.objectContaining({ id: message }) });
  // Browsers repeat a request whose answer was lost.
  expect(frames).toEqual(expect.arrayContaining(await poll(asked)));

  await anna.listen();
  const send = (n: number, kind: string) => boris.post(`/rt/send?sid=${sid}&n=${n}`, [{ t: 'typing', d: { chat_id: id, kind } }]);
  // The application repeats requests, too. Each number counts once.
  for (const n of [1, 1, 2, 1]) await send(n, n === 1 ? 'text' : 'voice');
  // Of the numbers 1, 1, 2, 1 the second and the last are repeats. That leaves one "text" and one
  // "voice", and no typing frame remains after these two are heard.
  for (const kind of ['text', 'voice']) expect(await anna.hear('typing')).toMatchObject({ user_id: boris.me.id, kind });
  expect(anna.frames.filter(({ t }) => t === 'typing')).toEqual([]);

  await boris.post(`/rt/close?sid=${sid}`);
  // A closed session answers 410, which differs from the 401 for a token that isn't valid.
  expect((await boris.ask('GET', `/rt/poll?sid=${sid}`)).status).toBe(410);
  expect((await ask('POST', '/rt/open', {}, 'wrong')).status).toBe(401);
});

test('a group: mentions, reactions, pins, edits, forwards and readers reach everybody', async () => {
  const [anna, boris, vera] = [await newcomer(), await (await newcomer()).listen(), await newcomer()];
  const members = [boris.me.id, vera.me.id];
  // The title looks like markup on purpose: it has to arrive at the members character for
  // character.
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: '<b>Дача</b>', is_public: false, members });
  expect(await boris.hear('chat')).toMatchObject({ id, title: '<b>Дача</b>', role: 'member' });

  const call = await anna.say(id, `Кто едет? @${boris.me.username}`);
  // Three members are Anna, who made the group, and the two she added. The mention counts for
  // Boris alone, while the unread message counts for Vera as well.
  expect(await boris.chat(id)).toMatchObject({ mentions: 1, unread: 1, members_count: 3 });
  expect(await boris.hear('mention')).toMatchObject({ chat_id: id, from: { id: anna.me.id } });
  expect(await vera.chat(id)).toMatchObject({ mentions: 0, unread: 1 });
  expect(await boris.post('/api/mentions/seen', { chat_id: id })).toEqual({ unseen: 0 });

  const react = () => vera.post(`/api/messages/${call.id}/react`, { emoji: '❤️' });
  expect(await react()).toEqual({ reactions: [{ emoji: '❤️', users: [vera.me.id] }] });
  expect(await boris.hear('reactions')).toMatchObject({ id: call.id, reactions: [{ emoji: '❤️' }] });
  // The same reaction a second time takes the first one back.
  expect(await react()).toEqual({ reactions: [] });

  await anna.post(`/api/chats/${id}/pin`, { message_id: call.id });
  // Other changes also send `chat` frames, so the condition waits for the one that has the pin.
  expect(await boris.hear('chat', (chat: Chat) => !!chat.pinned_message)).toMatchObject({ pinned_message: { id: call.id } });
  await anna.ask('PATCH', `/api/messages/${call.id}`, { text: 'Кто едет завтра?' });
  expect(await boris.hear('message_edit')).toMatchObject({ id: call.id, text: 'Кто едет завтра?', edited_at: expect.any(Number) });

  await vera.post(`/api/chats/${id}/read`, { message_id: call.id });
  // Vera alone has marked the message as read. Boris has heard it and seen its mention, which
  // doesn't make him a reader.
  expect(await anna.get<User[]>(`/api/messages/${call.id}/readers`)).toEqual([expect.objectContaining({ id: vera.me.id })]);
  const saved = await vera.chatWith(vera);
  // The message was edited before this, so the copy has the new words, and it names Anna as the
  // source although Vera forwards it.
  const [copy] = await vera.post<Message[]>(`/api/messages/${call.id}/forward`, { chat_ids: [saved.id] });
  expect(copy).toMatchObject({ chat_id: saved.id, text: 'Кто едет завтра?', forward_from: { name: anna.me.name } });
});

test('deleting takes a message from one or from all, and from what the list counts', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id } = await anna.chatWith(boris);
  const [first, second] = [await anna.say(id, 'Раз'), await anna.say(id, 'Два')];
  // Without `for_all` the message is hidden from Boris alone: he has one left, Anna still has two.
  await boris.post('/api/messages/delete', { ids: [first.id], for_all: false });
  expect(await boris.get<Message[]>(`/api/chats/${id}/messages`)).toHaveLength(1);
  expect(await anna.get<Message[]>(`/api/chats/${id}/messages`)).toHaveLength(2);

  expect(await boris.post('/api/messages/delete-check', { ids: [second.id] })).toEqual({ for_all: false });
  // Boris didn't write the second message. The request itself succeeds and counts what it had to
  // leave alone, and the message is still there for Anna to delete.
  expect(await boris.post('/api/messages/delete', { ids: [second.id], for_all: true })).toEqual({ denied: 1 });
  await anna.post('/api/messages/delete', { ids: [second.id], for_all: true });
  expect(await boris.hear('message_delete', (one: Message) => one.id === second.id)).toEqual({ chat_id: id, id: second.id });
  // For Boris the first message is hidden and the second is gone, so nothing is left to count or
  // to show as the last message.
  expect(await boris.hear('chat', (chat: Chat) => chat.unread === 0)).toMatchObject({ id, last_message: null });
});

test('an archived chat comes back with a new message, unless it is muted', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  await anna.post(`/api/chats/${id}/archive`, { archived: true });
  await anna.post(`/api/chats/${id}/settings`, { muted: true });
  await boris.say(id, 'Ау');
  // Muting keeps the chat in the archive, but its messages still count as unread. The count of 2
  // further down includes this one.
  expect(await anna.chat(id)).toMatchObject({ archived: true, muted: true, unread: 1 });
  await anna.post(`/api/chats/${id}/settings`, { muted: false });
  await boris.say(id, 'Ау!');
  expect(await anna.chat(id)).toMatchObject({ archived: false, unread: 2 });

  // Deleting the chat clears Anna's view of it. The next message brings the chat back, with that
  // message as its whole history.
  await anna.ask('DELETE', `/api/chats/${id}`);
  expect(await anna.get<Chat[]>('/api/chats')).toHaveLength(1);
  const { id: again } = await boris.say(id, 'Вернись');
  expect((await anna.get<Message[]>(`/api/chats/${id}/messages`)).map((message) => message.id)).toEqual([again]);
});

test('pages of a long history meet without a hole', async () => {
  const anna = await newcomer();
  const { id } = await anna.chatWith(anna);
  const ids: (number | null)[] = [];
  // Sent one after another, so `ids` is in the order of the history and its slices can be compared
  // with pages directly.
  for (let at = 0; at < 130; at++) ids.push((await anna.say(id, `№ ${at}`)).id);
  const page = async (query: string) => (await anna.get<Message[]>(`/api/chats/${id}/messages?${query}`)).map((message) => message.id);
  expect(await page('limit=50')).toEqual(ids.slice(80));
  // `before` leaves out the message it names: the page ends with number 79, and the next one,
  // before number 30, has just 30 left.
  expect(await page(`limit=50&before=${ids[80]}`)).toEqual(ids.slice(30, 80));
  expect(await page(`limit=50&before=${ids[30]}`)).toEqual(ids.slice(0, 30));
  // A page around number 60 has 50 messages: 25 before it, from 35 to 59, and 25 from itself on,
  // from 60 to 84.
  expect(await page(`around=${ids[60]}`)).toEqual(ids.slice(35, 85));
  // Nothing comes after number 129, so the page is filled up with earlier messages, from 80 to
  // 129, instead of getting shorter.
  expect(await page(`around=${ids[129]}`)).toEqual(ids.slice(80));
});

test('a text that was put off goes out at its time', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id } = await anna.chatWith(boris);
  const schedule_at = Date.now() + 150;
  await anna.say(id, 'Доброе утро', { schedule_at });
  const message = await boris.hear<Message>('message');
  expect(message.text).toBe('Доброе утро');
  // The message is dated by when it goes out, not by when Anna asked for it.
  expect(message.created_at).toBeGreaterThanOrEqual(schedule_at);
});

test('a text that is put off again because the answer got lost waits once, until the later word', async () => {
  const anna = await newcomer();
  const { id } = await anna.chatWith(anna);
  const later = Date.now() + 3_600_000;
  // The key makes two requests the same: the second "a" moves the text that already waits, while
  // "b" is a text of its own despite the same words.
  const putOff = (schedule_at: number, key: string) => anna.say(id, 'Полить цветы', { schedule_at, key });
  await putOff(later, 'a');
  await putOff(later + 60_000, 'a');
  await putOff(later, 'b');
  const waiting = await anna.get<Scheduled[]>(`/api/chats/${id}/scheduled`);
  expect(waiting.map(({ send_at }) => send_at)).toEqual([later, later + 60_000]);
  // The timers have to agree with the list. Had moving "a" left its first timer behind, `later`
  // would appear twice here.
  const timers = service.db
    .values`SELECT at FROM timers WHERE name = 'scheduled message' AND data IN (${waiting[0].id}, ${waiting[1].id}) ORDER BY at`;
  expect(timers).toEqual([later, later + 60_000]);
});

test('a text that is refused at its time says so, to its writer and in the list', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  await anna.say(id, 'С праздником', { schedule_at: Date.now() + 500 });
  await boris.post(`/api/blocks/${anna.me.id}`);
  // The notice comes in another chat than the one the text was meant for, so frames of that chat
  // are passed over.
  const told = () => anna.hear<Message>('message', ({ chat_id }) => chat_id !== id);
  const { text } = await told();
  const [{ refused }] = await anna.get<Scheduled[]>(`/api/chats/${id}/scheduled`);
  expect(refused).toBeTruthy();
  expect(text).toBe(`Не отправлено в «${boris.me.name}»: ${refused}`);

  // A text isn't lost when its writer is banned from the service or the chat at its time.
  const notes = (await anna.chatWith(anna)).id;
  await anna.say(notes, 'Себе', { schedule_at: Date.now() + 200 });
  // Written straight to the table while the text waits, so that the ban is in force when its time
  // comes. It is lifted again before Anna's next requests.
  service.db.put('account_bans', { user_id: anna.me.id, reason: '', by_id: 0, created_at: Date.now() });
  expect((await told()).text).toContain('аккаунт был заблокирован');
  service.db.delete('account_bans', anna.me.id);
  const group = await groupOf(boris, anna);
  // An hour ahead, yet the notice is expected at once: the ban itself has to give the waiting text
  // up, without its timer.
  await anna.say(group.id, 'Речь', { schedule_at: Date.now() + 3_600_000 });
  await boris.post(`/api/chats/${group.id}/ban/${anna.me.id}`);
  const about = (words: string) => anna.hear<Message>('message', (message) => !!message.text?.includes(words));
  expect((await about('Речь')).text).toContain('вас там больше нет');
});

test("texts that wait are their writer's own: seen, sent at once and deleted by nobody else, and kept while they can't be sent", async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  const later = Date.now() + 3_600_000;
  const waiting = () => anna.get<Scheduled[]>(`/api/chats/${id}/scheduled`);
  // "Раньше" is written second but due one millisecond before the others, so it comes first in the
  // list. The two that are due together keep the order in which they were written.
  for (const text of ['Позже', 'Раньше', 'Никогда']) await anna.say(id, text, { schedule_at: text === 'Раньше' ? later - 1 : later });
  const [first, second, third] = await waiting();
  expect([first, second]).toMatchObject([{ text: 'Раньше', send_at: later - 1 }, { text: 'Позже' }]);
  expect(await boris.get(`/api/chats/${id}/scheduled`)).toEqual([]);
  // Boris gets 404 instead of 403, the same as for a text that doesn't exist.
  for (const [method, path] of [
    ['POST', `/api/scheduled/${first.id}/send`],
    ['DELETE', `/api/scheduled/${first.id}`],
  ])
    expect((await boris.ask(method, path)).status).toBe(404);

  await anna.ask('DELETE', `/api/scheduled/${third.id}`);
  await anna.post(`/api/scheduled/${first.id}/send`);
  await boris.post(`/api/blocks/${anna.me.id}`);
  expect((await anna.ask('POST', `/api/scheduled/${second.id}/send`)).status).toBe(403);
  // The refused attempt leaves the text waiting exactly as it was, so Anna can try again or delete
  // it.
  expect(await waiting()).toEqual([second]);
  expect((await boris.get<Message[]>(`/api/chats/${id}/messages`)).map(({ text }) => text)).toEqual(['Раньше']);
});

test('a first start has something of everything', async () => {
  const types = service.db.values`SELECT DISTINCT type FROM messages`;
  const drawn =
    'text image gif video album sticker voice videonote file audio call location contact system dice game giveaway giveaway_result poll checklist'.split(
      ' ',
    );
  // Relies on the examples that a new database is filled with, since the tests above don't send
  // most of these types. Further types may be there too.
  expect(types).toEqual(expect.arrayContaining(drawn));
  expect(service.db.number`SELECT count(*) FROM chats`).toBeGreaterThan(20);
});
