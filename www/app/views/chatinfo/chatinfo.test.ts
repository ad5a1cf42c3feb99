/*
 * Checks the page about a chat and the sheet that edits it, from drawn buttons to request bodies.
 * The simulated service answers lists of members and media by itself from two variables that a
 * test may change midway; other requests are answered by hand, in the order in which the code
 * makes them. Every test starts with a fresh app and ends with its pages closed and the chats
 * cleared, so no record leaks into the next one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat, ChatMember, Message } from '#common/types';
import { bus } from '#core/bus';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, stack } from '#kit/pages';
import { freshApp } from '#kit/testing';
import { editChat } from './edit';
import { openChatInfo } from './page';

const ME = { id: 1, name: 'Я' };
/**
 * An ordinary member of group 7, unless the test overrides a field.
 */
const record = (more: Partial<Chat>): Chat => ({ id: 7, type: 'group', title: 'Поход', member: true, role: 'member', ...more });
const person = (id: number, more: Partial<ChatMember> = {}): ChatMember => ({ id, name: `Человек ${id}`, ...more });
/**
 * Runs of whitespace become one space, so the layout of the templates doesn't affect the
 * comparison.
 */
const texts = (selector: string) => $$(selector).map(({ textContent }) => textContent?.trim().replace(/\s+/g, ' '));

let members: ChatMember[] = [];
let media: Message[] = [];

beforeEach(() => {
  freshApp();
  state.me = ME;
  members = [];
  media = [];
  // Reads the variables at each request, so a list replaced during a test is what the next load
  // receives. Undefined leaves the request to service.next.
  service.always = ({ method, path }) => {
    if (method === 'GET' && path.includes('/members')) return members;
    if (method === 'GET' && path.includes('/media?')) return media;
    return undefined;
  };
});
afterEach(() => {
  closeAllPages();
  state.chats.clear();
});

async function show(chat: Chat, focus?: 'media'): Promise<void> {
  // Not awaited at once: the page waits for the chat's record, which is answered on the next line.
  const opened = openChatInfo(chat.id, focus);
  (await service.next(`GET /api/chats/${chat.id}`)).answer(chat);
  await opened;
}

// Each case gives the viewer, the record, the expected quick buttons and the expected tabs.
// Private chats show none of these buttons, and a channel's subscriber doesn't get the tab with
// members.
test.each<[string, Chat, string[], string[]]>([
  ['a member', record({}), ['Звук', 'Добавить', 'Переслать', 'Выйти'], ['Медиа', 'Файлы', 'Голосовые', 'Участники']],
  [
    'the owner',
    record({ role: 'owner', muted: true }),
    ['Вкл. звук', 'Добавить', 'Переслать', 'Настройки', 'Удалить'],
    ['Медиа', 'Файлы', 'Голосовые', 'Участники'],
  ],
  ['a subscriber', record({ type: 'channel' }), ['Звук', 'Переслать', 'Отписаться'], ['Медиа', 'Файлы', 'Голосовые']],
  ['a stranger', record({ type: 'channel', member: false, role: null }), ['Подписаться', 'Переслать'], ['Медиа', 'Файлы', 'Голосовые']],
  ['either of two people', record({ type: 'private', peer: person(2) }), [], ['Медиа', 'Файлы', 'Голосовые']],
  ['oneself', record({ type: 'private', saved: true }), [], ['Медиа', 'Файлы', 'Голосовые']],
])('what the page offers to %s', async (_, chat, actions, tabs) => {
  await show(chat);
  expect([texts('.qa'), texts('[role="tab"]')]).toEqual([actions, tabs]);
  expect($('.about')!.textContent).not.toContain(chat.type === 'group' ? 'Канал' : 'Группа');
});

