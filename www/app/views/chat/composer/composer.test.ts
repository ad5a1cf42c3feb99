/*
 * Tests the composer through a real `ChatView` in the page, from what stands in the place of the
 * field to drafts, edits, replies, files and bot keyboards. `open` builds the view, `type` plays
 * the user, and `bar` reads the bar above the text. Requests end in a stubbed `fetch`, whose reply
 * a test changes through `answer`. The tests share `view`, the page and the module state, so the
 * clean-up after each one matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat, Message } from '#common/types';
import { bus } from '#core/bus';
import { saveSettings } from '#core/settings';
import { state } from '#core/state';
import { $, h, html } from '#kit/html';
import { push } from '#kit/pages';
import { sendFiles } from '../sending/media';
import { sendSticker, submit } from '../sending/send';
import '../features';
import { ChatView } from '../view';
import { pastedFiles, renderComposer, sendsOn } from './composer';
import { closeBar, followMessage, setEdit, setReply } from './replybar';
import { standing } from './standing';
import { addAttachments } from './tray';

let view: ChatView;
let answer: (path: string, body: unknown) => Response | Promise<Response>;

const message = (id: number, text: string): Message => ({
  id,
  chat_id: 7,
  type: 'text',
  text,
  created_at: 1,
  sender: { id: 2, name: 'Лена' },
});

/**
 * Builds by hand the parts of the page that the composer relies on. The elements must be in place
 * before `renderComposer` looks for them. All chats have the id 7, so opening again finds the same
 * drafts.
 */
function open(chat: Partial<Chat> = {}, topicId?: number): ChatView {
  view = new ChatView({ id: 7, type: 'private', title: 'Лена', member: true, ...chat });
  view.topicId = topicId;
  view.el = h(html`<section class="page"><div class="msgs"><div class="msg-list"></div></div><div class="composer"></div></section>`);
  view.scroller = view.$('.msgs')!;
  view.list = view.$('.msg-list')!;
  view.entry = push(view.el);
  renderComposer(view);
  return view;
}

/**
 * Setting `value` from a script fires no event, so the `input` event that the composer listens to
 * is sent by hand.
 */
function type(text: string): void {
  view.ta!.value = text;
  view.ta!.dispatchEvent(new Event('input'));
}

/**
 * Gives undefined for a hidden bar, which still has its old content. Line breaks of the template
 * shrink to single spaces.
 */
const bar = (): string | undefined => {
  const element = view.$('.c-bar');
  return element?.hidden ? undefined : element?.textContent?.trim().replace(/\s+/g, ' ');
};

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  // By default the server refuses everything. It is a function because the body of a `Response`
  // can be read just once, and each request needs a fresh one.
  answer = () => new Response('{"error":"Слишком часто"}', { status: 429 });
  vi.stubGlobal('fetch', async (path: string, init?: RequestInit) => answer(path, init?.body && JSON.parse(String(init.body))));
});

afterEach(() => {
  // The edit and the files have to go before the view closes: unfinished ones are kept for the
  // next opening of the chat, and the next test opens the same chat.
  view?.writing.endEdit();
  view?.writing.clearFiles();
  view?.entry.close(true);
  state.msgs.clear();
  localStorage.clear();
  vi.unstubAllGlobals();
});

const channel = { type: 'channel', role: 'member' } as const;
const bot = { peer: { id: 5, name: 'Бот', is_bot: true } };

// Several rows set two conditions at once and so fix which one wins: a block comes before a write
// restriction. A price of 0 counts as no price, and a `cant_write` whose `until` has long passed
// no longer holds the user back.
test.each<[chat: Partial<Chat>, stands: string]>([
  [{}, 'field'],
  [{ type: 'group', role: 'member' }, 'field'],
  [{ type: 'group', member: false }, 'join'],
  [{ ...channel, member: false, sub_price: 99 }, 'paid'],
  [{ ...channel, member: false, sub_price: 0 }, 'join'],
  [channel, 'mute'],
  [{ ...channel, role: 'admin' }, 'field'],
  [{ ...channel, role: 'admin', my_perms: { send_messages: 0 } }, 'mute'],
  [{ i_blocked: true, write_restricted: true }, 'blocked'],
  [{ write_restricted: true }, 'restricted'],
  [{ type: 'secret', write_restricted: true }, 'restricted'],
  [{ type: 'group', cant_write: { why: 'Подтвердите почту' } }, 'held'],
  [{ type: 'group', cant_write: { why: 'Ещё рано', until: 1 } }, 'field'],
  [bot, 'start'],
])('%o shows %s', (chat, stands) => {
  const view = new ChatView({ id: 7, type: 'private', title: '', member: true, ...chat });
  view.loaded = true;
  expect(standing(view)).toBe(stands);
});

