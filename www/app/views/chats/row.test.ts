/*
 * Checks the preview line and the counters that `chatRow` gives for a chat. The row depends on
 * more than the chat: on the user, the open chat, who is typing and the stored draft. These are
 * reset before each test, and a case sets what it needs.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Chat, Message } from '#common/types';
import { ls } from '#core/ls';
import { state } from '#core/state';
import { $, h } from '#kit/html';
import { chatRow } from './row';

/**
 * The name holds a tag and the message an ampersand, so the expected texts match only if both are
 * drawn as plain text.
 */
const [me, lena] = [
  { id: 1, name: 'Я' },
  { id: 2, name: 'Лена <b>Ким' },
];
const says = (sender: typeof me, fields: Partial<Message> = {}): Message => ({
  id: 10,
  chat_id: 5,
  type: 'text',
  text: 'Иду & пою',
  created_at: 1,
  sender,
  ...fields,
});

beforeEach(() => {
  state.me = me;
  state.openChat = null;
  state.typing.clear();
  ls.del('draft_5');
});

const draft = () => ls.set('draft_5', '<i>не дописал');
/**
 * Person 2 is typing in chat 5. The end lies five seconds ahead, so it hasn't passed when the row
 * is drawn.
 */
const typing = () => state.typing.set(5, new Map([[2, { until: Date.now() + 5000 }]]));
/**
 * The draft is there as well, but the row of the open chat shows the last message instead.
 */
const open = () => {
  draft();
  state.openChat = 5;
};

// The cases also fix what wins: a draft over the last message, typing over the last message, and
// the password notice over typing. The draft of a secret chat is announced without its text.
test.each<[string, Partial<Chat>, (() => void) | null]>([
  ['Нет сообщений', { type: 'private', peer: lena }, null],
  ['Канал', { type: 'channel' }, null],
  ['Группа', { type: 'group' }, null],
  ['Вы: Иду & пою', { type: 'private', peer: lena, last_message: says(me) }, null],
  ['Иду & пою', { type: 'private', saved: true, last_message: says(me) }, null],
  ['Иду & пою', { type: 'private', peer: lena, last_message: says(lena) }, null],
  ['Лена: Иду & пою', { type: 'group', last_message: says(lena) }, null],
  ['Иду & пою', { type: 'channel', last_message: says(lena) }, null],
  ['Иду & пою', { type: 'group', last_message: says(lena, { type: 'system' }) }, null],
  ['Черновик: <i>не дописал', { type: 'group', last_message: says(lena) }, draft],
  ['Черновик: 🔒 Секретное сообщение', { type: 'secret', secret: true, peer: lena }, draft],
  ['Лена: Иду & пою', { type: 'group', last_message: says(lena) }, open],
  ['печатает', { type: 'private', peer: lena, last_message: says(me) }, typing],
  ['Защищено паролем', { type: 'private', peer: lena, locked: true, last_message: says(me) }, typing],
])('the line "%s" of %o', (line, fields, given) => {
  // This comes before `chatRow`, which reads the state while building the row.
  given?.();
  const row = h(chatRow({ id: 5, type: 'group', title: 'Чат', member: true, ...fields }));
  expect($('.preview', row)!.textContent).toBe(line);
});

// 999 is the highest count written out; 1000 becomes "999+". A mention adds its own badge before
// the count, and a pin adds none.
test.each<[string, Partial<Chat>]>([
  ['999', { unread: 999 }],
  ['999+', { unread: 1000, pinned: 2 }],
  ['@3', { unread: 3, mentions: 1 }],
  ['', { pinned: 2 }],
])('the counters "%s" of %o', (text, fields) => {
  const row = h(chatRow({ id: 5, type: 'group', title: 'Чат', member: true, ...fields }));
  const badges = [...row.querySelectorAll('.badge')].map((badge) => badge.textContent).join('');
  expect(badges).toBe(text);
});
