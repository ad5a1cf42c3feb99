import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Overwrites, ServerChannel, ServerData, ServerFlags, ServerPerms } from '#common/records/server';
import type { Chat } from '#common/types';
import { service } from '#core/standin';
import { $, $$ } from '#kit/html';
import { closeAllPages, stack } from '#kit/pages';
import { freshApp, press, shown, toasted } from '#kit/testing';
import { fetchServer, type ServerBase } from '../base';
import { categoryTarget, channelTarget, type OverwriteTarget, openOverwrites } from '../channels/overwrites';
import { checkPerms } from './check';
import { editEveryone } from './everyone';
import { moderate } from './moderate';
// Imported here, because loading it on demand takes too long for a test.
import './overwrites';
import { securitySettings } from './security';

const CHAT: Chat = { id: 7, type: 'group', title: 'Маяк', server: true };
const BORIS = { id: 5, name: 'Борис' };
/**
 * Role 99 isn't in the catalogue from `perms`, so it stands for a deleted role, whose entry must
 * survive a save.
 */
const keepers: Overwrites = {
  everyone: { allow: [], deny: ['view_channel'] },
  roles: { 1: { allow: ['view_channel'], deny: [] }, 99: { allow: ['speak'], deny: [] } },
  users: {},
};
/**
 * The order matters: the first four are the rights of a text channel, the last two those for
 * voice.
 */
const CHANNEL_KEYS = ['view_channel', 'read_history', 'send_messages', 'create_polls', 'connect', 'speak'];

/**
 * The roles are given against the order of their positions, so the tests also notice when a page
 * doesn't sort them.
 */
const perms = (more: Partial<ServerPerms> = {}): ServerPerms => ({
  perms: Object.fromEntries(['administrator', 'kick_members', ...CHANNEL_KEYS].map((key) => [key, key.replace('_', ' ')])),
  hints: { view_channel: 'Без этого его нет' },
  groups: [
    ['Полный доступ', ['administrator']],
    ['Люди', ['kick_members']],
    ['Каналы', CHANNEL_KEYS.slice(0, 4)],
    ['Голос', CHANNEL_KEYS.slice(4)],
  ],
  channel_keys: CHANNEL_KEYS,
  roles: [
    { id: 2, name: 'Юнга', position: 2, color: '#30d158' },
    { id: 1, name: 'Смотритель', position: 1, color: '#ff8a1f' },
  ],
  everyone: { kick_members: 0, view_channel: 1 },
  verify_levels: ['а', 'б', 'в', 'г', 'д'],
  verification: 1,
  afk_channel: null,
  afk_timeout: null,
  ...more,
});
/**
 * Only id 0 makes a general channel. The others follow the rights of their category unless
 * `overwrites` is given.
 */
const channel = (id: number, more: Partial<ServerChannel> = {}): ServerChannel => ({
  id,
  title: `канал-${id}`,
  general: !id,
  kind: 'text',
  category: 'Штаб',
  position: id + 1,
  overwrites: null,
  ...more,
});

/**
 * What the service currently answers for the server; `reload` reads it again.
 */
let data: ServerData;
/** A server with the fields that these pages need. */
const server = async (flags: ServerFlags = {}): Promise<ServerBase> => {
  // The flags stay in `data` for the rest of the test, so later calls build on them.
  data = { ...data, ...flags };
  const base: ServerBase = {
    chat: CHAT,
    render() {},
    // Refers to `base` itself, so each reload updates the same object that the pages hold.
    reload: async () => void (await fetchServer(base)),
  };
  // Fills in the server's data, which the pages and the menu read.
  await base.reload();
  return base;
};

beforeEach(() => {
  freshApp();
  data = {
    chat: CHAT,
    categories: ['Штаб'],
    channels: [channel(0, { category: null }), channel(1), channel(2, { kind: 'voice' })],
    roles: [],
    category_overwrites: { Штаб: keepers },
    online: 1,
    members_count: 2,
    events: { count: 0, live: null },
    catalog: { listed: false },
  };
  // Answers only reads. Anything else gets undefined and waits until a test picks it up with
  // `service.next`.
  service.always = ({ method, path }) => {
    if (method !== 'GET') return undefined;
    if (path === '/api/servers/7') return data;
    if (path === '/api/servers/7/perms') return perms();
    if (path === '/api/servers/7/members')
      return { groups: [{ title: 'В сети', members: [{ ...BORIS, roles: [] }] }], roles: [], can_manage: true };
    return undefined;
  };
});
afterEach(() => closeAllPages());

