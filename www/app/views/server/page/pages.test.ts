/*
 * Drives the menu of a server and its pages for events, the audit log, automoderation and emoji by
 * pressing their buttons, with `service` in place of the network. A test takes each expected
 * request with service.next and answers or fails it by hand, so it can also put answers in an
 * awkward order. The pages get bare objects cast to ServerView, holding just the parts they are
 * expected to use. A fresh app is made before each test, and the pages are closed after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AuditEntry, Automod, ServerEvent, ServerFlags } from '#common/records/server';
import type { Chat } from '#common/types';
import { bus } from '#core/bus';
import { type Asked, service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { choose, freshApp, press, shown, toasted, write } from '#kit/testing';
import { openAudit, openAutomod, openEvents, openServerEmoji } from '../doors';
import { emojiName } from '../emoji';
import { serverMenu } from './menu';
import type { ServerView } from './view';

/**
 * The id is part of the request paths and of the frames in the tests below.
 */
const CHAT: Chat = { id: 7, type: 'group', title: 'Маяк', member: true, server: true };

beforeEach(() => {
  freshApp('<main class="tabs"></main>');
  state.me = { id: 1, name: 'Аня' };
});
afterEach(() => closeAllPages());

// Each row pairs a right with the entries that it alone adds. Their order matters, because whole
// arrays are compared.
test.each<[right: keyof ServerFlags, leads: string[]]>([
  ['can_manage', ['Настройки сервера', 'Безопасность и AFK', 'Правила и приветствие', 'Автомодерация', 'Каталог серверов']],
  ['can_channels', ['Создать канал', 'Создать категорию', 'Каналы и категории']],
  ['can_roles', ['Роли', 'Права всех участников']],
  ['can_audit', ['Журнал действий']],
  ['can_ban', ['Чёрный список']],
])('whoever has only %s finds in the menu what it is for', async (right, leads) => {
  // Opens the menu with the given flags, reads its labels and closes it again. The menu's promise
  // isn't awaited, as it can't settle before the sheet closes.
  const labels = async (flags: ServerFlags) => {
    const data = { ...flags, catalog: {}, roles: [] };
    void serverMenu({ chat: CHAT, data } as unknown as ServerView, () => {});
    await shown(() => $('.sheet .action'));
    // Takes just the first node of the label's element, leaving out whatever else the element
    // holds.
    const found = $$('.sheet .action').map((row) => row.querySelector('b, .grow')?.firstChild?.textContent?.trim());
    await press('Закрыть');
    // The old sheet has to be gone before the next call, which would otherwise read its entries.
    await vi.waitFor(() => expect($('.sheet')).toBeNull());
    return found;
  };
  // What a user without rights sees is subtracted, so only the gain from the right is compared.
  const anybody = await labels({});
  expect((await labels({ [right]: true })).filter((label) => !anybody.includes(label))).toEqual(leads);
});

/**
 * Waits until no request is left without an answer.
 */
const quiet = () => vi.waitFor(() => expect(service.open).toEqual([]));

/**
 * Begins in two and a half hours (9e6 ms). The user isn't going yet, and the channel's id is 0, a
 * falsy value that must not pass for "no channel".
 */
const EVENT: ServerEvent = {
  id: 4,
  title: 'Регата',
  description: '',
  starts_at: Date.now() + 9e6,
  ends_at: null,
  live: false,
  cover: null,
  channel: { id: 0, kind: 'text', title: 'общий' },
  place: '',
  interested: 2,
  going: false,
  mine: true,
};

/**
 * Hands back `reload`, so that a test can count how often the page reloads the server.
 */
function events(): { reload: ReturnType<typeof vi.fn> } {
  const reload = vi.fn();
  const channels = [{ id: 0, title: 'общий', general: true }];
  void openEvents({ chat: CHAT, data: { channels }, reload } as unknown as ServerView);
  return { reload };
}
/**
 * A null and an entry with nothing but an id come along, so the page has to cope with them beside
 * the good event. The event is copied, so that a change to its top-level fields can't reach EVENT.
 */
const answerEvents = async (event = EVENT) =>
  (await service.next('GET /api/servers/7/events')).answer({ events: [null, { id: 9 }, { ...event }], can_create: false });

