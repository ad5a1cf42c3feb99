import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { UserProfile } from '#common/types';
import { bus } from '#core/bus';
import { befriend } from '#core/people/friends';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, stack } from '#kit/pages';
import { freshApp } from '#kit/testing';
import { openUser } from './page';

const person = (more: Partial<UserProfile> = {}): UserProfile => ({ id: 5, name: 'Марина Соколова', username: 'marina', ...more });
/**
 * Runs of whitespace become one space, but texts of neighbouring elements join without any, as in
 * `21друг`.
 */
const texts = (selector: string) => $$(selector).map(({ textContent }) => textContent?.trim().replace(/\s+/g, ' '));
const press = (label: string) =>
  vi.waitFor(() => {
    // The last match is taken, so when a page and a dialog further down the document share a
    // label, the dialog's button is pressed. Hidden, disabled and inert buttons don't count.
    const button = $$('.action, .btn, .qa').findLast(
      (one) => one.checkVisibility() && !one.matches(':disabled, [inert] *') && one.textContent?.trim() === label,
    );
    expect(button, label).toBeTruthy();
    // The click is the last step of the retried callback: failed attempts never reach it, and a
    // successful one ends the retries.
    button!.click();
  });

const PARTS = ['Посты', 'Фото', 'Видео', 'Музыка', 'Подарки'];

/**
 * The handler reads this variable at each request, so assigning it changes what the next load
 * gets.
 */
let record: UserProfile;

beforeEach(() => {
  freshApp();
  state.me = { id: 1, name: 'Я' };
  record = person();
  service.always = ({ method, path }) => {
    // Undefined leaves the request waiting for an answer from the test through `service.next`.
    if (method !== 'GET') return undefined;
    if (path === '/api/users/5') return record;
    // Music is a record with a count, the other answers are lists.
    return path.endsWith('/music') ? { count: 0 } : [];
  };
});
// `stack` outlives a test, and its length is checked below.
afterEach(() => closeAllPages());

async function show(more: Partial<UserProfile> = {}): Promise<void> {
  record = person(more);
  openUser(5);
  await vi.waitFor(() => expect($('.p-who > h2')).toBeTruthy());
}

// Each row has a name, the fields added to `person()`, buttons that must be present and the exact
// list of tabs. The list is empty for a bot, a closed profile and a block in either direction.
test.each<[string, Partial<UserProfile>, string[], string[]]>([
  ['a stranger', {}, ['Чат', 'Добавить'], PARTS],
  ['who has asked', { friend: 'incoming' }, ['Чат', 'Принять'], PARTS],
  ['who was asked, and is closed', { friend: 'outgoing', closed: true }, ['Чат', 'Заявка'], []],
  ['who is blocked', { i_blocked: true }, ['Чат', 'Разблокировать'], []],
  ['who has blocked the user', { blocked_me: true }, [], []],
  ['a blocked bot', { is_bot: true, my_bot: true, i_blocked: true }, ['Чат', 'Разблокировать'], []],
  ['a bot of the user', { is_bot: true, my_bot: true }, ['Чат', 'Изменить'], []],
])('what there is of somebody %s', async (_, more, cells, parts) => {
  await show(more);
  // Other families may add more buttons.
  expect(texts('.qa')).toEqual(expect.arrayContaining(cells));
  expect(texts('[role="tab"]')).toEqual(parts);
  // The numbers lead to tabs, so they are drawn only together with them.
  expect($$('.p-stats').length).toBe(parts.length ? 1 : 0);
});

test('numbers: a hidden one shows a lock, a missing one is none, and each leads to its part', async () => {
  // The numbers show three cases: `music: null` is hidden and gives a lock, the absent photos,
  // videos and gifts give 0, and the rest are shown as they are, with the noun in the form for 21
  // or 3.
  await show({ stats: { friends: 21, posts: 3, music: null }, photos: [{ type: 'image', url: '/uploads/a.png' }] });
  expect(texts('.p-stats > button')).toEqual(['21друг', '3поста', '0фото', '0видео', '0подарков', '🔒треков']);
  // Index 2 is the photos. The service's lists are empty here, so the single shot comes from
  // `photos` in the record.
  $$('.p-stats > button')[2].click();
  await vi.waitFor(() => expect($$('.shots > button')).toHaveLength(1));
});

test('what is tapped on a post is no business of the page around it', async () => {
  // The default handler is kept in a variable because the wrapper has to call it after
  // `service.always` has been replaced.
  const { always } = service;
  const post = { id: 9, author: person(), created_at: 1, text: 'Еду', media: [], liked: false, likes: 0, comments: 0 };
  service.always = (request) => (request.path === '/api/users/5/posts' ? [post] : always(request));
  await show();
  // Until the post is drawn the `!` lets the click throw, and `waitFor` tries again.
  await vi.waitFor(() => $('.post [data-act="more"]')!.click());
  // The page's own menu has the same `data-act`. A second sheet would mean that the page had acted
  // on the tap too.
  await vi.waitFor(() => expect($$('.sheet')).toHaveLength(1));
  await press('Профиль автора');
  await vi.waitFor(() => expect($$('.sheet.show')).toEqual([]));
  // The author is user 5, whose profile is already open, so no second page is added.
  expect(stack).toHaveLength(1);
});