test.each<[mine: ChatMember['role'], theirs: ChatMember['role'], remove: boolean]>([
  ['member', 'member', false],
  ['admin', 'member', true],
  ['admin', 'admin', false],
  ['admin', 'owner', false],
  ['owner', 'admin', true],
])('a member who is %s removes one who is %s: %s', async (mine, theirs, may) => {
  members = [person(1, { role: mine }), person(2, { role: theirs })];
  await show(record({ role: mine }));
  await vi.waitFor(() => expect(texts('.about .item .name')).toEqual(['Человек 1', 'Человек 2']));
  // The first row is the user's own (id 1), and a click on it must open nothing over the page.
  $$('.about .item')[0].click();
  expect(stack).toHaveLength(1);
  if (!may) return;
  $$('.about .item')[1].click();
  // The first action is left out of the comparison. An owner has two more than an administrator:
  // the rights and the role.
  await vi.waitFor(() =>
    expect(texts('.action').slice(1)).toEqual([
      ...(mine === 'owner' ? ['Права администратора', 'Выдать роль'] : []),
      ...['Запретить писать', 'Заблокировать', 'Удалить из группы', 'Пожаловаться'],
    ]),
  );
  // The last action is the complaint, so the one before it removes the member.
  $$('.action').at(-2)!.click();
  // The click throws until the confirmation is drawn, and waitFor repeats it until it succeeds.
  await vi.waitFor(() => $('.modal .danger')!.click());
  // Shortened before the deletion is answered, so that any later load of the members already lacks
  // the removed one.
  members = [members[0]];
  (await service.next('DELETE /api/chats/7/members/2')).answer({});
  (await service.next('GET /api/chats/7')).answer(record({ role: mine }));
  await vi.waitFor(() => expect(texts('.about .item .name')).toEqual(['Человек 1']));
});

test('every picture of an album stands for itself, and what is still to be bought for nothing', async () => {
  const shared = (id: number, type: Message['type'], more: object): Message => ({ id, chat_id: 7, type, created_at: 1, media: more });
  media = [
    shared(9, 'album', { items: ['a', 'b', 'c'].map((name) => ({ url: `/uploads/${name}.png` })) }),
    shared(8, 'image', { locked: true }),
    shared(7, 'video', { url: '/uploads/d.webm', duration: 62 }),
  ];
  await show(record({}), 'media');
  // The album gives three buttons, the locked picture none and the video one: 3 + 0 + 1 = 4.
  await vi.waitFor(() => expect($$('.shots > button')).toHaveLength(4));
  // The video lasts 62 seconds, which reads as 1:02.
  expect([$$('.shots').length, texts('.shots > button:has(video)')]).toEqual([2, ['1:02']]);
});

test('a cover plays whatever the letter case of its ending, and the page goes with its chat', async () => {
  await show(record({ banner: '/uploads/a.MP4' }));
  expect($('.p-cover > video')!.getAttribute('src')).toMatch(/a\.MP4$/);
  // The page closes by itself when its chat is removed, so the stack is empty without any click.
  bus.emit('ws:chat_removed', { chat_id: 7 });
  expect(stack).toEqual([]);
});

test('only what was changed in the sheet is saved, and a refusal leaves everything there', async () => {
  const chat = record({ role: 'owner', username: 'trip', description: 'Едем', banner: '/uploads/a.png', avatar: '/uploads/b.png' });
  const saved = vi.fn();
  editChat(chat, saved);
  const fill = (name: string, value: string) => ($<HTMLInputElement>(`[name="${name}"]`)!.value = value);
  const save = async () => {
    $('.sheet-foot > .btn')!.click();
    return service.next('PATCH /api/chats/7');
  };
  fill('username', '');
  // The record changes elsewhere while the sheet is open. The untouched title takes the new value;
  // the username, already emptied by the user, stays empty.
  bus.emit('chat:7', { ...chat, title: 'Регата', username: 'race' });
  expect(
    ['title', 'username'].map((name) => $<HTMLInputElement>(`[name="${name}"]`)!.value),
    'renamed elsewhere',
  ).toEqual(['Регата', '']);
  const first = await save();
  // The emptied username goes out as null, and the title is absent because the user never changed
  // it.
  expect(first.body).toEqual({ username: null });
  first.answer({ error: 'Не сейчас' }, 403);
  await vi.waitFor(() => expect($('.toast')?.textContent).toBe('Не сейчас'));

  $('[data-act="banner"]')!.click();
  await vi.waitFor(() =>
    $$('.action')
      .find((one) => one.textContent?.includes('Убрать'))!
      .click(),
  );
  await vi.waitFor(() => expect($('[data-act="banner"]')!.textContent).toContain('Будет убрана после сохранения'));
  // The refused save left the sheet open, so the same button sends again, now with the removed
  // cover.
  const second = await save();
  expect(second.body).toHaveProperty('banner', null);
  second.answer({ ...chat, banner: null });
  await vi.waitFor(() => expect(saved).toHaveBeenCalledOnce());
});
