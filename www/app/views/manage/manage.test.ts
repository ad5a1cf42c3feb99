/*
 * Works the management pages as a user would, by pressing rows and reading their words, while the
 * test service plays the server. Requests for members and bans are answered from the two arrays
 * below; the others are taken one by one with `service.next`, checked and answered by the test. An
 * array therefore has to be changed before the action that loads its list again. `manage` comes
 * first in each test, as it opens the page of chat 7 that everything else starts from.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Ban } from '#common/records/manage';
import type { Chat, ChatMember } from '#common/types';
import { bus } from '#core/bus';
import { upsertChat } from '#core/chats/chats';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, stack } from '#kit/pages';
import { freshApp, press, shown, toasted } from '#kit/testing';
import { openManage } from './page';

/**
 * A group without a username, owned by the user. Each test lays its differences over it through
 * `manage`.
 */
const CHAT: Chat = { id: 7, type: 'group', title: 'Маяк', member: true, role: 'owner', members_count: 3 };
const person = (id: number, more: Partial<ChatMember> = {}): ChatMember => ({ id, name: `Человек ${id}`, role: 'member', ...more });

let members: ChatMember[] = [];
let bans: Ban[] = [];

beforeEach(() => {
  freshApp();
  state.me = { id: 1, name: 'Я' };
  members = [person(1, { role: 'owner' }), person(2, { role: 'admin' }), person(3)];
  bans = [];
  // The arrays are read at each request, so a test can assign a new one and see it at the next
  // load. Undefined leaves the request to the test itself.
  service.always = ({ method, path }) => {
    if (method !== 'GET') return undefined;
    if (path.includes('/members')) return members;
    return path.endsWith('/bans') ? bans : undefined;
  };
});
// Chats live in the shared state, not in the pages, so what one test has changed would otherwise
// be there in the next.
afterEach(() => {
  closeAllPages();
  state.chats.clear();
});

/**
 * `openManage` asks for the chat before it is done. It is therefore started, answered and only
 * then awaited; awaiting it at once would wait for an answer that nobody gives.
 */
async function manage(more: Partial<Chat> = {}): Promise<void> {
  const opened = openManage(7);
  (await service.next('GET /api/chats/7')).answer({ ...CHAT, ...more });
  await opened;
}
/** Taps a person in the topmost list. */
const choose = async (name: string) => {
  // Layers under the topmost one can hold a row with the same name. Rows within `inert` are
  // skipped, and of the rest the last in the document is taken.
  const find = () => $$('.item').findLast((row) => !row.closest('[inert]') && $('.name', row)?.textContent === name);
  (await shown(find)).click();
};
const top = (): HTMLElement => stack.at(-1)!.el;
/**
 * Title and value of a row are joined without a space if the markup has none between them, hence
 * expectations such as "Участники3".
 */
const words = (element: Element): string => element.textContent!.trim().replace(/\s+/g, ' ');
const rows = (): string[] => $$('.page-body > .list > .item', top()).map(words);
/**
 * Only the beginning is compared, so a label can be given alone or together with its value.
 */
const has = (label: string) => rows().some((row) => row.startsWith(label));

// Each case names rows that must be there and rows that must not. "Посты в интернете" shows how
// conditions combine: the private channel and the paid one lack it, and only the channel with a
// username and no price has it.
test.each<[what: string, chat: Partial<Chat>, there: string[], absent: string[]]>([
  [
    'a server',
    { server: true, forum: true, slow_mode: 120 },
    ['Каналы и категории', 'Сайт сервераНе задан', 'Разрешения', 'Медленный режим120 с', 'Удалить сервер'],
    ['Голосовая комната', 'Темы', 'Платная подписка'],
  ],
  ['a group', { join_requests: 2 }, ['Тип и ссылкиЧастная · заявок: 2', 'Голосовая комната', 'Темы'], ['Каналы и категории', 'Посты в']],
  [
    'a group, to an administrator',
    { role: 'admin', username: 'lighthouse' },
    ['Тип и ссылкиПубличная', 'Участники3'],
    ['Передать или продать', 'Удалить'],
  ],
  ['a private channel', { type: 'channel' }, ['Подписчики3', 'Платная подпискаВыкл.'], ['Посты в интернете', 'Разрешения']],
  ['a paid channel', { type: 'channel', username: 'light', sub_price: 99 }, ['Платная подписка99 ₽/мес'], ['Посты в интернете']],
  ['an open channel', { type: 'channel', username: 'light' }, ['Посты в интернетеСтраница'], ['Медленный режим']],
])('what can be set in %s', async (_, chat, there, absent) => {
  await manage(chat);
  // Both lists are reduced to the rows that break the expectation, so a failure names them instead
  // of saying just false.
  expect([there.filter((row) => !has(row)), absent.filter(has)]).toEqual([[], []]);
  // The control for `webopen` has to be there exactly when its row is.
  expect(!!$('[data-act="webopen"]')).toBe(has('Посты в интернете'));
});