test('a closed topic is open to admins', () => {
  const view = new ChatView({ id: 7, type: 'group', title: '', member: true, role: 'member' });
  view.topic = { id: 3, closed: true };
  expect(standing(view)).toBe('closed');
  view.chat.role = 'admin';
  expect(standing(view)).toBe('field');
});

// With sending on Enter switched off, a desktop still sends and a touch device doesn't. Code 229
// is what browsers report for a key that an input method is handling, so that Enter belongs to the
// word being composed.
test.each<[press: Partial<KeyboardEvent>, enterSend: boolean, touch: boolean, sends: boolean]>([
  [{}, false, false, true],
  [{}, false, true, false],
  [{}, true, true, true],
  [{ shiftKey: true }, true, false, false],
  [{ isComposing: true }, true, false, false],
  [{ keyCode: 229 }, true, false, false],
  [{ key: 'a' }, true, false, false],
])('Enter %o, sending on Enter %s, touch %s: %s', (press, enterSend, touch, sends) => {
  saveSettings({ enterSend });
  vi.stubGlobal('matchMedia', () => ({ matches: touch }));
  expect(sendsOn({ key: 'Enter', shiftKey: false, isComposing: false, keyCode: 13, ...press })).toBe(sends);
});

test('a picture beside copied text stays out', () => {
  const clipboard = new DataTransfer();
  clipboard.items.add(new File(['x'], 'image.png', { type: 'image/png' }));
  expect(pastedFiles(clipboard)).toHaveLength(1);
  clipboard.setData('text/html', '<b>Смета</b>');
  // Markup alone doesn't keep the picture out. Only once there is plain text to paste is the
  // picture dropped.
  expect(pastedFiles(clipboard)).toHaveLength(1);
  clipboard.setData('text/plain', 'Смета');
  expect(pastedFiles(clipboard)).toHaveLength(0);
});

test('text, caret, focus and bars outlive whatever else stands in the place of the field', () => {
  open();
  setReply(view, message(4, 'Во сколько?'));
  type('В семь');
  // The caret goes into the middle of the text, since writing the value anew would move it to the
  // end and give a redraw away.
  view.ta!.setSelectionRange(2, 2);
  renderComposer(view);
  expect(document.activeElement).toBe(view.ta);
  expect(view.ta!.selectionStart).toBe(2);
  expect(bar()).toBe('Ответ: Лена Во сколько?');

  view.chat.write_restricted = true;
  renderComposer(view);
  // The field itself is gone here, so the text and the reply have to come back from
  // `view.writing`.
  expect(view.ta).toBeNull();
  expect($('.composer-note', view.el)?.checkVisibility()).toBe(true);
  view.chat.write_restricted = false;
  renderComposer(view);
  expect(view.ta!.value).toBe('В семь');
  expect(view.$('.composer-note')).toBeNull();
  expect(bar()).toBe('Ответ: Лена Во сколько?');
});

test('an edit leaves the draft and the reply alone', () => {
  open();
  setReply(view, message(4, 'Во сколько?'));
  type('В се');
  setEdit(view, message(5, 'Старый текст'));
  expect(view.ta!.value).toBe('Старый текст');
  expect(bar()).toBe('Редактирование Старый текст');
  type('Новый текст');
  // A redraw during an edit must not bring back the bar of the reply that waits behind it.
  renderComposer(view);
  expect(bar()).toBe('Редактирование Старый текст');

  view.$('[data-act="unbar"]')!.click();
  expect(view.ta!.value).toBe('В се');
  expect(bar()).toBe('Ответ: Лена Во сколько?');
});

test('whoever looks into another chat finds again what was begun: files, an edit and the draft behind it', async () => {
  open();
  type('В се');
  addAttachments(view, [new File(['x'], 'смета.txt')], { asFile: true });
  // Attachments are added asynchronously. Closing the view earlier would leave no file to keep.
  await vi.waitFor(() => expect(view.writing.files).toHaveLength(1));
  setEdit(view, message(5, 'Старый текст'));
  type('Новый текст');
  // Closing stores the files in memory, while the edit was already saved to local storage by the
  // `input` event. The second `open` brings both back, with the draft still behind the edit.
  view.entry.close(true);
  open();
  expect([view.ta!.value, bar()]).toEqual(['Новый текст', 'Редактирование Старый текст']);
  expect([view.writing.files.length, view.writing.options]).toEqual([1, { asFile: true }]);
  view.$('[data-act="unbar"]')!.click();
  expect(view.ta!.value).toBe('В се');
});

