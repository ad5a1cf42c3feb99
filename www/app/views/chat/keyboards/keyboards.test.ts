import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat, InlineButton, Message } from '#common/types';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$, fill, h, html } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages, push } from '#kit/pages';
import { tap } from '#kit/testing';
import { renderComposer } from '../composer/composer';
import { onListActs } from '../list/acts';
import { rowHtml } from '../list/row';
import { ChatView, openPages } from '../view';
import '../features';
import { keyHtml } from './button';

const bot = { id: 5, name: 'Сверчок', username: 'cricket_bot', is_bot: true };

/** Draws a conversation with one message that has these buttons. */
function open(keys: InlineButton[], message: Partial<Message> = {}, chat: Partial<Chat> = {}): ChatView {
  const view = new ChatView({ id: 7, type: 'private', title: 'Бот', member: true, peer: bot, ...chat });
  const record: Message = {
    id: 3,
    chat_id: 7,
    type: 'text',
    text: 'Что?',
    sender: bot,
    created_at: 0,
    reply_markup: { inline_keyboard: [keys] },
    ...message,
  };
  // Stored under the chat's id, 7, and replaced by each call, so the latest `open` decides which
  // message the handlers can find there.
  state.msgs.set(7, [record]);
  // A bare page with just the places that the list and the composer are drawn into. `el` comes
  // first, because the lookups below search inside it.
  view.el = h(html`<section class="page"><div class="msgs"><div class="msg-list"></div></div><div class="composer"></div></section>`);
  view.scroller = view.$('.msgs')!;
  view.list = view.$('.msg-list')!;
  view.entry = push(view.el);
  openPages.set(7, view);
  renderComposer(view);
  fill(view.list, rowHtml(view, record));
  // Without this the buttons would be drawn but clicks on them would do nothing.
  onListActs(view);
  return view;
}

const buttons = (view: ChatView) => $$('.ikb .kb', view.list);
const toasts = () => $$('.toast').map(({ textContent }) => textContent);

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Анна' };
});

afterEach(() => {
  closePanels();
  closeAllPages();
  openPages.clear();
  // Emptied in place, so a request left unanswered by one test isn't counted or answered in the
  // next.
  service.open.length = 0;
  localStorage.clear();
  vi.restoreAllMocks();
});

// An unknown style, effect or colour is dropped without a trace, and a second colour has no effect
// without a valid first one. An own colour replaces the named style. White has brightness 1, above
// the limit of 0.72, and gets dark letters; #777777 comes to 119 / 255, about 0.47, and gets white
// ones.
test.each<[key: Partial<InlineButton>, looks: string, letters: string]>([
  [{ style: 'danger', effect: 'pulse' }, 'kb danger fx-pulse', ''],
  [{ style: 'ghost" onclick="', effect: 'blink', color: 'red', color2: '#000000' }, 'kb', ''],
  [{ style: 'danger', color: '#FFFFFF' }, 'kb own', '#111'],
  [{ color: '#777777', color2: '#000000' }, 'kb own', '#fff'],
])('%o looks like "%s"', (key, looks, letters) => {
  const button = h(keyHtml({ text: 'Да', icon: '👍', ...key }, html``));
  expect(button.className).toBe(looks);
  // An empty string means that the button has no `--on` at all, as its colours come from the style
  // sheet.
  expect(button.style.getPropertyValue('--on')).toBe(letters);
  expect(button.textContent).toBe('👍 Да');
});

// The link wins over the first button's callback data. The second button has no action. The third
// says `pay`, but its message is a text and no invoice, so the press falls through to the
// callback.
test('a button does the first thing that it has', async () => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  const view = open([
    { text: 'Сайт', url: 'https://example.org', callback_data: 'x' },
    { text: 'Ничего' },
    { text: 'Оплатить', pay: true, callback_data: 'pay' },
  ]);
  for (const button of buttons(view)) button.click();
  expect(opened).toHaveBeenCalledWith('https://example.org', '_blank', 'noopener');
  expect((await service.next('POST /api/messages/3/callback')).body, 'only an invoice can be paid').toMatchObject({ data: 'pay' });
  // Nothing else may be waiting: neither the link nor the empty button sends a request.
  expect(service.open).toEqual([]);
});