test('the last of two quick answers to an event wins, whatever its list said before', async () => {
  events();
  // The first load fails, and the retry button has to bring the list.
  (await service.next('GET /api/servers/7/events')).fail();
  await press('Повторить');
  await answerEvents();
  await press('Пойду');
  // The count goes from 2 to 3 before the reply has been answered.
  expect($('.facts')?.textContent).toContain('3 идут');
  const first = await service.next('POST /api/servers/7/events/4/rsvp');
  expect(first.body).toEqual({ going: true });
  // Somebody else has replied, and their list was made before the user's reply.
  bus.emit('ws:server:events', { chat_id: 8 });
  bus.emit('ws:server:events', { chat_id: 7 });
  // This list still says that the user isn't going. The button pressed next belongs to somebody
  // who is, so the page must have kept the pending reply over the list.
  await answerEvents();
  await press('Иду · напомню');
  // The second press came while the first reply was still unanswered.
  first.answer({ ok: true });
  const second = await service.next('POST /api/servers/7/events/4/rsvp');
  expect(second.body).toEqual({ going: false });
  second.answer({ ok: true });
  // The first of these lists knows only the earlier reply: going, 3 people. The next one knows
  // both: not going, 2 people.
  await answerEvents({ ...EVENT, going: true, interested: 3 });
  await answerEvents();
  await quiet();
  expect([$('.facts')?.textContent?.includes('2 идут'), !!$('.acts .primary')]).toEqual([true, true]);
  expect(service.count('GET /api/servers/7/events')).toBeGreaterThan(3);
});

test('an event keeps its place in the general channel, and needs a beginning', async () => {
  const { reload } = events();
  await answerEvents();
  await press('Ещё');
  await press('Изменить');
  const start = await shown(() => $<HTMLInputElement>('[name="starts_at"]'));
  // Kept so that it can be put back below, which leaves the time out of the changes.
  const { value } = start;
  start.value = '';
  await press('Сохранить');
  expect(await shown(() => $('.hint.error'))).toHaveProperty('textContent', 'Укажите время начала');
  // The form finds the missing time by itself, without sending anything.
  expect(service.open).toEqual([]);
  start.value = value;
  const channel = $<HTMLSelectElement>('[name="topic_id"]')!;
  // Id 0 must select the general channel; the empty option stands for no channel and goes out as
  // null.
  expect(channel.value).toBe('0');
  channel.value = '';
  await press('Сохранить');
  const asked = await service.next('PATCH /api/servers/7/events/4');
  // Only the changed field is sent, since the time is again what it was.
  expect(asked.body).toEqual({ topic_id: null });
  asked.answer(EVENT);
  await toasted('Сохранено');
  await answerEvents();
  // Saving refreshes both the list of events and the server behind it, the latter exactly once.
  expect(reload).toHaveBeenCalledOnce();
});

/**
 * Builds a complete entry, in which `more` replaces any of the defaults.
 */
const entry = (id: number, more: Partial<AuditEntry> = {}): AuditEntry => ({
  id,
  action: 'pin',
  text: `дело ${id}`,
  actor: { id: 5, name: 'Борис' },
  target_user: null,
  target: null,
  details: {},
  created_at: Date.now(),
  ...more,
});

test('older entries of the log come page by page; those of another filter stay away', async () => {
  void openAudit(CHAT);
  // Ids run from 200 down to 141, so the next page is asked for with before=141.
  const items = Array.from({ length: 60 }, (_, i) => entry(200 - i));
  (await service.next('GET /api/servers/7/audit?action=')).answer({ items });
  await press('Показать ещё');
  // Each id is lowered by 60, giving 140 to 81; the page after that is asked for with before=81.
  (await service.next('GET /api/servers/7/audit?action=&before=141')).answer({ items: items.map(({ id }) => entry(id - 60)) });
  await vi.waitFor(() => expect($$('.audit-list .item')).toHaveLength(120));
  await press('Показать ещё');
  // Left open on purpose: the filter changes before it is answered, and its 60 entries must then
  // be dropped.
  const late = await service.next('GET /api/servers/7/audit?action=&before=81');
  await press('Автомодерация');
  const about = { target_user: { id: 6, name: 'Вера' }, details: { reason: 'КАПС', text: 'АУ' } };
  // The null and the empty object must be skipped, which leaves a single entry to draw. That one
  // has no actor.
  (await service.next('GET /api/servers/7/audit?action=automod')).answer({
    items: [null, {}, entry(3, { action: 'automod', actor: null, text: 'Остановлено', ...about })],
  });
  late.answer({ items });
  await quiet();
  await vi.waitFor(() => expect($$('.audit-list p').map(({ textContent }) => textContent)).toEqual(['Остановлено · Вера', 'КАПС · «АУ»']));
  // The button is still in the document but hidden: a missing one would give undefined here, not
  // false.
  expect($('[data-act="more"]')?.checkVisibility()).toBe(false);
});