test('the second half of a double tap on the send button neither records nor changes what it records', () => {
  open();
  type('Привет');
  const button = view.$('.composer > .send')!;
  // Events made by a script have no active pointer, for which the real `setPointerCapture` would
  // throw.
  button.setPointerCapture = () => {};
  // The first tap sends the text and empties the field, which turns the same button into the one
  // for recording. The second tap then lands on that one and must do nothing.
  for (let taps = 0; taps < 2; taps++) {
    for (const event of ['pointerdown', 'pointerup']) button.dispatchEvent(new PointerEvent(event, { isPrimary: true }));
    button.click();
  }
  expect(view.ta!.value).toBe('');
  expect([button.ariaLabel, view.writing.recording]).toEqual(['Записать голосовое', null]);
});

test('a text that another tab has sent is not left in the field', () => {
  open();
  const elsewhere = (text: string | null) => {
    if (text === null) localStorage.removeItem('qx_draft_7');
    else localStorage.setItem('qx_draft_7', JSON.stringify(text));
    // Browsers send `storage` events only to other documents, so the change made by another tab
    // has to be announced by hand.
    dispatchEvent(new StorageEvent('storage', { key: 'qx_draft_7' }));
  };
  elsewhere('Привет');
  expect(view.ta!.value).toBe('Привет');
  setEdit(view, message(5, 'Старый текст'));
  // The draft disappears while an edit covers it. The field keeps the edited text, and closing the
  // edit shows that the draft is empty.
  elsewhere(null);
  expect(view.ta!.value).toBe('Старый текст');
  view.$('[data-act="unbar"]')!.click();
  expect(view.ta!.value).toBe('');
});

test('a refused text and a refused edit come back, and nothing that is typed meanwhile is lost', async () => {
  open();
  setReply(view, message(4, 'Во сколько?'));
  type('Привет');
  submit(view);
  expect(view.ta!.value).toBe('');
  expect(bar()).toBeUndefined();
  await vi.waitFor(() => expect(view.ta!.value).toBe('Привет'));
  await vi.waitFor(() => expect(bar()).toBe('Ответ: Лена Во сколько?'));

  // The text that came back is sent again, and another is typed before the refusal arrives. The
  // refused one returns in front of it, on a line of its own.
  submit(view);
  type('Другое');
  await vi.waitFor(() => expect(view.ta!.value).toBe('Привет\nДругое'));

  setEdit(view, message(5, 'Старый текст'));
  type('Новый текст');
  submit(view);
  // Sending the edit uncovers the draft at once. When the refusal comes, the edit opens again with
  // the new text, not with the old one.
  expect(view.ta!.value).toBe('Привет\nДругое');
  await vi.waitFor(() => expect(view.ta!.value).toBe('Новый текст'));
  expect(bar()).toBe('Редактирование Старый текст');
});

test('a text refused after it had waited comes back where one reads, or after the edit', () => {
  open();
  const refuse = (text: string) => bus.emit('outbox:refused', { chatId: 7, text, error: 'Слишком часто' });
  refuse('Привет');
  expect(view.ta!.value).toBe('Привет');
  type('Привет\nТы где?');
  refuse('Ещё одно');
  // The second refused text goes after the first and before what was typed since, so the refused
  // ones stay in their order.
  expect(view.ta!.value).toBe('Привет\nЕщё одно\nТы где?');
  type('');
  setEdit(view, message(5, 'Старый текст'));
  refuse('Пока');
  expect(view.ta!.value).toBe('Старый текст');
  view.$('[data-act="unbar"]')!.click();
  expect(view.ta!.value).toBe('Пока');
});

