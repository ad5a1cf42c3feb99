/*
 * Opens the member list on a minimal server object and plays the service's side by answering each
 * request by hand. The tests check which actions a menu offers for given rights, how an edit of
 * roles copes with a change made elsewhere, and how the list handles many rows and late answers.
 * The helpers open the list and wait for its first rows before a test goes on. Pages are closed
 * after each test, so that no list is left over for the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ServerFlags, ServerMember, ServerMembers } from '#common/records/server';
import type { Chat } from '#common/types';
import { bus } from '#core/bus';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { freshApp, press, shown, toasted, write } from '#kit/testing';
import type { ServerView } from '../page/view';
import { openMembers } from './members';

const CHAT: Chat = { id: 7, type: 'group', title: 'Маяк', member: true, server: true };
const person = (id: number, name: string, more: Partial<ServerMember> = {}): ServerMember => ({
  id,
  name,
  online: true,
  roles: [],
  ...more,
});
const roles = [
  { id: 1, name: 'Смотритель', icon: '🔦', color: '#ff8a1f' },
  { id: 2, name: 'Вахта' },
];
const ANYA = person(1, 'Аня');
const OWNER = person(2, 'Борис', { role: 'owner' });
/**
 * Role 99 is missing from the role list, so the menu must name just «Смотритель». The angle
 * brackets in the activity show that a name is drawn as text and not as markup.
 */
const VERA = person(3, 'Искра', { real_name: 'Вера', roles: [1, 99], role_color: '#ff8a1f', activity: { kind: 'play', name: '<Го>' } });

const answer = (can_manage = false, members = [ANYA, OWNER, VERA]): ServerMembers => ({
  groups: members.length ? [{ title: 'В сети', members }] : [],
  roles,
  can_manage,
});
/**
 * The rights appear twice: in the server's data, and as can_manage in the answer with the members.
 * By default the answer follows the flags, since the menu reads some rights from one and some from
 * the other.
 */
const open = async (flags: ServerFlags, first = answer(!!flags.can_manage)) => {
  const server = { chat: CHAT, data: { ...flags, channels: [] }, render() {}, async reload() {} };
  openMembers(server as unknown as ServerView);
  (await service.next('GET /api/servers/7/members?q=')).answer(first);
  await shown(() => $('.srv-people button.item'));
};

beforeEach(() => {
  freshApp('<main class="tabs"></main>');
  state.me = { id: 1, name: 'Аня' };
});
afterEach(() => closeAllPages());

const row = (name: string) => shown(() => $$('.srv-people .item').find(({ textContent }) => textContent?.includes(name)));

/** The actions in a member's menu, with the names of their roles. */
async function menuOf(name: string): Promise<string[]> {
  (await row(name)).click();
  const menu = await shown(() => $('.sheet .actions'));
  // The first child of an entry is its label. For roles the line below is added too, which gives
  // for example «Роли: Смотритель».
  const words = $$('.action .grow', menu).map(
    (one) => one.firstChild!.textContent! + (one.textContent!.startsWith('Роли') ? `: ${$('small', one)!.textContent}` : ''),
  );
  await press('Закрыть');
  // The sheet must be gone before the next menu opens, or the next search for '.sheet .actions'
  // could find the old one.
  await vi.waitFor(() => expect($('.sheet')).toBeNull());
  return words;
}

const GUESTS = ['Профиль', 'Написать'];
const CHECKS = 'Проверить права';

