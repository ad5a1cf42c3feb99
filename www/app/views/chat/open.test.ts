/*
 * Opens conversations against a stubbed `fetch` and checks which pages are on the stack, what is
 * marked as read and where the focus goes. Chats are either put into `state.chats` beforehand, and
 * open without a request for their record, or left out, and then wait until the test releases the
 * answer. Events on the bus and `upsertChat` play the part of the server while a page is open.
 * Much of it is about order: late answers, pages that cover each other, and choices that replace
 * earlier ones.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page as browser } from 'vitest/browser';
import type { Chat, Crosses, Message } from '#common/types';
import { bus } from '#core/bus';
import { loadChats, upsertChat } from '#core/chats/chats';
import { state } from '#core/state';
import { liveRegion } from '#kit/overlays';
import { closeAllPages, page, stack } from '#kit/pages';
import { setEdit } from './composer/replybar';
import { focusRow } from './list/focus';
import { openChat } from './open';
import { openChat as chooseChat } from './screens';
import { openPages } from './view';

/** Other tests may keep the machine busy for longer than the default timeout. */
const until = <T>(done: () => T): Promise<T> => vi.waitUntil(done) as Promise<T>;

/**
 * Every POST to a chat, as its id, the rest of the path and the body, for example `402/read
 * {"message_id":4020}`.
 */
let posted: string[] = [];
/**
 * Releases the answers that are held back, by chat id or as "user 5". An entry exists only once
 * its request has been sent.
 */
let arrive: Record<string, () => void> = {};

/**
 * The id is ten times that of the chat, so 4010 belongs to chat 401. The sender is user 2, while
 * `state.me` is user 1, which makes each of these an incoming message.
 */
const message = (chat_id: number): Message => ({
  id: chat_id * 10,
  chat_id,
  type: 'text',
  text: 'Привет',
  created_at: 1,
  sender: { id: 2, name: 'Лена' },
});
const record = (id: number, fields: Partial<Chat> = {}): Chat => ({
  id,
  type: 'group',
  title: `Чат ${id}`,
  member: true,
  members: [],
  unread: 1,
  last_message: message(id),
  ...fields,
});
/**
 * From the bottom page to the top one; a page without a conversation head gives undefined.
 */
const titles = (): (string | undefined)[] => stack.map(({ el }) => el.querySelector('.peer .title')?.textContent?.trim());

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  posted = [];
  arrive = {};
  vi.stubGlobal('fetch', async (path: string, { method, body }: RequestInit) => {
    // `/api/chats/401/read` gives "401" and "/read". Paths that are not about one chat leave both
    // undefined and pass by the checks on `rest`.
    const [, id, rest] = /\/api\/chats\/(\d+)(.*)/.exec(path) ?? [];
    if (method === 'POST') posted.push(`${id}${rest} ${body}`);
    // The record of a chat waits until the test calls `arrive[id]`; messages, members and topics
    // are answered at once.
    if (rest === '') await new Promise<void>((go) => (arrive[id] = go));
    if (path.endsWith('/api/users/5')) {
      await new Promise<void>((go) => (arrive['user 5'] = go));
      return Response.json({ id: 5, name: 'Погода', is_bot: true, bot_commands: [{ command: 'now' }] });
    }
    if (rest === '/members') return Response.json([]);
    if (rest === '/topics') return Response.json({ topics: [{ id: 3, title: 'Палатки' }] });
    // Has to come before the general answer for messages, since this path starts with `/messages`
    // too.
    if (rest?.endsWith('&topic=3')) return Response.json([{ ...message(Number(id)), id: 53, topic_id: 3 }]);
    if (rest?.startsWith('/messages')) return Response.json([message(Number(id))]);
    return Response.json(rest === '' ? record(Number(id)) : {});
  });
});

// The pages close first, while the state and the stubbed `fetch` that their closing uses are still
// there.
afterEach(() => {
  closeAllPages();
  state.chats.clear();
  state.msgs.clear();
  vi.unstubAllGlobals();
});

test('the move of the other player is heard, and what becomes of the message with the focus', async () => {
  state.chats.set(405, record(405));
  // `turn` is an index into `players`: 0 is the user, 1 is Лена.
  const game = (turn: number): Message => {
    const media: Crosses = { game: 'ttt', players: [1, 2], names: ['Я', 'Лена'], turn, board: 'x........' };
    return { ...message(405), type: 'game', media };
  };
  await openChat(405);
  const view = openPages.get(405);
  await until(() => view?.loaded);
  bus.emit('msg:edit', game(1));
  await until(() => view?.row(4050)?.textContent.includes('Ход соперника'));
  bus.emit('msg:edit', game(0));
  expect(liveRegion().textContent).toContain('Ваш ход');

  const edited = (text: string): Message => ({ ...message(405), text });
  // The row has no focus yet, so this edit must stay silent; the next one comes with the focus on
  // the row and is read out.
  bus.emit('msg:edit', edited('Первая книга'));
  focusRow(view!.row(4050));
  bus.emit('msg:edit', edited('Вторая книга'));
  expect(liveRegion().textContent).toContain('Вторая книга');
  expect(liveRegion().textContent).not.toContain('Первая книга');
});

