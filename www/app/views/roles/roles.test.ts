/*
 * Runs the role screens against a simulated service whose requests each test takes and answers by
 * hand. This fixes the order of events, so slow, lost and refused answers can be played out
 * exactly. The tests cover reordering, the view of managers and others, creating a role, the
 * rights of administrators and giving a role to a member. Each request for the roles, including a
 * reload after a change, needs its own `rolesCome`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RoleCatalogue, RoleRecord } from '#common/records/roles';
import type { Chat, ChatMember } from '#common/types';
import { service } from '#core/standin';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { freshApp, press, shown, toasted, write } from '#kit/testing';
import { adminEditor } from './admin';
import { rolesPage } from './page';
import { pickRole } from './pick';

const CHAT: Chat = { id: 7, type: 'group', title: 'Маяк' };
/**
 * Holds role 1, so the choice of roles ticks it and offers to take it away. Tests that need a
 * member without a role override `role_id`.
 */
const MEMBER: ChatMember = { id: 5, name: 'Борис', role: 'member', role_id: 1 };

/**
 * An editable role without rights, so a test names only what matters to it.
 */
const role = (id: number, more: Partial<RoleRecord> = {}): RoleRecord => ({
  id,
  name: `Роль ${id}`,
  color: '#ff8a1f',
  icon: null,
  position: id,
  perms: {},
  hoist: false,
  mentionable: true,
  editable: true,
  members: 2,
  ...more,
});
/**
 * The answer for a manager of a group with three roles. `more` replaces whole fields, so a test
 * that passes `my_rights` must list every right it wants.
 */
const catalogue = (more: Partial<RoleCatalogue> = {}): RoleCatalogue => ({
  roles: [role(1), role(2), role(3)],
  role_perms: { administrator: 'Администратор', pin_messages: 'Закреплять', mention_all: 'Звать всех' },
  admin_rights: {
    change_info: 'Менять профиль',
    post_messages: 'Публиковать',
    edit_messages: 'Исправлять',
    manage_calls: 'Звонки',
    manage_nicks: 'Ники',
    add_admins: 'Назначать',
  },
  admin_defaults: { change_info: 1, post_messages: 1, manage_calls: 1, add_admins: 0 },
  my_rights: { change_info: 1, post_messages: 1, manage_calls: 1, add_admins: 1 },
  can_manage: true,
  can_add_admins: true,
  server: false,
  ...more,
});

beforeEach(() => freshApp());
afterEach(() => closeAllPages());

/**
 * Waits for the field, as the sheet may open only after an answer.
 */
const type = async (name: string, value: string) => write(await shown(() => $<HTMLInputElement>(`.sheet [name="${name}"]`)), value);
/**
 * Waits until the roles are requested and answers that one request.
 */
const rolesCome = async (answer = catalogue()) => (await service.next('GET /api/chats/7/roles')).answer(answer);
const order = () => $$('.role-row').map(({ dataset }) => Number(dataset.id));

test('two quick steps of a role on a slow line: the last order is asked for and shown; a refused one turns back', async () => {
  const onChange = vi.fn();
  rolesPage(CHAT, onChange);
  await rolesCome();
  await shown(() => $('.role-row'));
  // Looks the button up for each press, since every step redraws the list.
  const down = () => $<HTMLElement>('.role-row[data-id="1"] [data-act="down"]')!.click();
  down();
  // Checked without waiting: the new order must be on screen before the service has answered.
  expect(order()).toEqual([2, 1, 3]);
  down();
  expect(order()).toEqual([2, 3, 1]);
  const first = await service.next('POST /api/chats/7/roles/order');
  // No other request is open, so the second step waits until the first has its answer.
  expect([first.body, service.open.length]).toEqual([{ ids: [2, 1, 3] }, 0]);
  first.answer({ ok: true });
  const second = await service.next('POST /api/chats/7/roles/order');
  // Only the second request has the final order, built on the first step.
  expect(second.body).toEqual({ ids: [2, 3, 1] });
  // This answer was requested before the second step, and must not undo it.
  await rolesCome(catalogue({ roles: [role(2), role(1), role(3)] }));
  second.answer({ ok: true });
  await rolesCome(catalogue({ roles: [role(2), role(3), role(1)] }));
  // Both saved steps have called `onChange`.
  await vi.waitFor(() => expect([order(), onChange.mock.calls.length]).toEqual([[2, 3, 1], 2]));

  // A refused move shows the service's message and then fetches the roles again. Role 1 is gone
  // from that answer, so 2 and 3 remain.
  $<HTMLElement>('.role-row[data-id="1"] [data-act="up"]')!.click();
  (await service.next('POST')).answer({ error: 'Роли уже изменились' }, 409);
  await toasted('Роли уже изменились');
  await rolesCome(catalogue({ roles: [role(2), role(3)] }));
  await vi.waitFor(() => expect(order()).toEqual([2, 3]));
});

