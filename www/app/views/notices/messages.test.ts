/*
 * Checks the wording of message notices and where a tap on their banners leads. A table calls
 * `noticeOf` with plain data; the other tests put a chat into `state.chats`, run `showMessage` and
 * inspect the page. The two that follow a tap also set `service.always` to answer requests, and
 * close their pages at the end, since the whole `stack` is compared.
 */
import { expect, test, vi } from 'vitest';
import type { Chat, Message } from '#common/types';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, stack } from '#kit/pages';
import { freshApp, shown } from '#kit/testing';
import { openChat } from '#screens';
import { noticeOf, showMessage } from './messages';

const chat = (fields: Partial<Chat>): Chat => ({ id: 1, type: 'private', title: 'Чат', ...fields });
/**
 * There is no `topic_id` here, so `noticeOf` counts the message as one of topic 0 unless a row
 * sets another.
 */
const message = (fields: Partial<Message>): Message => ({
  id: 5,
  chat_id: 1,
  type: 'text',
  text: 'Привет',
  created_at: 1,
  sender: { id: 2, name: 'Марина' },
  ...fields,
});
const masked = 'Vantiro | 🔒 Новое сообщение';

// `says` is null where no notice may appear. A mask wins over the type of chat and the preview
// setting: the hidden group shows neither its title nor the sender. With `muted_topics: [0]` the
// message without a topic is dropped, while the one in topic 3 passes.
test.each<[string, Partial<Chat> | null, Partial<Message>, preview: boolean, says: string | null]>([
  ['private', {}, {}, true, 'Марина | Привет'],
  ['private without a sender', {}, { sender: null }, true, 'Чат | Привет'],
  ['group', { type: 'group' }, {}, true, 'Чат | Марина: Привет'],
  ['group, no preview', { type: 'group' }, {}, false, 'Чат | Марина: Новое сообщение'],
  ['channel', { type: 'channel' }, {}, true, 'Чат | Привет'],
  ['secret', { type: 'secret', secret: true }, {}, true, 'Чат | 🔒 Новое секретное сообщение'],
  ['locked', { locked: true }, {}, true, masked],
  ['hidden', { hidden: true, type: 'group' }, {}, false, masked],
  ['muted', { muted: true }, {}, true, null],
  ['unknown chat', null, {}, true, null],
  ['service line', {}, { type: 'system' }, true, null],
  ['a call that was held', {}, { type: 'call', media: { status: 'done', duration: 5 } }, true, null],
  ['a missed call', {}, { type: 'call', media: { status: 'missed' } }, true, 'Марина | 📞 Пропущенный звонок'],
  ['muted general topic', { type: 'group', forum: true, muted_topics: [0] }, {}, true, null],
  ['other topic', { type: 'group', forum: true, muted_topics: [0] }, { topic_id: 3 }, true, 'Чат | Марина: Привет'],
])('a notice of a message: %s', (_, chatFields, messageFields, preview, says) => {
  const notice = noticeOf(message(messageFields), chatFields ? chat(chatFields) : undefined, preview);
  expect(notice && `${notice.title} | ${notice.text}`).toBe(says);
});

test('of many messages elsewhere the first is heard, and then how many more there were', async () => {
  freshApp();
  state.chats.set(7, chat({ id: 7 }));
  // The later banners are `off` for screen readers, which get a summary instead: 3 messages minus
  // the first one make «Ещё 2 сообщения».
  for (const id of [21, 22, 23]) {
    showMessage({ msg: message({ id, chat_id: 7 }), otherTopic: false });
    expect($('.banner')!.ariaLive).toBe(id === 21 ? null : 'off');
  }
  await shown(() => $$('[aria-live] > p').find(({ textContent }) => textContent === 'Ещё 2 сообщения'));
});

test('a notice from another topic of the open forum leads there', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  service.always = ({ path }) => (path.endsWith('/topics') ? { topics: [{ id: 3, title: 'Палатки' }] } : []);
  state.chats.set(1, chat({ type: 'group', forum: true, member: true, members: [] }));
  await openChat(1, null, { topic: 0 });
  // Chat 1 is open with topic 0. With `otherTopic: false` an open chat gets just a sound, and
  // there would be no banner to click.
  showMessage({ msg: message({ topic_id: 3 }), otherTopic: true });
  $('.banner')!.click();
  await vi.waitFor(() => expect(stack.map(({ el }) => el.ariaLabel)).toEqual(['Палатки']));
  closeAllPages();
});

test('a notice from a server leads to the channel of its message, at the message', async () => {
  document.body.innerHTML = '<div id="app"></div>';
  // The chat is both a forum and a server. `showMessage` tests `server` first, so the tap passes
  // the message's id, 5, and no topic.
  const server = chat({ type: 'group', forum: true, server: true, member: true, members: [] });
  service.always = ({ path }) => {
    const channels = [{ id: 3, title: 'вахта', kind: 'text' }];
    if (path === '/api/servers/1') return { chat: server, categories: [], channels, events: { count: 0, live: null } };
    return path.includes('/messages') ? [message({ topic_id: 3 })] : [];
  };
  state.chats.set(1, server);
  showMessage({ msg: message({ topic_id: 3 }), otherTopic: true });
  $('.banner:last-of-type')!.click();
  await vi.waitFor(() => expect(stack.map(({ el }) => el.ariaLabel)).toEqual(['Чат', 'вахта']));
  closeAllPages();
});
