/*
 * Tests the typing aids through a composer drawn in the page: the formatting bar, the mention
 * suggestions and the results of inline bots. `open` builds a chat view and stores it in `view`,
 * which the other helpers read, so it has to run first in a test. Texts and keys go in as DOM
 * events, requests are answered by hand through `service`, and `until` waits for what appears with
 * a delay.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Chat, ChatMember } from '#common/types';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$, h, html } from '#kit/html';
import { closeAllPages, push } from '#kit/pages';
import { renderComposer } from '../composer/composer';
import { ChatView } from '../view';
import '../features';

const person = (id: number, username: string, name: string): ChatMember => ({ id, username, name });
/**
 * Anna has the id of `state.me`, so she is never suggested. That leaves seven people, one more
 * than the list takes: "@" offers Lena, Leo and guests 4 to 7, but not guest 8.
 */
const members = [
  person(1, 'anna', 'Анна'),
  person(2, 'lena', 'Лена Орлова'),
  person(3, 'leo', 'Лев'),
  ...[4, 5, 6, 7, 8].map((id) => person(id, `guest${id}`, `Гость ${id}`)),
];

let view: ChatView;

function open(chat: Partial<Chat> = {}): HTMLTextAreaElement {
  // The count equals the number of loaded members, so mentions are found without the service
  // unless a test raises it.
  view = new ChatView({ id: 7, type: 'group', title: 'Поход', member: true, role: 'member', members, members_count: 8, ...chat });
  // The element has to exist before the lookups below, which search inside it, and before
  // `renderComposer` fills it.
  view.el = h(html`<section class="page"><div class="msgs"><div class="msg-list"></div></div><div class="composer"></div></section>`);
  view.scroller = view.$('.msgs')!;
  view.list = view.$('.msg-list')!;
  view.entry = push(view.el);
  renderComposer(view);
  view.ta!.focus();
  return view.ta!;
}

/** Replaces the text of the field; a bar marks the caret. */
function type(text: string): void {
  const field = view.ta!;
  field.value = text.replace('|', '');
  const caret = text.includes('|') ? text.indexOf('|') : text.length;
  field.setSelectionRange(caret, caret);
  // Setting `value` from code fires no event, so the listeners of the field need this one.
  field.dispatchEvent(new Event('input', { bubbles: true }));
}

/**
 * Cancelable, as a real key is, so that a handler's `preventDefault` takes effect.
 */
const press = (key: string) => view.ta!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
const list = () => view.$('.type-list')!;
/**
 * Reads the small print of the visible rows: a username for a person, but the description for the
 * row that calls everybody.
 */
const offered = () => $$('.suggestions:not([hidden]) small', view.el).map(({ textContent }) => textContent);

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Анна' };
});

afterEach(() => {
  closeAllPages();
  // Drops requests that were left unanswered, so that `next` in the following test doesn't receive
  // them.
  service.open.length = 0;
  localStorage.clear();
});

test.each<[hint: string, from: string, to: string, selected: string]>([
  ['Жирный', 'ab [cd] ef', 'ab **cd** ef', ''],
  ['Спойлер', '[ab]', '||ab||', ''],
  ['Цитата', '[ab\ncd]', '> ab\n> cd', ''],
  ['Ссылка', 'ab [cd]', 'ab [cd](https://)', 'https://'],
])('%s makes of "%s" "%s"', async (hint, from, to, selected) => {
  const field = open();
  const bar = view.$('.type-bar')!;
  field.value = from.replace(/[[\]]/g, '');
  // The brackets mark the selection and aren't part of the text. Removing "[" shifts the end by
  // one: in "ab [cd] ef" they stand at 3 and 6, so 3 to 5 selects "cd".
  field.setSelectionRange(from.indexOf('['), from.indexOf(']') - 1);
  await until(() => expect(bar.hidden).toBe(false));
  $(`[title="${hint}"]`, bar)!.click();
  expect(field.value).toBe(to);
  expect(view.writing.draft, 'as if it had been typed').toBe(to);
  expect(field.value.slice(field.selectionStart, field.selectionEnd)).toBe(selected);
  field.setSelectionRange(0, 0);
  await until(() => expect(bar.hidden).toBe(true));
});

const all = 'Упомянуть всех участников';

// Covers the caret inside a text, the Russian word for "all", and the two ways to call everybody:
// a group of at most 100, or an administrator in a larger one.
test.each<[typed: string, chat: Partial<Chat>, offers: string[]]>([
  ['@', {}, [all, '@lena', '@leo', '@guest4', '@guest5', '@guest6', '@guest7']],
  ['эй, @ле', {}, ['@lena', '@leo']],
  ['@le| и ты', {}, ['@lena', '@leo']],
  ['@вс', {}, [all]],
  ['@a', { members_count: 500, role: 'admin' }, [all]],
  ['@', { type: 'channel', role: 'owner', members_count: 500 }, [all, '@lena', '@leo', '@guest4', '@guest5', '@guest6', '@guest7']],
])('"%s" in %o offers %o', async (typed, chat, offers) => {
  open(chat);
  // With 500 members and eight loaded, a search may reach the service, which finds nobody here.
  service.always = ({ path }) => (path.includes('/members') ? [] : undefined);
  type(typed);
  await until(() => expect(offered()).toEqual(offers));
  // An at sign right after a letter starts no mention, as in an e-mail address.
  type('a@le');
  await until(() => expect(offered()).toEqual([]));
  service.always = () => undefined;
});

