/*
 * Shows notices and mentions and compares the words of the banners that are then in the document.
 * Chats enter the state through `ws:chat` events, which is why the chats module is imported for
 * its effect alone. The state outlives a test, so chats and the open chat are reset after each
 * one, and the page is rebuilt before the next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { bus } from '#core/bus';
import '#core/chats/chats';
import type { Chat, Notice } from '#common/types';
import { state } from '#core/state';
import { showMention, showNotice } from './notices';

/**
 * Gives «title | text» for each banner. `slice(-2)` skips any `b` or `small` inside the picture,
 * which comes before them.
 */
const said = () =>
  [...document.querySelectorAll('.banner')].map((banner) =>
    [...banner.querySelectorAll('b, small')]
      .slice(-2)
      .map((line) => line.textContent)
      .join(' | '),
  );

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
});
// Without this, the row with a still unknown chat would find chat 5 from the row before it.
afterEach(() => {
  state.chats.clear();
  state.openChat = null;
});

/**
 * Months count from 0, so 10 is November.
 */
const until = new Date(2026, 10, 5, 9, 7).getTime();

// Null means that no banner appears. The tags in the reason must stay visible as text, not become
// markup. `constructor` exists on every plain object by inheritance, so a lookup of kinds that
// isn't limited to own keys would find a function there.
test.each<[Notice, string | null]>([
  [{ kind: 'login_code', code: '123456' }, 'Код для входа: 123456 | Попытка входа: устройство. Если это не вы — не сообщайте код!'],
  [{ kind: 'muted', until, reason: '<b>Флуд</b>' }, 'Вы не можете писать в чат | До 5 ноя, 09:07 · <b>Флуд</b>'],
  [{ kind: 'muted', until }, 'Вы не можете писать в чат | До 5 ноя, 09:07'],
  [{ kind: 'auction_sold', name: 'Дракон', amount: 1500.5 }, 'Аукцион завершён | «Дракон» продан, вы получили 1 500,5 ₽'],
  [{ kind: 'giveaway_won', amount: 100, title: 'Маяк' }, 'Вы выиграли в розыгрыше! | +100 ₽ · Маяк'],
  [{ kind: 'sub_expired', title: 'Маяк' }, 'Подписка закончилась | Канал «Маяк» — продлите, чтобы читать дальше'],
  [{ kind: 'outbid', name: 'Дракон' }, null],
  [{ kind: 'constructor' }, null],
])('of %o the user sees "%s"', (notice, text) => {
  showNotice(notice);
  // Formatted amounts may contain non-breaking spaces. Without a banner the list is empty and
  // joins to an empty string, which stands for null.
  expect(said().join().replaceAll('\u00a0', ' ')).toBe(text ?? '');
});

test('a later notice takes the place of the first; a warning waits for an answer', () => {
  showNotice({ kind: 'auction_expired', name: 'Дракон' });
  showNotice({ kind: 'market_sold', name: 'Лис', amount: 5 });
  expect(said()).toEqual([expect.stringContaining('Лис')]);
  showNotice({ kind: 'warning', text: 'Не надо так' });
  expect(document.querySelector('.modal')?.textContent).toMatch(/Предупреждение.*Не надо так.*Понятно/s);
});

const group: Chat = { id: 5, type: 'group', title: 'Поход', mentions: 1 };
const mention = { chat_id: 5, message_id: 9, from: { id: 2, name: 'Лена' }, text: '@ya **иди** сюда', title: 'Поход' };

// The mention is of message 9, so `last_read_id: 9` already counts as read. An unknown chat has no
// mask, and its title comes from the event.
test.each<[what: string, chat: Chat | null, open: number | null, text: string]>([
  ['elsewhere', group, null, 'Лена · Поход | упомянул(а) вас: @ya иди сюда'],
  ['in the open conversation', group, 5, ''],
  ['in a chat that is still unknown', null, null, 'Лена · Поход | упомянул(а) вас: @ya иди сюда'],
  ['in a locked chat', { ...group, locked: true }, null, 'Vantiro | 🔒 Новое сообщение'],
  ['in a hidden chat', { ...group, hidden: true }, null, 'Vantiro | 🔒 Новое сообщение'],
  ['that was read before this part had loaded', { ...group, last_read_id: 9 }, null, ''],
])('a mention %s', (_, chat, open, text) => {
  if (chat) bus.emit('ws:chat', { ...chat });
  state.openChat = open;
  showMention(mention);
  expect(said().join()).toBe(text);
});

// `state.openChat` is null in these rows: «open» in the first one means neither locked nor hidden.
// The prize keeps its own words even in a hidden group; just the group's title is replaced.
test.each<[what: string, of: Partial<Chat>, notice: Partial<Notice>, text: string]>([
  ['a reaction in an open chat', {}, { kind: 'reaction', emoji: '❤️' }, 'Лена | отреагировал(а) ❤️ на сообщение'],
  ['a reaction in a locked chat', { locked: true }, { kind: 'reaction', emoji: '❤️' }, 'Vantiro | 🔒 Новая реакция'],
  ['a comment in a hidden channel', { hidden: true }, { kind: 'comment', text: 'Тсс' }, 'Vantiro | 🔒 Новый комментарий'],
  [
    'a prize in a hidden group',
    { hidden: true },
    { kind: 'giveaway_won', amount: 5, title: 'Поход' },
    'Вы выиграли в розыгрыше! | +5 ₽ · Скрытый чат',
  ],
])('%s', (_, protection, notice, text) => {
  bus.emit('ws:chat', { ...group, ...protection });
  showNotice({ kind: '', chat_id: 5, user: { id: 2, name: 'Лена' }, ...notice });
  expect(said().join().replaceAll('\u00a0', ' ')).toBe(text);
});