test('numbers come when they are known, none for nobody; the page follows its chat and goes with it', async () => {
  bans = [{ user_id: 9 }];
  await manage();
  // The whole text of the row is compared, so there is no number while the list is still loading.
  expect(rows()).toContain('Чёрный список');
  // The 2 counts the owner together with the one administrator in `members`, and the 1 is the
  // single ban above.
  await vi.waitFor(() => expect([has('Администраторы2'), has('Чёрный список1')]).toEqual([true, true]));
  // Changes the chat in the state without any request, and the open page has to follow at once.
  upsertChat({ id: 7, title: 'Маяк', members_count: 4 });
  expect(has('Участники4')).toBe(true);
  await press('Разрешения');
  expect(stack).toHaveLength(2);
  // Removing the chat has to close both the page on top and the one beneath it.
  bus.emit('ws:chat_removed', { chat_id: 7 });
  expect(stack).toEqual([]);
});

test('topics are turned on after a question and off without one; a refused switch stands as before', async () => {
  await manage();
  // Looks the switch up at each call, so the answer also holds if a redraw has replaced the
  // element.
  const on = (label: string) => $$('[role="switch"]', top()).find((row) => words(row).startsWith(label))!.ariaChecked;
  await press('Темы');
  await press('Отмена');
  // The first question has to be gone before the row is pressed again, or the two could be
  // confused.
  await vi.waitFor(() => expect($('.modal')).toBeNull());
  await press('Темы');
  await press('Включить');
  const made = await service.next('POST /api/chats/7/forum');
  // While the request is under way the switch still shows off, as topics wait for the server. The
  // voice room below does the opposite: it turns at once and goes back when refused.
  expect([made.body, on('Темы')]).toEqual([{ enabled: true }, 'false']);
  made.answer({ ...CHAT, forum: true });
  await toasted('Темы включены');
  expect(on('Темы')).toBe('true');
  // Turning topics off asks nothing, so the request follows the press directly.
  await press('Темы');
  (await service.next('POST /api/chats/7/forum')).answer({ ...CHAT, forum: false });
  await toasted('Темы выключены');

  await press('Голосовая комната');
  expect(on('Голосовая')).toBe('true');
  (await service.next('POST /api/chats/7/voice-room')).answer({ error: 'Нельзя' }, 403);
  await toasted('Нельзя');
  expect(on('Голосовая')).toBe('false');
});

test('a server without a site any more; the delay between messages', async () => {
  const server = { server: true, website: 'https://mayak.example' };
  await manage(server);
  expect(has('Сайт сервераmayak.example')).toBe(true);
  await press('Сайт сервера');
  // A scheme with nothing after it counts as no address: the request carries an empty string, and
  // the site is removed.
  (await shown(() => $<HTMLInputElement>('.modal input'))).value = 'https://';
  await press('Готово');
  const cleared = await service.next('POST /api/servers/7/settings');
  expect(cleared.body).toEqual({ website: '' });
  cleared.answer({ ...CHAT, ...server, website: null });
  await toasted('Сайт убран');
  expect(has('Сайт сервераНе задан')).toBe(true);

  await press('Медленный режим');
  await press('5 мин');
  const slowed = await service.next('POST /api/chats/7/slowmode');
  expect(slowed.body).toEqual({ seconds: 300 });
  // This answer holds no chat, so the row can take its new value only from the choice made: 300
  // seconds, shown as "5 мин".
  slowed.answer({ ok: true });
  await toasted('Медленный режим включён');
  expect(has('Медленный режим5 мин')).toBe(true);
});