const offered = async () => {
  await shown(() => $('.action'));
  // Takes only the first child of each label, which leaves out the smaller text below it.
  return $$('.action .grow').map(({ firstChild }) => firstChild?.textContent?.trim());
};
/**
 * Doesn't wait for the opening itself, but until the rights stand on the topmost page.
 */
const open = async (base: ServerBase, target: OverwriteTarget) => {
  void openOverwrites(base, target);
  await shown(() => $('.page:last-child .rights-tri'));
};
const set = (key: string, value: string) => $(`.rights-what [data-id="${key}"] [data-value="${value}"]`)!.click();
/**
 * The text includes the number of rights set, so a name with two of them ends in 2.
 */
const who = () => $$('.rights-who [data-act="choose"]').map(({ textContent }) => textContent?.trim());

test('each kind of channel has its rights; the general one is no category', async () => {
  const base = await server();
  const [general, text, voice] = data.channels;
  // Text channels lack the two voice rights, voice channels lack polls, and a category has all
  // six, because it holds both kinds.
  const kinds: [OverwriteTarget, string[]][] = [
    [channelTarget(base, general), CHANNEL_KEYS.slice(0, 4)],
    [channelTarget(base, text), CHANNEL_KEYS.slice(0, 4)],
    [channelTarget(base, voice), CHANNEL_KEYS.filter((key) => key !== 'create_polls')],
    [categoryTarget(base, 'Штаб'), CHANNEL_KEYS],
  ];
  for (const [target, keys] of kinds) {
    await open(base, target);
    expect($$('.rights-what .item').map(({ dataset }) => dataset.id)).toEqual(keys);
    // Only a channel inside a category can follow one. The general channel has none, and a
    // category can't follow itself.
    expect(!!$('.rights-who [data-act="follow"]')).toBe(!!target.category);
    closeAllPages();
  }
});

test('what the user may not do themselves stands there, and can be neither given nor taken', async () => {
  // Keeps the earlier function, which the new one calls for all other requests.
  const always = service.always;
  // Leaves out `administrator` too, but neither page shows that right, so only `send_messages` is
  // expected to be disabled.
  const own = ['kick_members', ...CHANNEL_KEYS].filter((key) => key !== 'send_messages');
  service.always = (request) => (request.path.endsWith('/perms') ? { ...perms(), own } : always(request));
  const base = await server();
  await open(base, channelTarget(base, data.channels[1]));
  // A row has several buttons that can be disabled, so the set reduces them to one key each.
  const disabled = () => [
    ...new Set($$<HTMLButtonElement>('.right-lists :disabled').map((key) => key.closest<HTMLElement>('.item')!.dataset.id)),
  ];
  expect(disabled()).toEqual(['send_messages']);
  expect($('.rights-what')!.textContent).toContain('Серые пункты недоступны');
  closeAllPages();
  void editEveryone(CHAT);
  await shown(() => $('[role="switch"]'));
  expect(disabled()).toEqual(['send_messages']);
});

