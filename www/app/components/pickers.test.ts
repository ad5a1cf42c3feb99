/*
 * Tests the two pickers through the page itself: rows are tapped, words are typed, and the names
 * shown or the people returned are compared. `serve` replaces `fetch`, while chats are put
 * straight into `state.chats`. Lists load asynchronously, so a test waits for the expected names
 * before it taps one of them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat, User } from '#common/types';
import { ApiError } from '#core/api';
import { state } from '#core/state';
import { $, $$, h, html } from '#kit/html';
import { pickUsers, shareToChats } from './pickers';

beforeEach(() => document.body.append(h(html`<div id="app"></div>`)));
afterEach(() => {
  vi.restoreAllMocks();
  // The chats are shared by the whole module, so those left over would turn up in the next test.
  state.chats.clear();
  $('#app')!.remove();
});

const person = (id: number, name: string): User => ({ id, name, username: `u${id}` }) as User;
const [anna, boris, vera] = [person(1, 'Анна'), person(2, 'Борис'), person(3, 'Вера')];

/** Answers the picker's requests. */
function serve(answers: Record<string, () => unknown>): void {
  // Only the path picks the answer; the query is ignored. The function runs anew for each request,
  // so a test can change its answer midway. A `Response` is passed on as it is, which allows error
  // statuses.
  vi.spyOn(window, 'fetch').mockImplementation(async (address) => {
    const path = new URL(String(address), location.href);
    const answer = await answers[path.pathname]();
    return answer instanceof Response ? answer : Response.json(answer);
  });
}

const names = () => $$('.remote-list .name').map((name) => name.textContent);
/**
 * Finds a row by part of its text and throws if there is none, so wait for the list first.
 */
const tap = (name: string) =>
  $$('.remote-list .item')
    .find((row) => row.textContent!.includes(name))!
    .click();
const search = (text: string) => {
  const field = $<HTMLInputElement>('.search input')!;
  field.value = text;
  field.dispatchEvent(new Event('input'));
};

test('people come back in the order in which they were picked, whatever the list showed meanwhile', async () => {
  serve({ '/api/friends': () => ({ friends: [anna, boris, person(4, 'Глеб')] }), '/api/users/search': () => [vera] });
  const picked = pickUsers({ exclude: [4] });
  await vi.waitFor(() => expect(names()).toEqual(['Анна', 'Борис']));
  // The second tap on Анна takes her out again, which leaves only Борис picked.
  for (const name of ['Анна', 'Борис', 'Анна']) tap(name);
  search('вер');
  await vi.waitFor(() => expect(names()).toEqual(['Вера']));
  tap('Вера');
  search(' ');
  await vi.waitFor(() => expect(names()).toEqual(['Анна', 'Борис']));
  // Вера is picked as well, but isn't among the rows shown now.
  expect($$('[aria-checked="true"]').map((row) => row.dataset.id)).toEqual(['2']);
  tap('Анна');
  expect($('.sheet-foot .btn')!.textContent).toBe('Готово (3)');
  $('.sheet-foot .btn')!.click();
  // Анна was picked again last, so she comes after Вера: 2, 3, 1.
  expect(await picked).toEqual([boris, vera, anna]);
});

test('whoever has no friends yet finds the people they write with', async () => {
  const chat = { id: 70, type: 'private', title: 'Вера', unread: 0 } as Chat;
  // Gives chats 71 and 73. Анна is also a friend, yet must be listed once.
  for (const peer of [anna, vera]) state.chats.set(chat.id + peer.id, { ...chat, id: chat.id + peer.id, peer });
  serve({ '/api/friends': () => ({ friends: [anna] }) });
  void pickUsers({ multiple: false });
  await vi.waitFor(() => expect(names()).toEqual(['Анна', 'Вера']));
});

test('what no bot can take is offered to people alone', async () => {
  // The bot is both a friend and a match for "вер", so both sources have to be filtered.
  const bot = { ...person(5, 'Верный бот'), is_bot: true };
  serve({ '/api/friends': () => ({ friends: [anna, bot] }), '/api/users/search': () => [bot, vera] });
  void pickUsers({ multiple: false, onlyPeople: true });
  await vi.waitFor(() => expect(names()).toEqual(['Анна']));
  search('вер');
  await vi.waitFor(() => expect(names()).toEqual(['Вера']));
});

test('a search that failed says so, and its words are looked for again', async () => {
  let works = false;
  serve({ '/api/friends': () => ({ friends: [anna] }), '/api/users/search': () => (works ? [boris] : new Response('', { status: 500 })) });
  const picked = pickUsers({ multiple: false });
  search('бор');
  await vi.waitFor(() => expect($('[data-act="again"]')).not.toBeNull());
  // The same words now get an answer, without being typed again.
  works = true;
  $('[data-act="again"]')!.click();
  await vi.waitFor(() => expect(names()).toEqual(['Борис']));
  tap('Борис');
  expect(await picked).toEqual([boris]);
});

test('nothing counts as handed over to a chat that is gone', async () => {
  state.chats.set(7, { id: 7, title: 'Дача', type: 'group', member: true } as Chat);
  shareToChats(async ({ id }) => {
    throw new ApiError(`Чата ${id} нет`, 404);
  });
  // The sheet took its list when it opened, so the row can still be tapped. The rejection must
  // show its own message instead of "Отправлено".
  state.chats.clear();
  $('.sheet [data-id="7"]')!.click();
  await vi.waitFor(() => expect($('.toast')?.textContent).toBe('Чата 7 нет'));
});

test('only chats that take plain posts are offered', () => {
  const kinds: Partial<Chat>[] = [
    { type: 'group' },
    { type: 'private', archived: true },
    { type: 'channel', role: 'owner' },
    { type: 'channel', role: 'member' },
    { type: 'private', hidden: true },
    { type: 'secret', secret: true },
    { type: 'group', member: false },
  ];
  // The index serves as the id. Of the seven, 3 is only read, 4 is hidden, 5 is secret and 6 has
  // no membership; being archived doesn't matter.
  kinds.forEach((fields, i) => {
    state.chats.set(i, { id: i, title: `Чат ${i}`, member: true, ...fields } as Chat);
  });
  shareToChats(async () => {});
  expect($$('.sheet .name').map((name) => name.textContent)).toEqual(['Чат 2', 'Чат 1', 'Чат 0']);
});