test('two quick taps on what members may do: the last one holds; a refusal turns only its own switch back', async () => {
  await manage({ perms: { send_media: 0 } });
  await press('Разрешения');
  const given = () => $$('[role="switch"]', top()).map(({ ariaChecked }) => Number(ariaChecked === 'true'));
  // Only `send_media`, the second switch, was set by the test. The others show what the page
  // assumes for a permission that the chat doesn't name.
  expect(given()).toEqual([1, 0, 1, 0, 0]);
  const flip = (key: string) => $<HTMLElement>(`[data-id="${key}"]`, top())!.click();
  flip('pin_messages');
  flip('pin_messages');
  flip('send_messages');
  const first = await service.next('POST /api/chats/7/perms');
  const other = await service.next('POST /api/chats/7/perms');
  // Three taps have made two requests. The second tap on pinning is held while the first is under
  // way, though its switch already shows off again; another permission doesn't have to wait.
  expect([first.body, other.body, given()]).toEqual([{ pin_messages: 1 }, { send_messages: 0 }, [0, 0, 1, 0, 0]]);
  // The later request is answered first. Its refusal must turn back `send_messages` alone and
  // leave the pinning that is still open untouched.
  other.answer({ error: 'Нельзя' }, 403);
  first.answer({ ok: true });
  // With the first answer in, the server has pinning at 1 while the switch says 0, so the held tap
  // now goes out.
  const last = await service.next('POST /api/chats/7/perms');
  expect(last.body).toEqual({ pin_messages: 0 });
  last.answer({ ok: true });
  // The first switch is on again after the refusal, and the last value of the pinning has also
  // reached the chat in the state.
  await vi.waitFor(() => expect([given(), state.chats.get(7)?.perms?.pin_messages]).toEqual([[1, 0, 1, 0, 0], 0]));
});

test('administrators: who appoints them, what a tap opens, and the title of the owner', async () => {
  members = [
    person(1, { role: 'owner', admin_title: 'Директор' }),
    person(2, { role: 'admin' }),
    person(4, { role: 'admin', is_bot: true }),
    person(3),
  ];
  await manage();
  await press('Администраторы');
  // The plain member, person 3, isn't listed. The owner's row shows the title of their own in
  // place of the usual word.
  await vi.waitFor(() =>
    expect($$('.page:last-child [data-id] small').map(words)).toEqual([
      'Директор · нажмите, чтобы изменить',
      'Администратор',
      'Бот · Администратор',
    ]),
  );
  // Three rows but two buttons, as the owner's row has none.
  expect($$('[data-act="remove"]', top())).toHaveLength(2);
  await choose('Человек 1');
  await press('Владелец');
  await press('Сохранить');
  const saved = await service.next('POST /api/chats/7/my-title');
  // Choosing the plain word "Владелец" saves an empty title, not that word.
  expect(saved.body).toEqual({ title: '' });
  saved.answer({ ok: true });
  await toasted('Должность сохранена');

  await press('Добавить администратора');
  // Person 3 is the only one in `members` who isn't an administrator or the owner yet.
  await vi.waitFor(() => expect($$('.sheet .item .name').map(words)).toEqual(['Человек 3']));
  closeAllPages();
  // From here person 2 is the viewer, so the same list is seen by an administrator without the
  // right to appoint.
  state.me = { id: 2, name: 'Я' };
  await manage({ role: 'admin', my_rights: { add_admins: 0 } });
  await press('Администраторы');
  await shown(() => $('.page:last-child [data-id]'));
  // An administrator without the right to appoint others can still resign.
  expect($$('[data-act="remove"]', top()).map(({ title }) => title)).toEqual(['Сложить права']);
  expect($('[data-act="add"]', top())).toBeNull();
});

// The choices stand in the order of the sheet and are compared by their beginnings. An
// administrator gets none for a fellow administrator, even with the right to appoint. A
// `muted_until` that has passed counts as no restriction, so that case offers to silence the
// member again.
test.each<[what: string, chat: Partial<Chat>, member: Partial<ChatMember>, choices: string[]]>([
  ['the owner of a group with a member', {}, {}, ['Назначить админом', 'Выдать роль', 'Запретить писать', 'Удалить', 'Заблокировать']],
  [
    'the owner of a server with a silent administrator',
    {
      server: true,
      roles: [
        { id: 5, name: 'Юнга' },
        { id: 6, name: 'Кок' },
      ],
    },
    { role: 'admin', role_ids: [6, 5], muted_until: Date.now() + 60_000 },
    ['Права администратора', 'РолиЮнга, Кок', 'Ник на сервереНе задан', 'Снять ограничения', 'Удалить', 'Заблокировать'],
  ],
  ['the owner of a channel with a subscriber', { type: 'channel' }, {}, ['Назначить админом', 'Выдать роль', 'Удалить', 'Заблокировать']],
  ['an administrator with another one', { role: 'admin', my_rights: { add_admins: 1 } }, { role: 'admin' }, []],
  [
    'an administrator with somebody who may write again',
    { role: 'admin' },
    { muted_until: Date.now() - 1 },
    ['Запретить писать', 'Удалить', 'Заблокировать'],
  ],
])('what %s can do', async (_, chat, member, choices) => {
  members = [person(3, member)];
  await manage(chat);
  await press(chat.type === 'channel' ? 'Подписчики' : 'Участники');
  await choose('Человек 3');
  await shown(() => $('.action'));
  const labels = $$('.action').map(words);
  // The profile comes first in every case, so the table leaves it out.
  expect(labels[0]).toBe('Открыть профиль');
  // A label that begins as expected is replaced by the expected text, so a mismatch shows the real
  // label. One too many stays in the list and one too few shortens it, and either fails the
  // comparison.
  expect(labels.slice(1).map((label, i) => (label.startsWith(choices[i]) ? choices[i] : label))).toEqual(choices);
});