test('what somebody hides is not asked for', async () => {
  // `hidden.posts` also covers the videos tab, which has no flag of its own.
  await show({ hidden: { posts: true, music: true } });
  for (const [part, text] of [
    ['Видео', 'Пользователь скрыл посты, фото и видео'],
    ['Музыка', 'Пользователь скрыл свою музыку'],
  ]) {
    $$('[role="tab"]')
      .find(({ textContent }) => textContent === part)!
      .click();
    // Read right after the click, without waiting: the notice needs no answer from the service.
    expect($('.pane')!.textContent).toContain(text);
  }
  expect(service.log.filter((line) => line.includes('user_id=5') || line.includes('/users/5/posts'))).toEqual([]);
});

test('a request that is accepted while the user is asked whether to take it back stays accepted', async () => {
  const { always } = service;
  // Answers any method on this path, so the `befriend` below completes without help from the test.
  service.always = (request) => (request.path === '/api/friends/5' ? { friend: 'friends' } : always(request));
  await show({ friend: 'outgoing' });
  await press('Заявка');
  // The question is still open here. The page loads the new record behind it, and the changed
  // button proves that this happened before the answer is given.
  record = person({ friend: 'friends' });
  bus.emit('friends:changed');
  await vi.waitFor(() => expect(texts('.qa')).toContain('Друзья'));
  await press('Да');
  await vi.waitFor(() => expect($('.modal')).toBeNull());
  // Requests about a friendship wait for each other.
  await befriend(5);
  // Because `befriend` has finished, a DELETE queued before it would already be in the log.
  expect(service.count('DELETE')).toBe(0);
});

test('a friendship ends only after a question, and every change shows as the service has it', async () => {
  await show({ friend: 'friends' });
  await press('Друзья');
  // The first round is cancelled and must leave the friendship, so the same button can be pressed
  // again.
  await press('Отмена');
  await press('Друзья');
  await press('Да');
  const request = await service.next('DELETE /api/friends/5');
  // Set before the answer, so that a load following it already finds no friendship.
  record = person();
  request.answer({ ok: true });
  await press('Добавить');
  // The refusal must reach the user as a toast, and the button must stay as the service has it.
  (await service.next('POST /api/friends/5')).answer({ error: 'Этому пользователю нельзя отправить заявку' }, 403);
  await vi.waitFor(() => expect($$('.toast').at(-1)?.textContent).toBe('Этому пользователю нельзя отправить заявку'));
  expect(texts('.qa')).toContain('Добавить');
});

test('whom one has blocked is offered nothing that would be refused', async () => {
  await show({ i_blocked: true });
  $('[data-act="more"]')!.click();
  await vi.waitFor(() => expect($$('.action').length).toBeGreaterThan(0));
  // Compared as a whole and in order, so an additional action fails the test.
  expect(texts('.action')).toEqual([
    'Добавить в контакты',
    'Скопировать @marina',
    'Поделиться контактом',
    'Разблокировать',
    'Пожаловаться',
  ]);
});

test('a contact without a name of its own gets the real one', async () => {
  // `name` is what the user calls the contact, `real_name` what the person is called.
  await show({ contact: true, name: 'Марина с работы', real_name: 'Марина Соколова' });
  expect($('.p-who')!.textContent).toContain('в контактах · Марина Соколова');
  $('[data-act="more"]')!.click();
  await vi.waitFor(() =>
    $$('.action')
      .find(({ textContent }) => textContent?.includes('Изменить контакт'))!
      .click(),
  );
  await vi.waitFor(() => {
    // Two spaces count as no name: the request below carries `real_name` instead.
    $<HTMLInputElement>('.modal [name="name"]')!.value = '  ';
  });
  await press('Сохранить');
  // A failed save keeps the dialog open with the error in it, so the same button can send the
  // request again.
  (await service.next('POST /api/contacts')).answer({ error: 'Нет соединения с сервером' }, 500);
  await vi.waitFor(() => expect($('.modal .error')!.textContent).toBe('Нет соединения с сервером'));
  await press('Сохранить');
  const request = await service.next('POST /api/contacts');
  expect(request.body).toEqual({ user_id: 5, name: 'Марина Соколова', note: '' });
  request.answer({ ok: true });
  await vi.waitFor(() => expect($$('.toast').at(-1)?.textContent).toBe('Контакт сохранён'));
});

test('a page that did not load can be asked for again, and follows who is there and what they change', async () => {
  const { always } = service;
  // With no automatic answers, the first load can be failed by hand.
  service.always = () => undefined;
  openUser(5);
  (await service.next('GET /api/users/5')).answer({ error: 'Пользователь не найден' }, 404);
  await vi.waitFor(() => expect($('.empty h2')!.textContent).toBe('Пользователь не найден'));
  // Restored before the button is pressed, so the second load is answered by the default handler.
  service.always = always;
  $('[data-act="again"]')!.click();
  await vi.waitFor(() => expect($('.p-who')!.textContent).toContain('был(а) недавно'));
  bus.emit('ws:presence', { user_id: 5, online: true });
  // Checked without waiting: presence redraws the head at once, from the record already loaded.
  expect($('.p-who')!.textContent).toContain('в сети');
  record = person({ blocked_me: true });
  // Only this event follows the change of `record`, so the new text shows that going offline
  // without a `last_seen` makes the page load the profile again.
  bus.emit('ws:presence', { user_id: 5, online: false, last_seen: null });
  await vi.waitFor(() => expect($('.p-who')!.textContent).toContain('ограничил доступ'));
  expect(stack).toHaveLength(1);
});