test('a channel that followed its category keeps its rights with a save, and shows what was saved when it opens again', async () => {
  const base = await server();
  await open(base, channelTarget(base, data.channels[1]));
  // Channel 1 has no rights of its own and shows those of its category. Role 99 has an entry
  // there, but isn't listed.
  expect(who()).toEqual(['👥 Все участники1', 'Смотритель1']);
  // Allowing and then denying ends where it began. With `send_messages` allowed, everyone has one
  // right in each list, which makes 2.
  set('view_channel', 'allow');
  set('view_channel', 'deny');
  set('send_messages', 'allow');
  expect(who()[0]).toBe('👥 Все участники2');
  await press('Роль или участник');
  // The other role has an entry already, so only this one is offered.
  expect(await offered()).toEqual(['Юнга', 'Участник…']);
  await press('Участник…');
  await press('Борис');
  await shown(() => who().find((one) => one?.endsWith('Борис')));
  set('read_history', 'deny');
  await press('Сохранить');
  const saved = await service.next('PATCH /api/servers/7/channels/1');
  // The entry of a deleted role is sent back unchanged.
  const overwrites = {
    everyone: { allow: ['send_messages'], deny: ['view_channel'] },
    roles: keepers.roles,
    users: { 5: { allow: [], deny: ['read_history'] } },
  };
  // `seen` holds the category's rights that the page started with, although the channel itself had
  // none.
  expect(saved.body).toEqual({ overwrites, seen: { overwrites: keepers } });
  saved.answer({ error: 'Нельзя' }, 403);
  await toasted('Нельзя');
  // After the refusal all three entries are still there, and a second save can send them.
  expect(who()).toHaveLength(3);
  await press('Сохранить');
  const again = await service.next('PATCH');
  // Must change before the answer, because the page reloads the server right after it.
  data = { ...data, channels: [data.channels[0], channel(1, { overwrites })] };
  again.answer({ ok: true });
  // The page closes only once that reload is done.
  await vi.waitFor(() => expect(stack).toHaveLength(0));

  // The caller passes the channel's old record.
  await open(base, channelTarget(base, channel(1)));
  // The record passed in is old, so the category's rights may show first. The wait lasts until the
  // page has fetched what was saved.
  await vi.waitFor(() => expect(who()).toEqual(['👥 Все участники2', 'Смотритель1', expect.stringMatching(/Борис1$/)]));
  await press('Как в категории');
  await press('Синхронизировать');
  const followed = await service.next('PATCH');
  // Here `seen` is what the page has fetched, not what it was opened with.
  expect(followed.body).toEqual({ overwrites: null, seen: { overwrites } });
  data = { ...data, channels: [channel(1)] };
  followed.answer({ ok: true });
  await vi.waitFor(() => expect(stack).toHaveLength(0));
  // Without rights of its own, the channel is back to those of its category.
  expect(channelTarget(base, channel(1)).overwrites).toEqual(keepers);
});

test('what everybody may: each change goes out once, as often as one likes', async () => {
  const onDone = vi.fn();
  void editEveryone(CHAT, onDone);
  await shown(() => $('.right-lists'));
  // The group with `administrator` is missing, as that right can't be given to everyone here.
  expect($$('.right-lists > .section').map(({ textContent }) => textContent)).toEqual(['Люди', 'Каналы', 'Голос']);
  for (const [key, given] of [
    ['speak', 1],
    ['view_channel', 0],
  ] as const) {
    $(`[data-id="${key}"]`)!.click();
    await press('Сохранить');
    const saved = await service.next('POST /api/servers/7/everyone');
    // The second round must send `view_channel` alone: `speak` was saved in the first and no
    // longer counts as changed.
    expect(saved.body).toEqual({ perms: { [key]: given } });
    saved.answer({ ok: true });
    await vi.waitFor(() => expect($('.rights-foot .busy')).toBeNull());
  }
  // Two saves call `onDone` twice, and the page is still open.
  expect([onDone.mock.calls.length, stack.length]).toEqual([2, 1]);
});

test('security keeps what was stored, offered or not', async () => {
  // The inactive channel is one that this manager can't see.
  const known = perms({ afk_channel: 31, afk_timeout: 45 });
  const { always } = service;
  service.always = (request) => (request.path.endsWith('/perms') ? known : always(request));
  void securitySettings(await server());
  // The stored level 1 must be chosen before another is pressed.
  await shown(() => $('[role="radio"][aria-checked="true"][data-value="1"]'));
  await press('Высокий');
  await press('Сохранить');
  const saved = await service.next('POST /api/servers/7/settings');
  // Only the level goes out. If the inactive channel or its timeout were sent along, a value that
  // the page can't offer might be overwritten.
  expect(saved.body).toEqual({ verification: 3 });
  saved.answer(CHAT);
  await toasted('Сохранено');
});