test('what a manager can do with each role, and what others see', async () => {
  const roles = [
    role(1, { editable: false, perms: { administrator: 1 } }),
    role(2, { perms: { pin_messages: 1 } }),
    role(3, { hoist: true }),
  ];
  // For each row: the small text, the tags, and whether the up and down buttons are enabled. A
  // locked row has no such buttons, hence its empty list.
  const rows = () =>
    $$('.role-row').map((row) => [
      $('small', row)!.textContent,
      $$('.tag', row).map(({ textContent }) => textContent),
      $$<HTMLButtonElement>('.icon-btn', row).map(({ disabled }) => !disabled),
    ]);
  rolesPage(CHAT);
  await rolesCome(catalogue({ roles }));
  await vi.waitFor(() =>
    expect(rows()).toEqual([
      ['Администратор · 2 уч.', ['все права'], []],
      ['Закреплять · 2 уч.', [], [false, true]],
      ['Только значок · 2 уч.', ['отдельно'], [true, false]],
    ]),
  );
  await press('Роль 1');
  await shown(() => $('.sheet'));
  // The locked role still opens for reading, but its rows and the save button are disabled.
  expect($$<HTMLButtonElement>('.sheet :is(.item, .sheet-foot button)').every(({ disabled }) => disabled)).toBe(true);

  closeAllPages();
  rolesPage(CHAT);
  await rolesCome(catalogue({ roles: roles.map((one) => ({ ...one, editable: false })), can_manage: false }));
  await shown(() => $('.role-row'));
  // Without `can_manage` the page offers no act at all, not even opening a role.
  expect($$('.page:last-child [data-act]').map(({ dataset }) => dataset.act)).toEqual([]);
});

test('a new role: its colour, its rights in their groups, and after a lost answer the same role, not a second one', async () => {
  rolesPage(CHAT);
  // `unknown` has no label in `role_perms`, so it must not appear. The two rights that no group
  // lists go under the last heading.
  const role_groups: RoleCatalogue['role_groups'] = [['Полный доступ', ['administrator', 'unknown']]];
  await rolesCome(
    catalogue({ roles: Array.from({ length: 12 }, (_, i) => role(i + 1)), role_groups, hints: { mention_all: 'Каждого' }, server: true }),
  );
  await press('Создать роль');
  expect($$('.sheet .right-lists > .section').map(({ textContent }) => textContent)).toEqual(['Полный доступ', 'Другое']);
  // Both words must match, in any case and despite the leading space. One is in the label of
  // `mention_all`, the other only in its hint, so a single row stays.
  write($<HTMLInputElement>('.sheet [type="search"]')!, ' ВСЕХ каждого');
  expect($$('.sheet .right-lists .item').filter((row) => row.checkVisibility())).toHaveLength(1);
  $('.sheet [data-id="mention_all"]')!.click();
  // The name is still empty, so this press shows an error and sends nothing.
  await press('Создать роль');
  expect($('.sheet .hint.error')!.textContent).toBe('Введите название');
  await type('name', ' Юнга ');
  await type('icon', '⚓');
  expect($('.role-view')!.textContent).toBe('⚓ Юнга');
  await press('Создать роль');
  const first = await service.next('POST /api/chats/7/roles');
  // The colour is the third of the list, as there are twelve roles already. Spaces around the name
  // are gone, and rights that are off are sent as 0.
  expect(first.body).toMatchObject({
    name: 'Юнга',
    icon: '⚓',
    color: '#ff2d92',
    hoist: false,
    mentionable: true,
    perms: { administrator: 0, pin_messages: 0, mention_all: 1 },
  });
  // The answer is lost, so the sheet can't tell whether the role exists. It stays open with an
  // error and can be sent again.
  first.fail();
  await shown(() => !$('.sheet-foot .busy') && $('.sheet .hint.error'));
  await press('Создать роль');
  const second = await service.next('POST /api/chats/7/roles');
  // Compares the whole body, including the key that marks both requests as one creation.
  expect(second.body).toEqual(first.body);
  second.answer({ id: 13 });
  await toasted('Роль создана');
  // Answers the reload that the page starts after a saved change.
  await rolesCome();
});