test.each<[who: string, flags: ServerFlags, menus: string[][]]>([
  ['a member', {}, [['Профиль', 'Изменить ник'], GUESTS, GUESTS]],
  ['who keeps order', { can_kick: true }, [['Профиль', 'Изменить ник'], GUESTS, [...GUESTS, 'Модерация']]],
  // This right has no effect on members who aren't in a voice channel.
  ['who moves people between voice channels', { can_move: true, can_mute: true }, [['Профиль', 'Изменить ник'], GUESTS, GUESTS]],
  [
    'a manager',
    { can_manage: true, can_nicks: true, can_ban: true },
    [
      ['Профиль', 'Роли: Нет ролей', 'Изменить ник', CHECKS],
      [...GUESTS, 'Роли: Нет ролей', 'Изменить ник', CHECKS],
      [...GUESTS, 'Роли: Смотритель', 'Изменить ник', 'Модерация', CHECKS],
    ],
  ],
])('what %s can do with themselves, the owner and another', async (_, flags, menus) => {
  await open(flags);
  expect((await row('Искра')).textContent).toContain('🎮 Играет в <Го>');
  const offered: string[][] = [];
  // The order matches the three menus of each case: oneself, the owner, another member.
  for (const name of ['Аня', 'Борис', 'Искра']) offered.push(await menuOf(name));
  expect(offered).toEqual(menus);
  expect(!!$('[data-roles]')).toBe(!!flags.can_manage);
});

test('roles that the user may not give or take stay with their member', async () => {
  await open({ can_manage: true });
  (await row('Искра')).click();
  // The label and the line below it are joined without a space in the text of the button.
  await press('РолиСмотритель');
  const all = [
    { ...roles[0], editable: false },
    { ...roles[1], editable: true },
  ];
  (await service.next('GET /api/chats/7/roles')).answer({ roles: all });
  await shown(() => $('.sheet [data-act="role"]'));
  const boxes = $$<HTMLButtonElement>('.sheet [data-act="role"]');
  expect(boxes.map(({ disabled, ariaChecked }) => [disabled, ariaChecked])).toEqual([
    [true, 'true'],
    [false, 'false'],
  ]);
  boxes[1].click();
  // Another manager removes the other role meanwhile.
  bus.emit('ws:server:kept', { chat_id: 7 });
  // The event makes the open sheet ask for the member again. Role 1 is gone from this answer, so
  // its box must clear although the user can't change it, while the user's own tick on role 2
  // stays.
  (await service.next('GET /api/servers/7/members')).answer(answer(true, [{ ...VERA, roles: [99] }]));
  await shown(() => boxes[0].ariaChecked === 'false');
  await press('Сохранить');
  const saved = await service.next('POST /api/chats/7/members/3/roles');
  // role_ids is the new choice, and seen is what the member held when last loaded. Role 99 is in
  // neither, as the catalogue doesn't know it.
  expect(saved.body).toEqual({ role_ids: [2], seen: { role_ids: [] } });
  saved.answer({ error: 'Не вышло' }, 403);
  await toasted('Не вышло');
  // A refused save leaves the sheet open, so the same choice can be sent again.
  await press('Сохранить');
  (await service.next('POST /api/chats/7/members/3/roles')).answer({ ok: true });
  await toasted('Роли сохранены');
  await service.next('GET /api/servers/7/members');
});

test('of 10,000 members only those near the eye are drawn; an earlier search changes nothing', async () => {
  const many = Array.from({ length: 10_000 }, (_, at) => person(at + 10, `Гость ${at}`));
  await open({}, answer(false, many));
  expect($('.srv-people .section')?.textContent).toBe('В сети — 10000');
  // The heading counts the whole group, not just the rows that are drawn.
  expect($$('.srv-people .item').length).toBeLessThan(100);
  const input = $<HTMLInputElement>('.srv-people input')!;
  const search = async (text: string) => {
    write(input, text);
    return service.next(`GET /api/servers/7/members?q=${text}`);
  };
  // The answer to the first search is held back until the second has been drawn, so the two arrive
  // in reverse order.
  const slow = await search('a');
  (await search('b')).answer(answer(false, []));
  await shown(() => $('.empty')?.textContent?.includes('Никого не нашлось'));
  slow.answer(answer());
  // Gives the late answer time to be drawn; without this pause the check could pass before a wrong
  // row had a chance to appear.
  await new Promise((done) => setTimeout(done, 30));
  expect($$('.srv-people .item')).toEqual([]);
});