// The busy look doesn't block presses: two clicks make two requests, each with a key of its own.
// It goes 600 ms after a request ends, whether that failed or not, so the test has to wait for it.
test('a button that asks its bot is busy until the answer, and takes the next tap all the same', async () => {
  const view = open([{ text: 'Ещё', callback_data: 'more' }]);
  const [button] = buttons(view);
  button.click();
  button.click();
  const requests = [await service.next('POST'), await service.next('POST')];
  expect(button.classList).toContain('busy');
  requests[0].answer({ error: 'Сверчок спит' }, 503);
  await until(() => expect(toasts()).toContain('Сверчок спит'));
  requests[1].answer({});
  await until(() => expect(button.classList).not.toContain('busy'));
});

test('a question to the bot takes the place of what was being written, and gives it back', async () => {
  const view = open([{ text: 'Посоветовать', switch_inline_query: 'a', switch_inline_query_current_chat: '' }]);
  const type = (text: string) => {
    view.ta!.value = text;
    view.ta!.dispatchEvent(new Event('input'));
  };
  type('Недописанное');
  buttons(view)[0].click();
  await until(() => expect(view.ta!.value).toBe('@cricket_bot '));
  // Emptying the field is what brings the unfinished text back.
  type('');
  expect(view.ta!.value).toBe('Недописанное');

  // The sender is still a bot with a username, so the press does reach `askBot`, but in a channel
  // where the user is a plain member. It must not throw there.
  const reader = open([{ text: 'Посоветовать', switch_inline_query: 'a' }], {}, { type: 'channel', role: 'member', peer: null });
  expect(() => buttons(reader)[0].click()).not.toThrow();
});

// Both events come over the bus without a press: an answer can open a link and show a toast or a
// dialog, and a menu event changes the chat's record.
test('what a bot answers is shown, and its menu follows it', async () => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  const view = open([]);
  bus.emit('ws:bot_answer', { url: 'https://example.org', text: 'Готово' });
  expect(opened).toHaveBeenCalledOnce();
  expect(toasts()).toContain('Готово');
  bus.emit('ws:bot_answer', { bot: 'Кофейня', text: 'Точно?', show_alert: true });
  expect($('.modal')!.textContent).toMatch(/Кофейня\s*Точно\?\s*OK/);
  // An invitation that opens without a tap on it ignores the first clicks, which were meant for the bot's buttons.
  bus.emit('ws:bot_answer', { url: 'vantiro://join/abcdef12' });
  (await service.next('GET /api/invite/abcdef12')).answer({ chat: { id: 8, type: 'channel', title: 'Скидки' }, friends: [] });
  const enter = await until(() => expect($('.sheet [data-act="enter"]')).not.toBeNull()).then(() => $('.sheet [data-act="enter"]')!);
  // The tap comes as soon as the sheet is there, so it has to be ignored: the button doesn't turn
  // busy, and no request to join is sent.
  await tap(enter);
  expect([enter.classList.contains('busy'), service.count('POST /api/invite/abcdef12/join')]).toEqual([false, 0]);

  // The peer has no menu yet, so its button starts hidden.
  expect(view.$('.c-menu')!.hidden).toBe(true);
  // `open` doesn't put the chat into `state.chats`, and the test needs it there to see the menu
  // arrive in the stored record as well as in the open view.
  state.chats.set(7, view.chat);
  bus.emit('ws:bot_menu', { bot_id: 5, menu: { type: 'web_app', text: 'Полка', web_app: { url: '/shelf' } } });
  expect(state.chats.get(7)!.peer!.bot_menu?.text).toBe('Полка');
  expect(view.chat.peer!.bot_menu?.text).toBe('Полка');
});