test('the rights of an administrator: what makes sense there, what the user can give, and what they changed', async () => {
  const onDone = vi.fn();
  void adminEditor(CHAT, { ...MEMBER, role: 'admin', rights: { change_info: 0, add_admins: 1 }, admin_title: 'Боцман' }, onDone);
  await rolesCome(catalogue({ my_rights: { change_info: 1, add_admins: 0 } }));
  await shown(() => $('.sheet [role="checkbox"]'));
  const rows = $$<HTMLButtonElement>('.sheet [role="checkbox"]');
  // Three of the six rights have a row in a group. The user may give only `change_info`, so the
  // other two are disabled, even `add_admins`, which the administrator already has.
  expect(rows.map(({ textContent, disabled }) => [textContent!.trim(), disabled])).toEqual([
    ['Менять профиль', false],
    ['Звонки', true],
    ['Назначать', true],
  ]);
  rows[0].click();
  await press('Сохранить права');
  const saved = await service.next('POST /api/chats/7/admins/5');
  // Only the ticked right is sent. The disabled rights and the unchanged title stay out of the
  // request.
  expect(saved.body).toEqual({ admin: true, rights: { change_info: 1 } });
  saved.answer({ error: 'Нельзя' }, 403);
  await shown(() => $('.sheet .hint.error'));
  // The refused save has left the sheet open, so the rights can still be taken away. The second
  // press confirms it.
  await press('Снять права');
  await press('Снять');
  const removed = await service.next('POST /api/chats/7/admins/5');
  // `onDone` must wait for the answer, so it hasn't been called yet.
  expect([removed.body, onDone.mock.calls.length]).toEqual([{ admin: false }, 0]);
  removed.answer({ ok: true });
  await vi.waitFor(() => expect(onDone).toHaveBeenCalled());

  // A channel offers the right to publish, which a group doesn't, and leaves out calls.
  void adminEditor({ ...CHAT, type: 'channel' }, MEMBER);
  await rolesCome();
  await shown(() => $$('.sheet [role="checkbox"]').find(({ textContent }) => textContent?.includes('Публиковать')));
  expect($$('.sheet').at(-1)!.textContent).not.toContain('Звонки');
});

test('a new administrator is offered only what the user can give, and gets what is ticked', async () => {
  void adminEditor(CHAT, MEMBER);
  await rolesCome(catalogue({ my_rights: { change_info: 1, manage_calls: 0, add_admins: 1 } }));
  await shown(() => $('.sheet [role="checkbox"]'));
  const ticked = $$('.sheet [role="checkbox"]').map(({ ariaChecked }) => ariaChecked);
  // A right starts ticked if it is on by default and the user has it. Calls are on by default, but
  // the user lacks that right; `add_admins` is the reverse.
  expect(ticked).toEqual(['true', 'false', 'false']);
  await press('Назначить администратором');
  const saved = await service.next('POST /api/chats/7/admins/5');
  expect(saved.body).toMatchObject({ rights: { change_info: 1, manage_calls: 0, add_admins: 0 } });
  saved.answer({ ok: true });
});

test('a member gets a role, loses it, and in a chat without roles the first one is made', async () => {
  const picked = pickRole(CHAT, MEMBER);
  await rolesCome(catalogue({ roles: [role(1), role(2, { perms: { pin_messages: 1, mention_all: 1 } })] }));
  await shown(() => $('.action'));
  // The tick marks the role that the member holds. A role without rights is described as only a
  // badge.
  expect($$('.action').map(({ textContent }) => textContent?.trim())).toEqual([
    'Роль 1 ✓Только значок',
    'Роль 2Закреплять, Звать всех',
    'Снять роль',
    'Новая роль…',
  ]);
  await press('Роль 2');
  const given = await service.next('POST /api/chats/7/members/5/role');
  expect(given.body).toEqual({ role_id: 2 });
  given.answer({ ok: true });
  await picked;
  await toasted('Роль выдана');

  void pickRole(CHAT, { ...MEMBER, role_id: null });
  await rolesCome(catalogue({ roles: [] }));
  // The question about the first role and the button of the editor have the same words, so the
  // text is pressed twice, with the name typed in between.
  await press('Создать роль');
  await type('name', 'Боцман');
  await press('Создать роль');
  (await service.next('POST /api/chats/7/roles')).answer({ id: 4 });
  // After the creation the choice opens again and asks for the roles anew. The member has no role,
  // so there is no entry to take one away.
  await rolesCome(catalogue({ roles: [role(4)] }));
  await vi.waitFor(() =>
    expect($$('.action').map(({ textContent }) => textContent?.trim())).toEqual(['Роль 4Только значок', 'Новая роль…']),
  );
});
