/*
 * Drives an open private chat in a browser to check the menu of a message, the selection, the
 * deletion dialog, and what becomes of a reply or an edit when its message goes. Before each test,
 * a stubbed `fetch` serves three messages and the chat is opened. The tests then act through keys,
 * clicks and touches, or emit the service's frames on the bus, and read the DOM or the view's
 * state. Afterwards the pages are closed and the chat is reported as removed, since the next test
 * opens the same id again.
 */
import '/www/styles/index.css';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { Chat, Message } from '#common/types';
import { bus } from '#core/bus';
import { addPending, failPending } from '#core/messages/pending';
import { endUpload, trackUpload } from '#core/net/uploadjobs';
import { state } from '#core/state';
import { closeAllPages } from '#kit/pages';
import { setText } from '../composer/field';
import { setEdit } from '../composer/replybar';
import { openChat } from '../open';
import { ChatView, openPages } from '../view';
import { deleteDialog } from './delete';
import { messageChoices } from './menu';
import { startSelect, stopSelect } from './select';

const CHAT = 7;

/**
 * The times follow the ids, one minute apart: message 3 is from 180,000 ms. The sender is user 2
 * while `state.me` is user 1, so these are somebody else's messages unless a test overrides the
 * sender.
 */
const record = (id: number, text: string): Message => ({
  id,
  chat_id: CHAT,
  type: 'text',
  text,
  created_at: id * 60_000,
  sender: { id: 2, name: 'Лена' },
});

/**
 * Passes over an inert menu, so that a menu which is only playing its way out counts as closed.
 */
const menu = () => document.querySelector<HTMLElement>('.msg-menu:not([inert])');
/**
 * The id of the row that holds the focus, as a string; undefined when the focus is outside the
 * rows.
 */
const focused = () => document.activeElement?.closest<HTMLElement>('[data-id]')?.dataset.id;

let view: ChatView;

beforeEach(async () => {
  document.body.innerHTML = '<div id="app"></div>';
  document.documentElement.classList.add('no-anim');
  state.me = { id: 1, name: 'Я' };
  const history = [record(1, 'Первое'), record(2, 'Второе'), record(3, 'Третье')];
  // Each path with "/messages" in it gets the history, the delete check included. An array has no
  // `for_all`, so the deletion dialog takes the answer as "only for me".
  vi.stubGlobal('fetch', async (path: string) => Response.json(path.includes('/messages') ? history : {}));
  const chat: Chat = { id: CHAT, type: 'private', title: 'Лена', member: true, last_message: history.at(-1) };
  state.chats.set(CHAT, chat);
  await openChat(CHAT);
  view = openPages.get(CHAT)!;
  // The tests take rows by id at once, so all three have to be drawn first.
  await vi.waitUntil(() => view.loaded && view.drawn.size === 3);
});

afterEach(() => {
  closeAllPages();
  bus.emit('ws:chat_removed', { chat_id: CHAT });
  vi.unstubAllGlobals();
});

test('the keyboard leads from message to message and into the menu, which gives the focus back', async () => {
  view.ta!.focus();
  // Shift+Tab passes the emoji button.
  await userEvent.keyboard('{Shift>}{Tab}{Tab}{/Shift}');
  expect(focused()).toBe('3');
  // From 3 the focus goes to 2, to 1, stays at 1, and comes down to 2. If the third step wrapped
  // round to the end, the result would differ.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}{ArrowDown}');
  expect(focused()).toBe('2');

  await userEvent.keyboard('{Enter}');
  await vi.waitUntil(menu);
  const at = () => document.activeElement!.textContent;
  await userEvent.keyboard('{ArrowDown}');
  expect(at()).toBe('Ответить');
  // Up from the first action wraps round to the last one.
  await userEvent.keyboard('{ArrowUp}');
  expect(at()).toBe('Удалить');
  // Only one button in each group has a `tabIndex` of 0, so Tab goes from the actions round to the
  // first reaction, and the next Tab returns to the action that was focused last.
  await userEvent.keyboard('{Tab}');
  expect(document.activeElement).toBe(menu()!.querySelector('button'));
  await userEvent.keyboard('{Tab}');
  expect(at(), 'for Tab, reactions and choices are one stop each').toBe('Удалить');
  menu()!.parentElement!.querySelector<HTMLElement>('.backdrop')!.click();
  expect(focused()).toBe('2');
  expect(document.activeElement!.ariaLabel, 'what is read out').toContain('Лена: Второе');

  // The focus stays when the row is replaced.
  bus.emit('ws:message_edit', record(2, 'Второе, исправленное'));
  expect(focused()).toBe('2');
  expect(document.activeElement!.textContent).toContain('исправленное');
});