test('a member of a server: several roles at once, and their plain name again', async () => {
  members = [person(3, { role_ids: [5], nick: 'Боцман' })];
  await manage({
    server: true,
    roles: [
      { id: 5, name: 'Юнга' },
      { id: 6, name: 'Кок' },
    ],
  });
  await press('Участники');
  await choose('Человек 3');
  await press('Роли');
  await press('Кок');
  await press('Сохранить');
  const given = await service.next('POST /api/chats/7/members/3/roles');
  // The request holds the whole new set of roles, not just the added one, and in `seen` the roles
  // the member had before the change.
  expect(given.body).toEqual({ role_ids: [5, 6], seen: { role_ids: [5] } });
  given.answer({ ok: true });
  await toasted('Роли сохранены');
  // The sheet has to be gone before the member is tapped again in the list beneath it.
  await vi.waitFor(() => expect($('.sheet')).toBeNull());
  await choose('Человек 3');
  await press('Ник на сервере');
  const name = await shown(() => $<HTMLInputElement>('.modal input'));
  expect(name.value).toBe('Боцман');
  // A name of nothing but spaces is sent as an empty one, which takes the nick away.
  name.value = ' ';
  await press('Готово');
  const renamed = await service.next('POST /api/chats/7/members/3/nick');
  expect(renamed.body).toEqual({ nick: '' });
  renamed.answer({ ok: true });
  await toasted('Ник сохранён');
});

test('the black list: who is on it and why, who can get there, and the way back', async () => {
  // The second ban has neither a user nor who imposed it, so its row has to make do with the
  // general name and the reason.
  bans = [
    { user_id: 8, user: person(8), by: 'Аня', reason: 'Спам' },
    { user_id: 9, reason: 'Спам' },
  ];
  await manage({ role: 'admin' });
  await press('Чёрный список');
  await vi.waitFor(() =>
    expect($$('.page:last-child [data-id]').map(words)).toEqual([
      expect.stringContaining('Человек 8 Заблокировал(а) Аня · Спам'),
      expect.stringContaining('Пользователь Спам'),
    ]),
  );
  await press('Заблокировать участника');
  // The viewer is an administrator here, so the owner and the other administrator are missing from
  // the choice.
  await vi.waitFor(() => expect($$('.sheet .item .name').map(words)).toEqual(['Человек 3']));
  // People who have left are found by name if they have written in the chat.
  const search = $<HTMLInputElement>('.sheet input')!;
  search.value = 'чел';
  search.dispatchEvent(new InputEvent('input', { bubbles: true }));
  // Somebody without a role is a person who has left, and the row has to say so.
  (await service.next('GET /api/chats/7/left')).answer([{ ...person(5), role: undefined }]);
  await vi.waitFor(() => expect($$('.sheet .item').map(words)).toEqual([expect.anything(), expect.stringContaining('уже не здесь')]));
  await choose('Человек 3');
  (await service.next('POST /api/chats/7/ban/3')).answer({ ok: true });
  await toasted('Заблокирован(а)');

  // Emptied before the ban is lifted, so the reload that follows finds nobody and shows the empty
  // state.
  bans = [];
  await press('Разблокировать');
  // The path is given without a person's id, as the test doesn't depend on which row's button was
  // pressed.
  (await service.next('DELETE /api/chats/7/ban/')).answer({ ok: true });
  await toasted('Разблокирован(а)');
  await vi.waitFor(() => expect(top().textContent).toContain('Список пуст'));
});