test('a check of the whole server names no channel, one of the general channel names 0', async () => {
  const base = await server();
  // The id 0 must not be taken for a missing one, so the two queries differ only in `topic=0`.
  for (const [where, query, topic] of [
    ['Сервер целиком', '?user=5', null],
    ['канал-0', '?user=5&topic=0', { title: 'канал-0' }],
  ] as const) {
    void checkPerms(base, BORIS);
    await press(where);
    const asked = await service.next('GET /api/servers/7/check');
    expect(asked.path).toBe(`/api/servers/7/check${query}`);
    asked.answer({ perms: { administrator: false, view_channel: true }, topic });
    await shown(() => $('.right-given'));
    expect($$('.sheet-head h2').at(-1)!.textContent).toBe(topic ? 'Борис · канал-0' : 'Борис');
    // The catalogue has eight rights. One is given; the false one and the six that the answer
    // doesn't name make seven missing.
    expect([$$('.right-given').length, $$('.right-missing').length]).toEqual([1, 7]);
    await press('Закрыть');
    // The sheet must be gone before the next round, which would otherwise find the old one.
    await vi.waitFor(() => expect($('.sheet')).toBeNull());
  }
});

test('what keeps order: by the rights of the user, and by where the member is', async () => {
  // The member sits in voice channel 2, which unlocks the voice actions.
  const talking = channel(2, { kind: 'voice', voice: { count: 1, participants: [BORIS] } });
  const everything = { can_timeout: true, can_ban: true, can_mute: true, can_deafen: true, can_move: true, can_kick: true };
  // The right to ban alone brings both timeout entries, but no voice action. With every right but
  // no voice channel, the voice entries are missing. Without the rights to ban and to give
  // timeouts, the voice entries and the kick remain.
  const cases: [ServerFlags, ServerChannel[], string[]][] = [
    [{ can_ban: true }, [talking], ['Тайм-аут', 'Снять тайм-аут', 'Забанить']],
    [everything, [], ['Тайм-аут', 'Снять тайм-аут', 'Выгнать с сервера', 'Забанить']],
    [
      { ...everything, can_timeout: false, can_ban: false },
      [talking],
      ['Выключить микрофон', 'Отключить звук', 'Переместить / отключить из голосового', 'Выгнать с сервера'],
    ],
  ];
  for (const [flags, channels, labels] of cases) {
    // Set before `server` runs, whose reload hands these channels to the menu.
    data.channels = channels;
    const done = moderate(await server(flags), BORIS);
    expect(await offered()).toEqual(labels);
    // Closing the menu without a choice must still let `moderate` end.
    await press('Закрыть');
    await done;
    await vi.waitFor(() => expect($('.sheet')).toBeNull());
  }

  // `data` still has the voice channel from the last case, so the voice actions are offered here.
  const base = await server(everything);
  const path = '/api/chats/7';
  // Each entry has the buttons to press, the request expected, its body and the toast. An empty
  // request means that none may go out. Cancelling the reason still gives the timeout with an
  // empty one, whereas cancelling a ban sends nothing.
  const done: [presses: string[], request: string, body: object | undefined, words: string][] = [
    [['Тайм-аут', '1 неделя', 'Отмена'], `POST ${path}/mute/5`, { minutes: 10_080, reason: '' }, 'Тайм-аут выдан'],
    [['Снять тайм-аут'], `POST ${path}/mute/5`, { minutes: 0 }, 'Тайм-аут снят'],
    [['Выключить микрофон'], 'POST /api/servers/7/voice/2/mod', { user_id: 5, action: 'mute' }, 'Микрофон выключен'],
    [['Выгнать', 'Выгнать'], `DELETE ${path}/members/5`, undefined, 'Участник выгнан'],
    // The user cancels.
    [['Забанить', 'Отмена'], '', undefined, ''],
    [['Забанить', 'Готово'], `POST ${path}/ban/5`, { reason: '' }, 'Участник забанен'],
  ];
  for (const [presses, request, body, words] of done) {
    // Not awaited yet, because it ends only after the presses and the answer below.
    const ended = moderate(base, BORIS);
    for (const label of presses) await press(label);
    if (request) {
      const asked = await service.next(request);
      expect(asked.body).toEqual(body);
      asked.answer({ ok: true });
      await toasted(words);
    }
    await ended;
    // No request may be left waiting, which also proves that the cancelled ban sent none.
    expect(service.open).toEqual([]);
  }
});
