/*
 * Checks who may bring bots into a chat, then walks through the dialogs that give a bot its
 * rights. The dialog tests play both sides: they start configureBot without awaiting it, answer
 * each request it makes, and press buttons by their visible text. The answers have to follow the
 * order of the flow, since the sheet appears only once both the roles and the members have
 * arrived.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Chat, RightMap } from '#common/types';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages } from '#kit/pages';
import { press, shown, toasted } from '#kit/testing';
import { configureBot } from './configure';
import { canAddTo } from './words';

const GROUP: Chat = { id: 5, type: 'group', title: 'Дом', role: 'owner' };
const BOT = { id: 9, name: 'Сторож', username: 'guard_bot', is_bot: true };
/**
 * The maps differ on purpose: ban_users is on by default but missing from my own rights, while
 * add_admins is on in both.
 */
const CATALOGUE = {
  admin_rights: { delete_messages: 'Удалять', ban_users: 'Блокировать', post_messages: 'Публиковать', add_admins: 'Назначать' },
  admin_defaults: { delete_messages: 1, ban_users: 1, post_messages: 1, add_admins: 1 },
  my_rights: { delete_messages: 1, ban_users: 0, post_messages: 1, add_admins: 1 },
  can_add_admins: true,
};

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  state.chats.clear();
  service.open = [];
});
afterEach(() => {
  closePanels();
  closeAllPages();
});

// An owner needs no rights but must still be in the chat. An administrator of a group needs
// invite_users, and one of a channel needs add_admins as well.
test.each<[string, Partial<Chat>, RightMap | null, boolean]>([
  ['an owner', { role: 'owner' }, null, true],
  ['an owner who has left', { role: 'owner', member: false }, null, false],
  ['an administrator of a group who invites', { role: 'admin' }, { invite_users: 1 }, true],
  ['one of a channel who invites', { role: 'admin', type: 'channel' }, { invite_users: 1 }, false],
  ['one of a channel who appoints', { role: 'admin', type: 'channel' }, { add_admins: 1 }, false],
  ['one of a channel who does both', { role: 'admin', type: 'channel' }, { invite_users: 1, add_admins: 1 }, true],
  ['a member', { role: 'member' }, { invite_users: 1 }, false],
])('whether bots are brought by %s', (_, chat, my_rights, can) => expect(canAddTo({ ...GROUP, ...chat, my_rights })).toBe(can));

/**
 * Reads the switches as a map from right to state, for example "false off" for one that is off and
 * disabled.
 */
const rights = () =>
  Object.fromEntries(
    $$('.sheet [data-act="flip"]').map((row) => [row.dataset.id, row.ariaChecked + ((row as HTMLButtonElement).disabled ? ' off' : '')]),
  );

test('a bot gets what the user has and gives; what is refused can be sent again', async () => {
  const done: string[] = [];
  void configureBot({ ...GROUP, role: 'admin' }, BOT, () => done.push('once'));
  (await service.next('GET /api/chats/5/roles')).answer(CATALOGUE);
  (await service.next('GET /api/chats/5/members')).answer([{ ...BOT, role: 'member' }]);
  await shown(() => $('.sheet .action'));
  // The bot is already a member, so only the promotion is offered.
  expect($$('.sheet .action')).toHaveLength(1);
  await press('Сделать администратором');
  await shown(() => $('[name="title"]'));
  // ban_users is locked because the user lacks it. add_admins starts off despite its default of 1,
  // but can be switched on.
  expect(rights()).toEqual({ delete_messages: 'true', ban_users: 'false off', add_admins: 'false' });
  $<HTMLInputElement>('[name="title"]')!.value = ' Ночной ';
  await press('Добавить администратором');
  const wrong = await service.next('POST /api/chats/5/bots');
  expect(wrong.body).toEqual({ bot_id: 9, admin: true, title: 'Ночной', rights: { delete_messages: 1, ban_users: 0, add_admins: 0 } });
  wrong.answer({ error: 'Нельзя' }, 403);
  await shown(() => $('.hint.error'));
  // A refusal must leave the form open and the callback uncalled, otherwise the second press below
  // would find no button.
  expect(done).toEqual([]);
  await press('Добавить администратором');
  (await service.next('POST /api/chats/5/bots')).answer({ chat: { ...GROUP, members_count: 4 } });
  await toasted('Сторож добавлен в «Дом»');
  // The store was emptied before the test, so the count of 4 can only come from the answer.
  expect([done, state.chats.get(5)?.members_count]).toEqual([['once'], 4]);
});

test('whoever can do nothing more for a bot is told so', async () => {
  void configureBot({ ...GROUP, role: 'admin' }, BOT);
  (await service.next('GET /api/chats/5/roles')).answer({ ...CATALOGUE, can_add_admins: false });
  (await service.next('GET /api/chats/5/members')).answer([{ ...BOT, role: 'member' }]);
  await toasted('Нет права назначать администраторов');
  expect($('.sheet')).toBeNull();
});
