/*
 * Drives the catalogue page and the listing editor through their real DOM, with `service` standing
 * in for the server. A test opens a page, picks up the next request by method and address, answers
 * or fails it, and then checks what is drawn. Requests stay pending until a test answers them,
 * which lets the first test deliver an old answer after a newer one. The app state is shared
 * between tests, so each starts from a fresh app and cleans up the pages and the chat afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CatalogServer } from '#common/records/server';
import { bus } from '#core/bus';
import { removeChat } from '#core/chats/chats';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, closeSide } from '#kit/pages';
import { freshApp, press, shown, toasted, write } from '#kit/testing';
import { openCatalog } from './catalog';
import { editCatalog } from './listing';

/**
 * `more` is spread last, so a test names just the fields it cares about and overrides the
 * defaults.
 */
const found = (id: number, title: string, more: Partial<CatalogServer> = {}): CatalogServer => ({
  id,
  title,
  games: [],
  tags: [],
  online: 1,
  members: 2,
  in_voice: 0,
  joined: false,
  ...more,
});
const answer = (servers: CatalogServer[]) => ({ servers, games: ['Шахматы', 'Го'], topics: ['Кино'] });
const titles = () => $$('.srv-found h3').map(({ textContent }) => textContent?.trim());

beforeEach(() => {
  freshApp('<main class="tabs"></main>');
  state.me = { id: 1, name: 'Аня' };
});
// The join test puts chat 7 into the shared chat store, so it has to be taken out again or it
// would leak into the next test.
afterEach(() => {
  closeAllPages();
  closeSide(true);
  removeChat(7);
});

const type = (text: string) => write($<HTMLInputElement>('.srv-catalog input')!, text);

test('what is asked for last is shown; a game and a topic take each other’s place', async () => {
  openCatalog();
  // The failed first load has to leave a retry button, and the retry is a second request.
  (await service.next('GET /api/server-catalog?q=&game=&tag=')).fail();
  await press('Повторить');
  const six = ['а', 'б', 'в', 'г', 'д', 'е'];
  (await service.next('GET /api/server-catalog')).answer(answer([found(7, 'Маяк', { games: six, tags: six.slice(0, 3) })]));
  await vi.waitFor(() => expect(titles()).toEqual(['Маяк']));
  // Six games and three topics were sent; the card shows the first four games and then the first
  // two topics.
  expect($$('.srv-tags > .tag').map(({ textContent }) => textContent)).toEqual(['а', 'б', 'в', 'г', 'а', 'б']);

  await press('Го');
  // This request is held back unanswered until the newer one has been drawn.
  const slow = await service.next(`GET /api/server-catalog?q=&game=${encodeURIComponent('Го')}&tag=`);
  type('ма');
  type('мая');
  await press('Кино');
  const last = await service.next('GET /api/server-catalog');
  // The topic chip has cleared the game, and the request carries the text typed last although its
  // typing delay had not run out.
  expect(Object.fromEntries(new URL(last.address).searchParams)).toEqual({ q: 'мая', game: '', tag: 'Кино' });
  last.answer(answer([]));
  await shown(() => $('.empty')?.textContent?.includes('Ничего не нашлось'));
  slow.answer(answer([found(8, 'Причал')]));
  // 350 ms outlasts the 300 ms typing delay, so a timer left running would show up as a fifth
  // request. The four are the failed load, the retry, the game and the topic.
  await new Promise((done) => setTimeout(done, 350));
  expect([titles(), service.count('GET /api/server-catalog')]).toEqual([[], 4]);
});

test('one tap joins once and opens the server; a refusal says why', async () => {
  openCatalog();
  (await service.next('GET /api/server-catalog')).answer(answer([found(7, 'Маяк')]));
  const button = await shown(() => $<HTMLButtonElement>('.srv-found .btn'));
  // Both clicks come before the first request can finish, so the second must be swallowed while
  // the button is busy.
  button.click();
  button.click();
  (await service.next('POST /api/chats/7/join')).answer({ error: 'Вас заблокировали' }, 403);
  await toasted('Вас заблокировали');
  expect([service.count('POST'), $('.srv')]).toEqual([1, null]);
  await press('Вступить');
  (await service.next('POST /api/chats/7/join')).answer({ id: 7, type: 'group', title: 'Маяк', server: true, forum: true, member: true });
  await toasted('Вы вступили на сервер 🎉');
  await service.next('GET /api/servers/7');
  expect([button.textContent, $('.srv')?.ariaLabel]).toEqual(['Открыть', 'Маяк']);
});

test('a server names at most ten games, its own among them', async () => {
  const done = vi.fn();
  editCatalog({ id: 7, type: 'group', title: 'Маяк' }, done);
  const nine = Array.from({ length: 9 }, (_, at) => `Игра ${at}`);
  // Nine games plus «Свои» make exactly ten, so adding «Го» has to be refused until one is
  // deselected.
  const listing = { listed: false, games: [...nine, 'Свои'], tags: [], games_list: [...nine, 'Го'], topics: ['Кино'] };
  (await service.next('GET /api/servers/7/catalog')).answer({ ...listing, is_public: false, username: null });
  await press('Го');
  await toasted('Не больше 10 игр');
  expect($('.srv-warns')).not.toBeNull();
  await press('Свои');
  const input = $<HTMLInputElement>('[name="game"]')!;
  input.value = ' Лапта ';
  input.form!.requestSubmit();
  expect([input.value, $$('[data-act="game"][aria-pressed="true"]').at(-1)?.textContent]).toEqual(['', 'Лапта']);
  await press('Кино');
  await press('Показывать в каталоге');
  // Another manager changes the games and topics meanwhile.
  bus.emit('ws:server:kept', { chat_id: 7 });
  // Meanwhile «Игра 0» was removed and the topic «Книги» added, while the user's own edits are
  // still unsaved.
  const others = { ...listing, games: [...nine.slice(1), 'Свои'], tags: ['Книги'], topics: ['Кино', 'Книги'] };
  (await service.next('GET /api/servers/7/catalog')).answer({ ...others, is_public: false, username: null });
  await shown(() => $$('[data-act="tag"][aria-pressed="true"]').length === 2);
  await press('Сохранить');
  const saved = await service.next('POST /api/servers/7/catalog');
  // Both sides survive: «Игра 0» stays removed, the user's swap of «Свои» for «Лапта» holds, and
  // the two topics are joined.
  expect(saved.body).toMatchObject({ listed: true, games: [...nine.slice(1), 'Лапта'], tags: ['Книги', 'Кино'] });
  saved.answer({ ok: true });
  await toasted('Сервер в каталоге');
  expect(done).toHaveBeenCalledOnce();
});