test('only the conversation on screen is marked as read; the one beneath when it comes back', async () => {
  // Remove what other tests have kept on this device for these chats.
  for (const id of [401, 402]) state.chats.set(id, record(id));
  // This is the stub from `beforeEach`; the new one only delays the messages of 401 and passes the
  // rest on.
  const { fetch } = window;
  let arriveLate = () => {};
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    if (path.includes('/401/messages')) await new Promise<void>((go) => (arriveLate = go));
    return fetch(path, init);
  });
  // Must return although the messages of 401 are still held back, or the test would never get to
  // `arriveLate`.
  await openChat(401);
  await openChat(402);
  arriveLate();
  // By now 401 has loaded beneath 402, so a read mark sent for it by mistake would show up in
  // `posted`.
  await until(() => openPages.get(401)?.loaded && posted.length);
  expect(posted).toEqual(['402/read {"message_id":4020}']);
  expect(state.openChat).toBe(402);

  // Closing the upper page brings 401 back on top at once; its read mark follows.
  openPages.get(402)!.entry.close();
  expect(state.openChat).toBe(401);
  await until(() => posted.length > 1);
  expect(posted[1]).toBe('401/read {"message_id":4010}');
});

test('what changes in a chat while it opens shows there', async () => {
  state.chats.set(411, record(411));
  // Not awaited, so that the change below falls into the time of opening. The page has to take the
  // newer record from the state.
  const opening = openChat(411);
  upsertChat({ id: 411, title: 'Поход', active_call: { mode: 'call', count: 2, participants: [] } });
  await opening;
  expect(titles()).toEqual(['Поход']);
  expect(openPages.get(411)!.$('.call')!.textContent).toContain('Групповой звонок');
});

test('who leaves at once has read what was there, and nothing of what comes later', async () => {
  state.chats.set(1, record(1));
  await openChat(1);
  const view = openPages.get(1)!;
  await until(() => view.loaded);
  view.entry.close();
  // Arrives after the page has closed. Message 10 is read by then, and 11 alone remains as the one
  // unread.
  bus.emit('ws:message', { ...record(1).last_message!, id: 11, sender: { id: 2, name: 'Лена' } });
  await until(() => posted.length);
  expect(posted).toEqual(['1/read {"message_id":10}']);
  expect(state.chats.get(1)?.unread).toBe(1);
});

test('a conversation that is on screen is not opened again; the last one asked for wins', async () => {
  state.chats.set(1, record(1));
  await openChat(1);
  // The chat is on top already, so the second call must not add a page.
  await openChat(1);
  expect(titles()).toEqual(['Чат 1']);

  // Neither 8 nor 9 is in the state, so both calls wait for a record. The answers come in reverse
  // order, and 8, though it arrives last, must not open over 9.
  const slow = openChat(8);
  const quick = openChat(9);
  arrive['9']();
  await quick;
  arrive['8']();
  await slow;
  expect(titles()).toEqual(['Чат 1', 'Чат 9']);

  // Asking for 9 opens nothing new, as it is on screen, but it still withdraws the earlier wish
  // for 7.
  const late = openChat(7);
  await openChat(9);
  arrive['7']();
  await late;
  expect(titles()).toEqual(['Чат 1', 'Чат 9']);
});

test('what is typed while a conversation is about to come is meant for it, and not for the one before', async () => {
  for (const id of [411, 412]) state.chats.set(id, record(id));
  await openChat(411);
  const before = openPages.get(411)!;
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  // The keys go to the body, as they do when no field has the focus.
  const type = (...keys: string[]) => {
    for (const key of keys) document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  };
  before.ta!.blur();
  const coming = chooseChat(412);
  // The first Backspace finds nothing to delete. "Дай" then loses its last letter, a space and "т"
  // follow, and Enter adds nothing: "Да т".
  type('Backspace', 'Д', 'а', 'й', 'Backspace', ' ', 'т', 'Enter');
  expect(document.activeElement).not.toBe(before.ta);
  await coming;
  expect([before.ta!.value, openPages.get(412)!.ta!.value]).toEqual(['', 'Да т']);
  // Once the conversation is there, a typed letter brings the focus back to its field.
  openPages.get(412)!.ta!.blur();
  type('я');
  expect(document.activeElement).toBe(openPages.get(412)!.ta);
});