test('an open menu shows its message as it is by now, and leaves with it', async () => {
  view
    .row(2)!
    .querySelector('.bubble')!
    .dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  await vi.waitUntil(menu);
  bus.emit('ws:message_edit', record(2, 'Исправлено'));
  expect(menu()!.querySelector('.msg-copy')!.textContent).toContain('Исправлено');

  // The menu was opened with the old text. A click looks the message up again, so the reply has to
  // carry the corrected one.
  const reply = [...menu()!.querySelectorAll('button')].find((button) => button.textContent === 'Ответить')!;
  reply.click();
  expect(view.writing.reply?.text).toBe('Исправлено');

  view
    .row(2)!
    .querySelector('.bubble')!
    .dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  await vi.waitUntil(menu);
  // One frame has to end both the menu opened for the second time and the reply begun through the
  // first.
  bus.emit('ws:message_delete', { chat_id: CHAT, id: 2 });
  expect(menu()).toBeNull();
  expect(view.writing.reply).toBeNull();
});

test('a message deleted by others leaves the selection', () => {
  startSelect(view, 1);
  // While the selection is on, a plain click on a row picks it.
  view.row(2)!.click();
  const count = () => view.$('.select-bar b')?.textContent;
  expect(count()).toBe('Выбрано: 2');
  bus.emit('ws:message_delete', { chat_id: CHAT, id: 1 });
  expect(count()).toBe('Выбрано: 1');
  // With its last message gone, the selection ends by itself instead of staying on with a count of
  // 0.
  bus.emit('ws:message_delete', { chat_id: CHAT, id: 2 });
  expect(view.selection.on).toBe(false);
});

test('a message says whether it is picked, as soon as it is and as long as it is', async () => {
  const said = () => document.activeElement!.ariaLabel;
  startSelect(view, 1);
  // The pattern is anchored because "не выбрано" contains "выбрано" too.
  expect(said()).toMatch(/^выбрано/);
  await userEvent.keyboard('{ArrowDown}');
  expect(said()).toMatch(/^не выбрано/);
  await userEvent.keyboard('{Enter}');
  expect(said()).toMatch(/^выбрано/);
  stopSelect(view);
  expect(said()).toMatch(/^Лена/);
});

test('while messages are picked a running upload can be cancelled', () => {
  const { temp } = addPending(CHAT, { type: 'file', media: { name: 'Смета.pdf' } });
  const { signal } = trackUpload(CHAT, temp!, 'Смета.pdf');
  startSelect(view, 1);
  view.pendingRow(temp!)!.querySelector<HTMLElement>('[data-act="cancel"]')!.click();
  expect(signal.aborted).toBe(true);
  // The click on the button must not count as a click on its row, which would change the
  // selection.
  expect(view.selection.size).toBe(1);
  // `afterEach` doesn't touch uploads or pending messages, so the test clears its own.
  endUpload(temp!);
  failPending(CHAT, temp!);
});

test.each<[string, Partial<Message>]>([
  ['Изменить, Переслать', {}],
  ['', { __enc: true }],
  ['', { type: 'image', media: { url: '/uploads/a.jpg', once: true } }],
  ['Изменить', { type: 'image', price: 50 }],
  ['Переслать', { type: 'sticker' }],
  ['Переслать', { sender: { id: 2, name: 'Лена' } }],
])('of changing and passing on, the menu has "%s" for one\'s own message with %o', (offered, fields) => {
  // `fields` is spread last and can replace anything, even the sender, as the last case does to
  // get another person's message.
  const entries = messageChoices(view, { ...record(1, 'Первое'), sender: { id: 1, name: 'Я' }, ...fields }).map(({ label }) => label);
  // Filtering a fixed pair keeps the expected string independent of the order of the menu.
  expect(['Изменить', 'Переслать'].filter((label) => entries.includes(label)).join(', ')).toBe(offered);
});

