/*
 * Exercises translation, transcripts and quoting on a real chat page drawn into the test document,
 * with a simulated service behind it. Before each test, chat 7 opens with one text and one
 * recording; afterwards the pages and loaded messages are dropped. Most tests start an action
 * without awaiting it, answer the request that it makes, and then look at the extra block in the
 * message's row.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Message } from '#common/types';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages } from '#kit/pages';
import { openChat } from '../open';
import { type ChatView, openPages } from '../view';
import { targetOf, transcribe, translate } from './ask';
import { pickQuote } from './quote';

let view: ChatView;
const text: Message = { id: 5, chat_id: 7, type: 'text', text: 'Ключ <b>у двери', created_at: 1, sender: { id: 2, name: 'Лена' } };
const voice: Message = { ...text, id: 6, type: 'voice', text: '', media: { url: '/uploads/a', duration: 3 } };

beforeEach(async () => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я', transcribes: true };
  state.chats.set(7, { id: 7, type: 'private', title: 'Лена', member: true, last_message: voice });
  await openChat(7);
  // The chat opens before its messages are answered, so the rows have to be awaited separately
  // below.
  (await service.next('GET /api/chats/7/messages')).answer([text, voice]);
  view = openPages.get(7)!;
  await until(() => expect(view.row(6)).toBeTruthy());
});
afterEach(() => {
  closeAllPages();
  state.msgs.clear();
});

/**
 * Undefined when the row has no extra block, and also when the row itself is missing.
 */
const more = (id: number) => view.row(id)?.querySelector('.m-more')?.textContent;

// Four Latin letters in a row decide: "web" has three, so that text still counts as Russian, while
// "wifi" has four. "123" has no Cyrillic letter and so goes into Russian.
test.each([
  ['Привет', 'en'],
  ['Купи web', 'en'],
  ['Купи wifi', 'ru'],
  ['Guten Tag', 'ru'],
  ['123', 'ru'],
])('"%s" is translated into %s', (words, language) => expect(targetOf(words)).toBe(language));

test('a translation is asked for once, outlives a new drawing of its row, and goes away by its button, an edit or a refusal', async () => {
  const done = translate(view, text);
  expect(more(5)).toBe('Перевод…');
  // The code "xx" has no name in the language table, so it is shown as it is. The tag in the
  // answer must come out as plain text.
  (await service.next('POST /api/translate')).answer({ text: 'The key <i>is', from: 'xx' });
  await done;
  expect(more(5)).toBe('Перевод с xxскрытьThe key <i>is');
  const { bus } = await import('#core/bus');
  // The reaction draws the row again. The translation survives because it is kept by view and
  // message id, outside the row.
  bus.emit('msg:reactions', { chat_id: 7, id: 5, reactions: [] });
  expect(more(5)).toContain('The key');
  $('[data-act="untranslate"]', view.list)!.click();
  await until(() => expect(more(5)).toBeUndefined());

  const refused = translate(view, text);
  (await service.next('POST /api/translate')).answer({ error: 'Не знаю' }, 400);
  await expect(refused).rejects.toThrow('Не знаю');
  expect(more(5)).toBeUndefined();
  expect(service.count('POST /api/translate')).toBe(2);
});

test('what a recording says is asked for once, then hidden and shown again', async () => {
  const now = () => view.message(6)!;
  const done = transcribe(view, now());
  expect($('.m-more .dots', view.row(6)!)).toBeTruthy();
  // The state is already "waits", so this second call returns without a request, which the count
  // at the end confirms.
  void transcribe(view, now());
  (await service.next('POST /api/messages/6/transcribe')).answer({ text: 'Алло' });
  await done;
  expect(more(6)).toBe('Алло');
  await transcribe(view, now());
  expect(more(6)).toBeUndefined();
  await transcribe(view, now());
  expect(more(6)).toBe('Алло');
  expect(service.count('POST /api/messages/6/transcribe')).toBe(1);
});

test('what somebody else had written down shows at the first tap', async () => {
  const { bus } = await import('#core/bus');
  // The transcript arrives without this user's request and without a redraw, so the first tap has
  // to show it, not hide it.
  bus.emit('ws:transcript', { chat_id: 7, id: 6, text: 'Алло' });
  const tap = () => $('[data-act="transcribe"]', view.row(6)!)!.click();
  tap();
  await until(() => expect(more(6)).toBe('Алло'));
  tap();
  await until(() => expect(more(6)).toBeUndefined());
});

test('a quote is what is left of the beginning of a text, or nothing, and no other words', async () => {
  document.documentElement.classList.add('no-anim');
  const ask = async (change: (field: HTMLTextAreaElement) => void) => {
    // The text has 10 + 700 = 710 characters, so the field holds only the first 500.
    const quote = pickQuote({ ...text, text: `Вот часть ${'а'.repeat(700)}` });
    const field = await vi.waitUntil(() => $<HTMLTextAreaElement>('.modal textarea'));
    expect(field.value).toHaveLength(500);
    change(field);
    $$('.modal .btn').at(-1)!.click();
    return quote;
  };
  expect(await ask((field) => (field.value = '  часть '))).toBe('часть');
  expect(await ask((field) => (field.value = '  '))).toBeNull();

  // Not awaited yet: refused words leave the dialog open, and the promise settles only when the
  // first button cancels it.
  const invented = ask((field) => (field.value = 'Беру свои слова назад'));
  await until(() => expect($('.modal [role="alert"]')).not.toBeNull());
  $$('.modal .btn')[0].click();
  expect(await invented).toBeNull();
});