test('on a server, everybody can be called by whoever has the right in the channel, however many there are', async () => {
  open({ members_count: 500 });
  service.always = ({ path }) => (path.includes('/members') ? [] : undefined);
  // Each case sets the size against the right: 500 members would forbid the call to a plain member
  // and 8 would allow it, yet `can_call_all` decides.
  for (const can_call_all of [true, false]) {
    view.topic = { id: 3, can_call_all };
    view.chat.members_count = can_call_all ? 500 : 8;
    type('@a');
    await until(() => expect(offered()).toEqual(can_call_all ? [all] : []));
  }
  service.always = () => undefined;
});

test('the members of a large group are looked for on the service; Enter completes the name and keeps what follows', async () => {
  const field = open({ members_count: 500 });
  // No loaded name contains "зо", so the service has to be asked.
  type('Ура, @зо| приехала');
  const search = await service.next('GET /api/chats/7/members');
  expect(new URLSearchParams(search.path.split('?')[1]).get('q')).toBe('зо');
  search.answer([person(90, 'zoya', 'Зоя')]);
  await until(() => expect(offered()).toEqual(['@zoya']));
  press('Enter');
  expect(field.value).toBe('Ура, @zoya приехала');
  expect(field.selectionStart).toBe('Ура, @zoya '.length);
  expect(offered()).toEqual([]);
});

/**
 * The title also serves as the result's id and as part of `query_id`, which shows later which
 * answer a request was built from.
 */
const found = (title: string, more = {}) => ({
  bot: { id: 5, name: 'Гифки', username: 'gif_bot' },
  results: [{ id: title, type: 'article', title }],
  query_id: `q ${title}`,
  placeholder: 'Что показать?',
  ...more,
});
const titles = () => $$('.item b', list()).map(({ textContent }) => textContent);

test('a bot answers while one types, the latest question counts, and what is picked goes out', async () => {
  const field = open({ type: 'private' });
  type('@gif_bot ');
  const first = await service.next('GET /api/inline');
  expect(list().textContent).toContain('@gif_bot');
  type('@gif_bot кот');
  const second = await service.next('GET /api/inline');
  expect(Object.fromEntries(new URLSearchParams(second.path.split('?')[1]))).toEqual({ bot: 'gif_bot', q: 'кот', chat_id: '7' });
  second.answer(found('Кот', { next_offset: '1' }));
  await until(() => expect(titles()).toEqual(['Кот']));
  // The older question is answered last. If it counted, "Закат" would stand in the list checked
  // below instead of "Кот".
  first.answer(found('Закат'));
  $('[data-act="more"]', list())!.click();
  const more = await service.next('GET /api/inline');
  expect(more.path).toContain('offset=1');
  more.answer(found('Котёнок'));
  await until(() => expect(titles()).toEqual(['Кот', 'Котёнок']));

  $('.item', list())!.click();
  expect([field.value, list().hidden]).toEqual(['', true]);
  const sent = await service.next('POST /api/inline/send');
  // The picked result is from the first page, but `query_id` is that of the page loaded last.
  expect(sent.body).toMatchObject({ query_id: 'q Котёнок', result_id: 'Кот', chat_id: 7 });
  sent.answer({ error: 'Бот ушёл' }, 404);
  await until(() => expect(field.value, 'the question comes back').toBe('@gif_bot кот'));
});

test('a bot that answers nobody here is asked once; what is no question asks nobody', async () => {
  open({ type: 'private' });
  type('@gif_bot ');
  // No results and no words after the name: the one case in which the placeholder is shown.
  (await service.next('GET /api/inline')).answer(found('', { results: [] }));
  await until(() => expect(list().textContent).toContain('Что показать?'));
  type('@Quiet_Bot ');
  (await service.next('GET /api/inline')).answer({ error: 'Нет' }, 404);
  await until(() => expect(list().hidden).toBe(true));
  const asked = service.count('GET /api/inline');
  // Each is refused for its own reason: a bot known to be silent, in another case; a name that
  // isn't at the beginning; a name that doesn't end in "bot"; and no space after the name.
  for (const text of ['@quiet_bot а', 'эй, @gif_bot а', '@somebody а', '@gif_bot']) type(text);
  // A valid question comes last, so that there is a request to wait for before counting.
  type('@gif_bot конец');
  await service.next('GET /api/inline');
  expect(service.count('GET /api/inline')).toBe(asked + 1);
});