test('what was changed of automoderation goes out, and what it was', async () => {
  // The switches travel as 0 and 1, not as booleans.
  const flags = { enabled: 1, links: 1, invites: 0, caps: 0, spam: 0, notify: 1 } as const;
  const settings: Automod = {
    ...flags,
    words: ['тьфу', 'гад*'],
    link_allow: ['a.example', 'b.example'],
    mentions: 4,
    timeout: 60,
    exempt_roles: [2],
  };
  // Role 2 starts out exempt and role 3 doesn't, so the two presses below swap them.
  void openAutomod(CHAT, [
    { id: 2, name: 'Вахта', color: '#ff0000' },
    { id: 3, name: 'Юнга' },
  ]);
  (await service.next('GET /api/servers/7/automod')).answer(settings);
  await press('Юнга');
  await press('Вахта');
  await press('Ссылки');
  // The list of allowed links is out of sight while links aren't being checked.
  expect($('[name="link_allow"]')?.checkVisibility()).toBe(false);
  write('words', 'тьфу\nгад*\nфу');
  // Another manager saves their changes meanwhile.
  bus.emit('ws:server:kept', { chat_id: 7 });
  // Differs from the first settings in fields the user left alone (caps, mentions) and in fields
  // they edited (words, roles).
  const others = { ...settings, caps: 1, words: ['тьфу'], mentions: 2, exempt_roles: [2, 4] };
  (await service.next('GET /api/servers/7/automod')).answer(others);
  // Once caps is on, the other manager's settings have been drawn.
  await shown(() => $('[data-id="caps"]')?.ariaChecked === 'true');
  const fields = ['words', 'mentions'].map((name) => $<HTMLInputElement>(`[name="${name}"]`)?.value);
  // Edited fields keep the user's values, while the untouched mentions follow the new settings,
  // from 4 to 2.
  expect([...fields, $('[data-id="links"]')?.ariaChecked]).toEqual(['тьфу\nгад*\nфу', '2', 'false']);
  await press('Сохранить');
  const { body, answer } = await service.next('POST /api/servers/7/automod');
  // Holds the earlier value of each field that is sent. For words it is the text the edit began
  // from; for roles it is the newer [2, 4], to which the user's own changes are applied: without 2
  // and with 3, that makes [4, 3]. Caps and mentions are absent, as the user didn't touch them.
  const seen = { links: 1, words: 'тьфу\nгад*', exempt_roles: [2, 4] };
  expect(body).toEqual({ links: 0, words: 'тьфу\nгад*\nфу', exempt_roles: [4, 3], seen });
  answer({ ok: true });
  await toasted('Автомодерация сохранена');
});

// Letters outside Latin stay, while spaces and brackets each become an underscore, without
// merging: " (" gives two. The name is cut at 32 characters.
test.each([
  ['my emoji (1).png', 'my_emoji__1_'],
  ['котик.gif', 'котик'],
  ['.tgs', ''],
  ['', 'emoji'],
  [`${'ж'.repeat(40)}.webp`, 'ж'.repeat(32)],
])('the file "%s" becomes the emoji "%s"', (file, name) => expect(emojiName(file)).toBe(name));

test('of many files twenty become emoji; what one of them fails at stops none, and nothing is added when all fail', async () => {
  // Uploads go through XMLHttpRequest, past `service`, so sending is replaced and succeeds at
  // once. The results are defined on the instance because the prototype has only getters for them.
  const uploads = vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest) {
    Object.defineProperties(this, { status: { value: 200 }, responseText: { value: '{"url":"/uploads/a"}' } });
    this.onload?.(new ProgressEvent('load'));
  });
  // Waits for the button to be enabled, so a new batch can't begin during the last one. Files are
  // named by their index, from 0.png on.
  const bring = async (count: number) => {
    await shown(() => $('[data-act="upload"]:enabled'));
    await press('Загрузить эмодзи');
    await choose(...Array.from({ length: count }, (_, at) => new File(['x'], `${at}.png`)));
  };
  const refuse = (asked: Asked) => asked.answer({ error: 'Файл не подходит' }, 400);
  const set = { items: [{ id: 1, name: '', url: '/uploads/a.png' }], max: 50, can_manage: true };
  void openServerEmoji(CHAT);
  (await service.next('GET /api/servers/7/emoji')).answer(set);
  // An emoji without a name gets a caption all the same.
  expect((await shown(() => $('figcaption'))).textContent).toBe(':emoji:');

  await bring(2);
  for (let i = 0; i < 2; i++) refuse(await service.next('POST /api/servers/7/emoji'));
  (await service.next('GET /api/servers/7/emoji')).answer(set);
  // Both were refused, so the list is fetched again but no success is announced.
  expect($$('.toast').map(({ textContent }) => textContent)).not.toContain('Эмодзи добавлены');

  await bring(25);
  // Of the 25 files only 0 to 19 lead to a request. Number 2 is refused, and the seventeen after
  // it must still come.
  for (let i = 0; i < 20; i++) {
    const asked = await service.next('POST /api/servers/7/emoji');
    expect(asked.body).toMatchObject({ name: String(i), url: '/uploads/a' });
    if (i === 2) refuse(asked);
    else asked.answer({ ok: true });
  }
  await toasted('Эмодзи добавлены');
  (await service.next('GET /api/servers/7/emoji')).answer({ ...set, can_manage: false });
  // With the right gone from the new answer, the controls have to disappear as well.
  await vi.waitFor(() => expect($$('.srv-emojis button, [data-act="upload"]')).toEqual([]));
  // The prototype is shared by everything that runs later in this environment.
  uploads.mockRestore();
});
