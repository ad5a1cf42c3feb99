/*
 * Runs the forum's list, its rows and the topic editor in a browser. The tests take each request
 * they care about from `service`, answer it themselves, and wait with `until` for the page to
 * follow. Timing matters: an answer is held back where a test needs the user to act before it
 * arrives. The shared setup gives a wide window, so the forum opens as a side panel and its
 * conversations land on `stack`.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page as browser } from 'vitest/browser';
import type { Chat, Message, Topic } from '#common/types';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, closeSide, handleBack, page, stack } from '#kit/pages';
import { editTopic } from './edit';
import { openForum } from './open';
import { topicRow } from './row';

/**
 * Without `topic_id`, the message belongs to the general topic.
 */
const said = (id: number, topic_id?: number): Message => ({
  id,
  topic_id,
  chat_id: 7,
  type: 'text',
  text: `Слова ${id}`,
  created_at: id,
  sender: { id: 2, name: 'Лена Ким' },
});
/**
 * Topic 3 is muted here, which the test of the rows relies on.
 */
const FORUM: Chat = { id: 7, type: 'group', title: 'Дача', member: true, forum: true, members_count: 2, muted_topics: [3] };
const GENERAL: Topic = { id: 0, title: 'Общее', general: true };
/**
 * The general topic isn't the first, so a fallback to it can be told from a fallback to the first
 * topic.
 */
const TOPICS: Topic[] = [{ id: 3, title: 'Баня', last_message: said(30, 3) }, GENERAL, { id: 5, title: 'Грядки' }];

/**
 * The null and the empty object are broken entries: the list has to drop them and show three rows.
 */
const answer = () => ({ topics: [null, {}, ...TOPICS], can_create: false, is_staff: false });

beforeEach(async () => {
  await browser.viewport(1280, 800);
  document.documentElement.dataset.tab = 'chats';
  document.body.innerHTML = '<div id="app"><main class="tabs"></main></div>';
  // A topic remembered by an earlier test would otherwise open by itself in the next.
  localStorage.removeItem('fr_last_7');
  state.me = { id: 1, name: 'Я' };
  state.chats.set(7, FORUM);
  service.open = [];
  service.always = ({ method, path }) => {
    // Requests for topics, for messages around an id and for the chat itself are left to the
    // tests. The others get an empty answer at once.
    if (path.includes('/topics') || /around|chats\/7$/.test(path)) return undefined;
    return method === 'GET' ? [] : {};
  };
});
afterEach(async () => {
  closeSide(true);
  closeAllPages();
  state.chats.clear();
  await browser.viewport(390, 844);
});

/**
 * The names of the open pages from bottom to top; a page without a peer is known by its label. The
 * side panel isn't among them.
 */
const open = (): (string | undefined)[] => stack.map(({ el }) => $('.peer .name', el)?.textContent ?? el.ariaLabel ?? undefined);
const rows = (): string[] => $$('.forum .chat-item .name').map(({ textContent }) => textContent!);

test('the topic that was read last opens beside the list, unless the user has gone elsewhere meanwhile', async () => {
  // Topic 5 is the last of the list, so it can only open because it was remembered.
  localStorage.setItem('fr_last_7', '5');
  openForum(FORUM);
  (await service.next('GET /api/chats/7/topics')).answer(answer());
  await until(() => expect(open()).toEqual(['Грядки']));
  expect(rows()).toEqual(['Баня', 'Общее', 'Грядки']);
  await until(() => expect($('.forum .current .name')?.textContent).toBe('Грядки'));
  // Closing the panel also closes the conversations opened from it.
  closeSide();
  expect(open()).toEqual([]);

  openForum(FORUM);
  const late = await service.next('GET /api/chats/7/topics');
  // Another page opens between the request and its answer, so the list still fills but no topic
  // may open by itself.
  page({ title: 'Другое' });
  late.answer(answer());
  // Waiting for the rows first makes sure that the answer was handled before the pages are
  // checked.
  await until(() => expect(rows()).toHaveLength(3));
  expect(open()).toEqual(['Другое']);
});