test.each<[who: string, fields: Partial<Chat>, offered: boolean[]]>([
  ['who posts', { my_perms: { send_messages: 1 } }, [true, false]],
  ['who corrects posts, and writes none', { my_perms: { send_messages: 0 }, my_rights: { edit_messages: 1 } }, [true, true]],
  ['who may do neither any more', { my_perms: { send_messages: 0 }, my_rights: { edit_messages: 0 } }, [false, false]],
])('of the administrators of a channel, %s changes their own posts and those of others: %o', (_, fields, offered) => {
  // The view is never opened: the choices are worked out from its chat alone, without a drawn
  // list.
  const channel = new ChatView({ id: 9, type: 'channel', title: 'Новости', member: true, role: 'admin', ...fields });
  const changes = (sender: number) =>
    messageChoices(channel, { ...record(1, 'Первое'), sender: { id: sender, name: '' } }).some(({ label }) => label === 'Изменить');
  // User 1 is the one signed in, so the pair stands for their own post and then somebody else's.
  expect([changes(1), changes(2)]).toEqual(offered);
});

test('the finger that opened the menu may go on to it: that is no swipe', async () => {
  const target = view.row(2)!.querySelector('.bubble')!;
  const touch = (type: string, clientX: number) => {
    const touches = [new Touch({ identifier: 1, target, clientX, clientY: 100 })];
    // A lifted finger is no longer among the `touches`, so the list is empty for `touchend`.
    target.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches: type === 'touchend' ? [] : touches }));
  };
  touch('touchstart', 200);
  // No `touchend` comes before this, so the menu opens under a finger that is still held down.
  await vi.waitUntil(menu);
  touch('touchmove', 180);
  touch('touchmove', 100);
  touch('touchend', 100);
  expect(view.writing.reply).toBeNull();

  // The same path without the wait is a swipe and starts a reply. This shows that the moves above
  // were long enough, and that only the open menu held them back.
  touch('touchstart', 200);
  touch('touchmove', 180);
  touch('touchmove', 100);
  touch('touchend', 100);
  expect(view.writing.reply?.id).toBe(2);
});

test('whoever asks twice, or has gone on, gets no second question', async () => {
  const questions = () => document.querySelectorAll('.modal').length;
  const messages = state.msgs.get(CHAT)!;
  const first = deleteDialog(view, messages.slice(0, 1));
  const second = deleteDialog(view, messages.slice(0, 1));
  await vi.waitUntil(questions);
  // The second call makes the first one outdated, so it returns without a dialog. Had it opened
  // one, this line would wait forever, as nobody has pressed a button yet.
  await first;
  expect(questions()).toBe(1);
  // Cancelling comes first among the buttons, so this answers the second call's question without
  // deleting anything.
  document.querySelector<HTMLElement>('.modal .btn')!.click();
  await second;

  const late = deleteDialog(view, messages.slice(0, 1));
  // The page closes while the service's answer is still awaited, so the dialog finds its view no
  // longer on top and doesn't open.
  view.entry.close(true);
  await late;
  expect(questions()).toBe(0);
});

// Text that was really changed is kept, on a new line below any draft. An unchanged edit is
// dropped, and only the draft comes back.
test.each([
  ['Второе', '', ''],
  ['Второе и третье', '', 'Второе и третье'],
  ['Второе и третье', 'Черновик', 'Черновик\nВторое и третье'],
  ['Второе', 'Черновик', 'Черновик'],
])('an edit ends with its message: of "%s", with the draft "%s", "%s" is left to be sent', (typed, draft, left) => {
  // The draft has to be in the field before the edit begins, because the edit takes the field over
  // and gives the draft back at its end.
  setText(view, draft);
  setEdit(view, record(2, 'Второе'));
  setText(view, typed);
  bus.emit('ws:message_delete', { chat_id: CHAT, id: 2 });
  expect(view.writing.editing).toBeNull();
  expect(view.ta!.value).toBe(left);
  setText(view, '');
});