// The stored edit holds the text it began with (`from`), which allows both changes to be merged:
// one side turned Friday into Saturday, the other added the tent, and the message sent has both.
// Until then the field stays as the user left it.
test('an edit outlives the page, and meets what was changed elsewhere meanwhile', async () => {
  state.msgs.set(7, [message(5, 'Едем в пятницу')]);
  localStorage.setItem(
    'qx_draft_edit_7',
    JSON.stringify({ message: message(5, 'Едем в пятницу'), from: 'Едем в пятницу', text: 'Едем в пятницу, с палаткой' }),
  );
  open();
  await vi.waitFor(() => expect(view.ta!.value).toBe('Едем в пятницу, с палаткой'));
  const changed = message(5, 'Едем в субботу');
  state.msgs.set(7, [changed]);
  followMessage(view, changed);
  expect(view.ta!.value).toBe('Едем в пятницу, с палаткой');
  const sent = new Promise((done) => {
    answer = (_, body) => {
      done(body);
      return new Response('{}');
    };
  });
  submit(view);
  expect(await sent).toEqual({ text: 'Едем в субботу, с палаткой' });
  expect(localStorage.getItem('qx_draft_edit_7')).toBeNull();

  setEdit(view, message(6, 'Привт'));
  // This edit still has the text it began with, so the field simply takes over the new version.
  followMessage(view, message(6, 'Привет'));
  expect(view.ta!.value, 'nobody has touched it').toBe('Привет');
});

test('who only corrects the posts of a channel has the field for that alone', () => {
  open({ ...channel, role: 'admin', my_perms: { send_messages: 0 }, my_rights: { edit_messages: 1 } });
  expect(view.ta).toBeNull();
  // The edit brings in a field that the user otherwise lacks, and closing it takes the field away
  // again.
  setEdit(view, message(5, 'Старый текст'));
  expect(view.ta!.value).toBe('Старый текст');
  expect(view.ta!.checkVisibility()).toBe(true);
  closeBar(view);
  expect(view.ta).toBeNull();
  expect(view.$('.c-instead')?.textContent).toContain('звук');
});

test('a text of a topic that is refused comes back there', () => {
  open({ type: 'group', forum: true }, 3);
  const refuse = (text: string, topic?: number) => bus.emit('outbox:refused', { chatId: 7, topic, text, error: 'Слишком часто' });
  // The refusal without a topic belongs to the chat as a whole, so the view of topic 3 ignores it.
  refuse('Всем');
  refuse('В тему', 3);
  expect(view.ta!.value).toBe('В тему');
});

test('a chat that is open twice has one draft', () => {
  const below = open();
  type('Привет');
  open();
  expect(view.ta!.value).toBe('Привет');
  submit(view);
  view.entry.close(true);
  expect(below.ta!.value).toBe('');
  // The upper view is closed already. Clean-up has to close the lower one, so `view` points to it
  // again.
  view = below;
});

test('the reply goes with the picture, however soon a text follows', async () => {
  open();
  const answered: Record<string, number | undefined> = {};
  bus.on('msg:new', ({ text = '', reply_to }) => void (answered[text] = reply_to?.id), view);
  setReply(view, message(4, 'Где вы?'));
  const sent = sendFiles(view, [new File(['x'], 'a.jpg', { type: 'image/jpeg' })], {}, 'Здесь');
  // The reply is taken before `sendFiles` first waits, so a text sent right after it can't carry
  // the same reply.
  expect(bar()).toBeUndefined();
  type('Ждём');
  submit(view);
  // Whether the upload succeeds doesn't matter here: the messages are noted as they are announced
  // on the bus.
  await sent.catch(() => {});
  expect(answered).toEqual({ Здесь: 4, Ждём: undefined });
});

/** Lets every upload fail with this status. */
function refuseFiles(status: number): void {
  class Refused extends EventTarget {
    /**
     * The right-hand `status` is the parameter of `refuseFiles`, not the field being set.
     */
    status = status;
    responseText = '';
    upload = {};
    onload?: () => void;
    open() {}
    setRequestHeader() {}
    /**
     * Answers at once, with `onload` and not `onerror`: the server was reached and turned the file
     * down.
     */
    send = () => this.onload?.();
  }
  vi.stubGlobal('XMLHttpRequest', Refused);
}

test.each([
  [500, 'Ошибка загрузки'],
  [413, 'Файл слишком большой'],
])('after %i, the file comes back with its caption, the reply and the reason', async (status, reason) => {
  refuseFiles(status);
  open();
  setReply(view, message(4, 'Где вы?'));
  const sent = sendFiles(view, [new File(['x'], 'a.pdf')], { asFile: true }, 'Здесь');
  await expect(sent).rejects.toThrow(reason);
  expect(view.ta!.value).toBe('Здесь');
  expect(bar()).toBe('Ответ: Лена Где вы?');
  await vi.waitFor(() => expect(view.$('.c-files [role="alert"]')?.textContent).toContain(`Не отправлено: ${reason}`));
  expect(view.writing.files).toHaveLength(1);
  view.$('[data-act="clear"]')!.click();
});

