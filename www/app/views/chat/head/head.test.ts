/*
 * Checks the texts and buttons of a chat's head as plain return values, without drawing a page.
 * The tables give partial records, which `member` and `chat` complete, so a row names just the
 * fields that decide its result. The one shared state is the presence map, which the status test
 * fills.
 */
import { expect, test } from 'vitest';
import type { ActiveCall, Chat, ChatMember, Topic } from '#common/types';
import { state } from '#core/state';
import { ChatView } from '../view';
import { callButtons, callLine, memberTag, statusText } from './head';

const member = (id: number, fields: Partial<ChatMember> = {}): ChatMember => ({ id, name: `Участник ${id}`, ...fields });
const chat = (fields: Partial<Chat>): Chat => ({ id: 1, type: 'group', title: 'Поход', ...fields });

// In the first row one person is online, and the count is shown only from two up. In the third,
// the record has members 1 and 7 online, but the presence map says 7 is offline, which leaves one
// again.
test.each<[Partial<Chat>, string]>([
  [{ members_count: 3, members: [member(1, { online: true }), member(2)] }, '3 участника'],
  [{ members_count: 3, members: [member(1, { online: true }), member(2, { online: true })] }, '3 участника, 2 в сети'],
  // The presence from the realtime channel is newer than the one in the record.
  [{ members_count: 5, members: [member(1, { online: true }), member(2), member(7, { online: true })] }, '5 участников'],
  [{ type: 'channel', members_count: 1 }, '1 подписчик'],
  [{ type: 'channel' }, '0 подписчиков'],
  [{ type: 'private', saved: true }, 'заметки для себя'],
  [{ type: 'private', peer: { id: 9, name: 'Бот', is_bot: true } }, 'бот'],
  [{ type: 'secret', peer: { id: 9, name: 'Лена', online: true } }, 'в сети'],
])('status of %o', (fields, text) => {
  // Affects only the row that lists member 7; the others fall back to the `online` of their
  // records.
  state.presence.set(7, { online: false });
  expect(statusText(chat(fields))).toBe(text);
});

test.each<[what: string, fields: Partial<Chat>, topic: Topic | null, canPin: boolean, canCall: boolean]>([
  ['an administrator without these rights', { role: 'admin', my_perms: { pin_messages: 0, start_calls: 0 } }, null, false, false],
  ['a member whose role gives them', { role: 'member', my_perms: { pin_messages: 1, start_calls: 1 } }, null, true, true],
  ['who may pin in this topic only', { role: 'member', my_perms: { pin_messages: 0 } }, { id: 3, can_pin: true }, true, false],
  ['who may pin, but not in this topic', { role: 'member', my_perms: { pin_messages: 1 } }, { id: 3, can_pin: false }, false, false],
])('the buttons to pin and to call, for %s', (_, fields, topic, canPin, canCall) => {
  const view = new ChatView(chat({ member: true, ...fields }));
  // The topic is set after the view is built, so `canPin` has to follow the topic that is open
  // now. An open topic also removes the call buttons.
  view.topic = topic;
  expect([view.canPin, callButtons(view).length > 0]).toEqual([canPin, canCall]);
});

// A stream's count includes one who isn't a viewer: 3 people give 2 viewers, and 1 gives 0. A call
// without a mode counts everybody.
test.each<[ActiveCall['mode'], number, string]>([
  ['stream', 1, '0 зрителей'],
  ['stream', 3, '2 зрителя'],
  ['room', 1, '1 участник'],
  [undefined, 5, '5 участников'],
])('a %s with %i people', (mode, count, text) => {
  expect(callLine({ mode, count })[1]).toBe(text);
});

// A role from the chat's list wins over the admin's own title, as in the third row. Role 5 isn't
// in the list, and a plain member has no rank, so the last label is empty.
test.each<[Partial<ChatMember>, string]>([
  [{ role: 'owner' }, 'владелец'],
  [{ role: 'admin', admin_title: '<b>Капитан</b>' }, '&lt;b&gt;Капитан&lt;/b&gt;'],
  [{ role: 'admin', admin_title: 'Капитан', role_id: 4 }, 'Повар'],
  [{ role: 'member', role_id: 5 }, ''],
])('the label of %o', (fields, text) => {
  const group = chat({ members: [member(1, fields)], roles: [{ id: 4, name: 'Повар', color: 'red;background:url(//x)' }] });
  const tag = memberTag({ chat: group }, 1)?.toString() ?? '';
  // Strips real tags only. The title's own `<b>` has to survive as escaped text, or the comparison
  // fails.
  expect(tag.replace(/<.*?>/g, '')).toBe(text);
  // The role's colour carries more than a colour, and its `url` must not reach the markup.
  expect(tag).not.toContain('url');
});