test.each<[string, Message[], string]>([
  ['a topic', [said(31, 5)], 'Грядки'],
  ['the general topic', [said(31)], 'Общее'],
  ['none that the service tells', [said(30, 3)], 'Общее'],
])('a message opens where it stands: in %s', async (_, found, title) => {
  openForum(FORUM, { jumpTo: 31 });
  // In the third case the answer holds message 30 instead of 31. Its topic 3 must not be used, so
  // the general topic opens.
  (await service.next('GET /api/chats/7/messages?around=31&limit=1')).answer(found);
  (await service.next('GET /api/chats/7/topics')).answer(answer());
  await until(() => expect(open()).toEqual([title]));
});

test('a list that does not load says so; of a group without topics, its conversation opens', async () => {
  openForum(FORUM);
  (await service.next('GET /api/chats/7/topics')).answer({ error: 'Сервис отдыхает' }, 500);
  await until(() => expect($('.forum .empty')?.textContent).toContain('Сервис отдыхает'));
  $('.forum [data-act="again"]')!.click();
  // Status 400 makes the list fetch the chat's record. That record says `forum: false`, so the
  // list closes and the plain conversation opens.
  (await service.next('GET /api/chats/7/topics')).answer({ error: 'В этой группе нет тем' }, 400);
  (await service.next('GET /api/chats/7')).answer({ ...FORUM, forum: false });
  await until(() => expect(open()).toEqual(['Дача']));
  expect($('.forum:not([inert]).show')).toBeNull();
});

test.each<[Partial<Topic>, Partial<Chat>, string[]]>([
  [{ unread: 1000 }, {}, ['badge', '999+']],
  [{ unread: 2, pinned: true }, { muted: true }, ['badge muted', '2']],
  [{ id: 3, unread: 2 }, {}, ['badge muted', '2']],
  [{ pinned: true }, {}, ['pin']],
  [{ pinned: true, general: true }, {}, []],
])('the end of the row of %o', (topic, chat, end) => {
  // The base is topic 5, which is neither muted nor pinned; each case changes only what it is
  // about.
  document.body.innerHTML = topicRow({ ...FORUM, ...chat }, { ...TOPICS[2], ...topic }, false).toString();
  const mark = $('.line:last-child > :last-child')!;
  // A badge gives its class and text, an icon gives "pin", and the plain preview gives an empty
  // list.
  expect(mark.matches('.badge') ? [mark.className, mark.textContent] : mark.matches('svg') ? ['pin'] : []).toEqual(end);
});

test('a topic needs a name; what the service refuses can be mended, and who goes back has changed nothing', async () => {
  const made = editTopic(FORUM, null, ['🍎', '🍐']);
  const save = $('.sheet .btn.primary')!;
  const title = $<HTMLInputElement>('[name="title"]')!;
  title.value = '   ';
  save.click();
  expect($('.hint.error')?.textContent).toBe('Введите название темы');
  title.value = ' Яблоки ';
  $('[aria-label="Зелёный"]')!.click();
  $('[data-value="🍐"]')!.click();
  expect($('.topic-look')?.textContent).toBe('🍐');
  save.click();
  const refused = await service.next('POST /api/chats/7/topics');
  refused.answer({ error: 'Слишком много тем' }, 400);
  await until(() => expect($('.hint.error')?.textContent).toBe('Слишком много тем'));
  save.click();
  const again = await service.next('POST /api/chats/7/topics');
  // The name arrives trimmed, and the key is that of the refused attempt.
  expect(again.body).toEqual({ title: 'Яблоки', icon: '🍐', color: 6, key: refused.body!.key });
  again.answer({ id: 9, title: 'Яблоки' });
  expect(await made).toMatchObject({ id: 9 });

  const left = editTopic(FORUM, TOPICS[0]);
  handleBack();
  expect(await left).toBeNull();
});