test('files that are refused after one has left are not lost: one question is about all', async () => {
  refuseFiles(500);
  open();
  const sent = sendFiles(view, [new File(['x'], 'a.pdf'), new File(['y'], 'b.pdf')], { asFile: true }, 'Здесь');
  // With the conversation closed there is no field for the files to return to, so a dialog has to
  // ask about them.
  view.entry.close(true);
  await expect(sent).rejects.toThrow('Ошибка загрузки');
  const questions = () => [...document.querySelectorAll<HTMLElement>('.modal')];
  const asked = () => expect(questions().map(({ ariaLabel }) => ariaLabel)).toEqual(['Сообщение не отправлено']);
  // The dialog's module loads first.
  await vi.waitFor(asked, { timeout: 10_000 });
  const kept = () => Object.keys(localStorage).filter((key) => key.includes('outbox_'));
  expect(kept()).toHaveLength(2);
  await vi.waitFor(
    () => {
      // The click is repeated at each attempt, 700 ms apart, until neither file is left in the
      // outbox.
      document.querySelector<HTMLElement>('.modal .btn')?.click();
      expect(kept()).toEqual([]);
    },
    { interval: 700, timeout: 10_000 },
  );
});

test('the reply keyboard of a bot comes, sends, closes and goes', async () => {
  const says = (id: number, reply_markup: Message['reply_markup']): void => {
    state.msgs.set(7, [...(state.msgs.get(7) ?? []), { ...message(id, 'Куда?'), sender: bot.peer, reply_markup }]);
    renderComposer(view);
  };
  // A closed keyboard keeps its buttons in the page, so only the visible ones count.
  const keys = () => [...view.el.querySelectorAll<HTMLElement>('.kb')].filter((key) => key.checkVisibility()).map((key) => key.textContent);
  open(bot);
  says(1, { keyboard: [[{ text: 'Лес' }, { text: 'Море' }]], one_time_keyboard: true });
  // An inline keyboard belongs to its own message. Though newer, it doesn't replace the reply
  // keyboard from message 1.
  says(2, { inline_keyboard: [[{ text: 'Карта', url: 'https://example.org' }]] });
  expect(keys()).toEqual(['Лес', 'Море']);

  const sent = vi.fn(() => new Response('{"error":"Слишком часто"}', { status: 429 }));
  answer = sent;
  view.el.querySelectorAll<HTMLElement>('.kb')[1].click();
  // `one_time_keyboard` closes the keyboard after a press without removing it, so the `keys`
  // button can open it again.
  expect(keys()).toEqual([]);
  await vi.waitFor(() => expect(sent).toHaveBeenCalledWith(expect.stringMatching(/messages$/), expect.objectContaining({ text: 'Море' })));
  view.$('[data-act="keys"]')!.click();
  expect(keys()).toEqual(['Лес', 'Море']);

  says(3, { remove_keyboard: true });
  expect(keys()).toEqual([]);
  expect(view.$('[data-act="keys"]')!.checkVisibility()).toBe(false);
});

test('nothing goes into a secret chat in clear, and what could not be encrypted comes back', async () => {
  const sent: unknown[] = [];
  answer = (path, body) => {
    // Drafts of earlier tests go out with a delay.
    if (!path.includes('/drafts/')) sent.push(path, body);
    // An empty object holds no key for the other side, so nothing can be encrypted.
    return new Response('{}');
  };
  open({ type: 'secret', peer: { id: 2, name: 'Лена' } });
  type('Тайна');
  submit(view);
  await vi.waitFor(() => expect(document.querySelector('.toast')?.textContent).toBe('Собеседник ещё не создал ключ шифрования'));
  expect(view.ta!.value).toBe('Тайна');
  type('');
  await sendSticker(view, { emoji: '👋' });
  await expect(sendFiles(view, [new File(['x'], 'a.txt')])).rejects.toThrow('ключ');
  await vi.waitFor(() => expect(view.writing.files).toHaveLength(1));
  // `sent` takes the path and the body of each request in turn, and the set merges repeats. What
  // remains is the path that asks for the key and the undefined body, so no request carried any
  // content.
  expect(new Set(sent)).toEqual(new Set([expect.stringMatching(/users\/2\/key$/), undefined]));
  expect(state.msgs.get(7)).toEqual([]);
});