test('whoever has chosen another conversation has left the first: it takes no focus, and what comes there is unread', async () => {
  // Only these two are faked, so promises and the clock go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  state.chats.set(411, record(411, { unread: 0 }));
  state.msgs.set(411, [message(411)]);
  await chooseChat(411);
  const { ta } = openPages.get(411)!;
  expect(document.activeElement).toBe(ta);
  ta!.blur();
  // Chat 8 is not known and its record is held back, so 411 is still the page on screen during the
  // next steps.
  const coming = chooseChat(8);
  // Goes past the attempts at 120 and 420 ms with which 411 would take the focus again.
  vi.advanceTimersByTime(500);
  expect(document.activeElement).not.toBe(ta);
  // The page of 411 is still visible, yet the user has chosen another one, so this message counts
  // as unread.
  bus.emit('ws:message', { ...message(411), id: 4111 });
  expect(state.chats.get(411)?.unread).toBe(1);
  vi.useRealTimers();
  await until(() => arrive['8']);
  arrive['8']();
  await coming;
  expect(titles()).toEqual(['Чат 411', 'Чат 8']);
});

test('a paid channel shows its posts as long as one is subscribed', async () => {
  const channel = record(6, { type: 'channel', sub_price: 99, description: 'Закрытый клуб' });
  state.chats.set(6, channel);
  await openChat(6);
  const { list } = openPages.get(6)!;
  await until(() => list.textContent?.includes('Привет'));
  // The open page itself changes: the posts give way to the description, and they return with the
  // membership.
  upsertChat({ ...channel, member: false });
  expect(list.textContent).not.toContain('Привет');
  expect(list.textContent).toContain('Закрытый клуб');
  upsertChat({ ...channel, member: true });
  await until(() => list.textContent?.includes('Привет'));
});

test('a forum is a plain conversation to who has not joined, and otherwise one page a topic', async () => {
  const stranger = record(4, { forum: true, member: false });
  // The record is only a preview, not in the state. Without membership `begin` passes over the
  // list of topics and builds an ordinary page.
  await openChat(4, stranger);
  upsertChat({ ...stranger, title: 'Форум' });
  expect(titles()).toEqual(['Форум']);
  closeAllPages();

  state.chats.set(5, record(5, { forum: true }));
  // 0 is a real topic id, the general one, so it must not be taken for "no topic".
  await openChat(5, null, { topic: 0 });
  expect(titles()).toEqual(['Общее']);
  await until(() => openPages.get(5)?.loaded);
  await openChat(5, null, { topic: 3 });
  // Only the id was given, so the title appears after the topics have been fetched. The new topic
  // replaces the page of the old one instead of lying on top of it.
  await until(() => titles()[0] === 'Палатки');
  expect(stack.length).toBe(1);
  // Each topic is marked as read up to its newest message at the moment of leaving it.
  await until(() => posted.length > 1);
  expect(posted).toEqual(['5/topics/0/read {"message_id":50}', '5/topics/3/read {"message_id":53}']);
});

test('in a topic too, a line marks where the unread messages begin', async () => {
  state.chats.set(410, record(410, { forum: true, unread: 0 }));
  // The chat itself has nothing unread, so the line can only come from the topic. Everything up to
  // 52 is read, which puts it at 53.
  await openChat(410, null, { topic: { id: 3, title: 'Палатки', unread: 1, last_read_id: 52 } });
  await until(() => document.querySelector('[data-id="53"] .unread-line'));
});

test('a group gets topics while its settings are open: those stay, and the topics are there when they close', async () => {
  state.chats.set(409, record(409));
  await openChat(409);
  const settings = page({ title: 'Настройки' });
  // Three changes in a row end with topics switched on. None of them may close the settings or
  // open a page over them.
  for (const forum of [true, false, true]) upsertChat({ ...record(409), forum });
  expect([stack.length, stack.at(-1)]).toEqual([2, settings]);
  settings.close();
  // The topics show either as a page or as a side panel, depending on the layout.
  await until(() => stack.at(-1)?.el.matches('.forum') || document.querySelector('.side-panel.forum'));
});

test('on a computer, an opened conversation takes the focus once; what is typed in the search since stays there', async () => {
  // A wide window gives the computer layout; the narrow size is set again at the end for the tests
  // that follow.
  await browser.viewport(1280, 800);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const search = document.createElement('input');
  const tabs = document.createElement('div');
  tabs.className = 'tabs';
  tabs.append(search);
  document.querySelector('#app')!.append(tabs);
  state.chats.set(410, record(410));
  state.msgs.set(410, [message(410)]);
  search.focus();
  await openChat(410);
  expect(document.activeElement).toBe(openPages.get(410)!.ta);
  search.focus();
  // Passes both later attempts of `show` to take the focus, at 120 and 420 ms. Neither may pull it
  // out of the search.
  vi.advanceTimersByTime(500);
  expect(document.activeElement).toBe(search);
  // Starting to edit a message must leave the focus in the search as well.
  setEdit(openPages.get(410)!, message(410));
  expect(document.activeElement).toBe(search);
  vi.useRealTimers();
  await browser.viewport(390, 844);
});

test("a bot's late record takes nothing back of what the chat has learned meanwhile", async () => {
  state.chats.set(6, record(6, { type: 'private', peer: { id: 5, name: 'Погода', is_bot: true } }));
  await openChat(6);
  // Waits until the bot's record has been asked for, so that the changes below happen before its
  // answer.
  await until(() => openPages.get(6)?.loaded && arrive['user 5']);
  upsertChat({ id: 6, title: 'Погода' });
  bus.emit('ws:message', { ...message(6), id: 61 });
  arrive['user 5']();
  await until(() => state.chats.get(6)?.peer?.bot_commands);
  // The answer must be merged into the chat as it is now. Merging it into the record from the time
  // of the request would bring back message 60.
  expect(state.chats.get(6)?.last_message?.id).toBe(61);
});

test('a chat that one has left on another device meanwhile closes; one that is only not listed stays', async () => {
  for (const id of [1, 2]) {
    state.chats.set(id, record(id));
    await openChat(id);
  }
  const { fetch } = window;
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    // The list comes back empty, so both chats are missing from it. Asked for one by one, 1 still
    // exists and 2 is not found, and only the page of 2 may close.
    if (path.endsWith('/api/chats')) return Response.json([]);
    if (path.endsWith('/api/chats/1')) return Response.json(record(1));
    return path.endsWith('/api/chats/2') ? Response.json({ error: 'Чат не найден' }, { status: 404 }) : fetch(path, init);
  });
  await loadChats();
  await until(() => titles().length === 1);
  expect(titles()).toEqual(['Чат 1']);
});

test('of two changes of rights, the last one decides whether a channel is there', async () => {
  // Each request for topics waits here until the test answers it, in whatever order it likes.
  const answers: ((topics: object[]) => void)[] = [];
  const there = fetch;
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) =>
    path.endsWith('/topics') ? Response.json({ topics: await new Promise((go) => answers.push(go)) }) : there(path, init),
  );
  state.chats.set(408, record(408, { forum: true }));
  await openChat(408, null, { topic: { id: 4, title: 'Тайная' } });
  for (const _ of [1, 2]) bus.emit('ws:topics:changed', { chat_id: 408 });
  await until(() => answers.length === 2);
  // The second request is answered first. The empty answer to the older one would mean that topic
  // 4 is gone and would close the page, so it must be ignored.
  answers[1]([{ id: 4, title: 'Явная' }]);
  await until(() => titles()[0]?.includes('Явная'));
  answers[0]([]);
  // Topics are fetched one after another: the third request shows that the second answer was taken.
  bus.emit('ws:topics:changed', { chat_id: 408 });
  await until(() => answers.length === 3);
  answers[2]([{ id: 4, title: 'Новая' }]);
  await until(() => titles()[0]?.includes('Новая'));
});

// The stub lists only topic 3, so neither the general topic 0 nor topic 4 is visible any more once
// the topics are fetched again.
test.each([0, 4])('nobody stays in a topic that they no longer see: %i', async (id) => {
  state.chats.set(407, record(407, { forum: true }));
  await openChat(407, null, { topic: { id, title: 'Тайная' } });
  expect(stack.length).toBe(1);
  bus.emit('ws:topics:changed', { chat_id: 407 });
  await until(() => !stack.length);
});

test('a newcomer is told when they may write, and then there is the field', async () => {
  // One and a half seconds are left, which the composer still announces as a whole minute.
  const held = { cant_write: { why: 'Ещё рано', until: Date.now() + 1500 } };
  state.chats.set(420, record(420, held));
  await openChat(420);
  const view = openPages.get(420)!;
  expect(view.$('.composer')?.textContent).toContain('Можно будет писать через 1 мин');
  // The record of 420 is never released by the stub, so it is the passing of the time that has to
  // bring the field.
  await until(() => view.ta?.checkVisibility());
});
