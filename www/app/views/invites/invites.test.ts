import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatInvites, InviteLink, InvitePreview } from '#common/records/invites';
import type { Chat } from '#common/types';
import { bus } from '#core/bus';
import { service, until } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closePanels } from '#kit/overlays';
import { closeAllPages, stack } from '#kit/pages';
import { openInvite } from './invite';
import { linksPage } from './links';
import { tellRequest } from './notice';

const CHAT = { id: 7, type: 'group' as const, title: 'Соседи', members_count: 3, is_public: false };
/**
 * A preview in its plainest form, to join at once. Each test names just the fields that differ.
 */
const invitation = (fields: Partial<InvitePreview>): InvitePreview => ({
  chat: CHAT,
  friends: [],
  approval: false,
  member: false,
  requested: false,
  ...fields,
});

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>';
  state.me = { id: 1, name: 'Я' };
  service.open = [];
  // Paths with messages or members get an empty list, so tests that open a chat need no steps for
  // them. Other paths give undefined and are left to the test.
  service.always = ({ path }) => (/messages|members/.test(path) ? [] : undefined);
});
afterEach(() => {
  closePanels();
  closeAllPages();
  state.chats.clear();
});

/**
 * Takes the last visible match, which is the one in the view opened latest. Text after a colon is
 * ignored. Without a match the result is undefined in spite of the type: `press` then throws
 * inside `until` and tries again, and one test waits for exactly that.
 */
const button = (label: string): HTMLButtonElement =>
  $$<HTMLButtonElement>('button').findLast((one) => one.textContent?.trim().split(': ')[0] === label && one.checkVisibility())!;
const press = (label: string): Promise<void> => until(() => button(label).click());
const toasted = (text: string): Promise<void> => until(() => expect($$('.toast').map((toast) => toast.textContent)).toContain(text));
const note = 'Вступление по заявке — администратор рассмотрит её и добавит вас';

// Columns: the fields of the preview, the label of the button, and whether the note about approval
// is shown. The first row sets all flags at once to fix that membership wins.
test.each<[Partial<InvitePreview>, string, boolean]>([
  [{ member: true, approval: true, requested: true }, 'Открыть', false],
  [{ requested: true, approval: true }, 'Заявка отправлена', true],
  [{ approval: true }, 'Отправить заявку', true],
  [{ chat: { ...CHAT, type: 'channel' } }, 'Подписаться', false],
  [{ chat: { ...CHAT, server: true } }, 'Вступить на сервер', false],
  [{}, 'Вступить в группу', false],
])('an invitation with %o offers "%s"', async (fields, label, explained) => {
  void openInvite('+abcdef');
  (await service.next('GET /api/invite/abcdef')).answer(invitation(fields));
  await until(() => expect($('.invite-card .btn')?.textContent).toBe(label));
  // Of all the labels, the sent request alone goes with a disabled button.
  expect($<HTMLButtonElement>('.invite-card .btn')!.disabled).toBe(label === 'Заявка отправлена');
  expect($('.invite-card')!.textContent!.includes(note)).toBe(explained);
});

test('who closes the invitation before the answer is in, and stays where they are', async () => {
  void openInvite('abcdef');
  (await service.next('GET /api/invite/abcdef')).answer(invitation({}));
  await press('Вступить в группу');
  // Closed between the click and the answer: the join still counts, so the chat is stored and the
  // toast shown, but no page is opened.
  closePanels();
  (await service.next('POST /api/invite/abcdef/join')).answer({ chat: { ...CHAT, member: true } });
  await toasted('Вы в группе 🎉');
  expect(state.chats.get(7)?.member).toBe(true);
  expect(stack).toEqual([]);
});

test('a channel that costs something offers its terms above the invitation', async () => {
  void openInvite('abcdef');
  (await service.next('GET /api/invite/abcdef')).answer(invitation({ chat: { ...CHAT, type: 'channel', sub_price: 99 } }));
  await press('Подписаться');
  // The code, not the status, makes the sheet offer the subscription. The invitation stays below
  // it with its button enabled, ready for another try.
  (await service.next('POST /api/invite/abcdef/join')).answer({ error: 'Это платный канал', code: 'subscribers_only' }, 402);
  await until(() => expect($$('.sheet h2').map((title) => title.textContent)).toEqual(['Приглашение в канал', 'Платная подписка']));
  expect($<HTMLButtonElement>('.invite-card .btn')!.disabled).toBe(false);
});

test('without a connection an invitation is not called broken', async () => {
  void openInvite('abcdef');
  // A failed connection must offer a retry; the 404 that follows is an answer of the service and
  // ends in the broken link.
  (await service.next('GET /api/invite/abcdef')).fail();
  await until(() => expect($('.sheet .empty h2')?.textContent).toBe('Нет соединения с сервером'));
  $('.sheet [data-act="again"]')!.click();
  (await service.next('GET /api/invite/abcdef')).answer({ error: 'Такой ссылки нет' }, 404);
  await until(() => expect($('.sheet .empty')?.textContent).toBe('Ссылка не работаетТакой ссылки нет'));
});

// With null the chat is not in `state` and counts as unprotected, so names are shown. For a hidden
// or locked chat the title may appear nowhere in the document.
test.each<[Partial<Chat> | null, string]>([
  [null, 'Лена хочет вступить в «Соседи»'],
  [{ hidden: true }, '🔒 Новая заявка на вступление'],
  [{ locked: true }, '🔒 Новая заявка на вступление'],
])('the notice of a request to a chat with %o', async (protection, text) => {
  if (protection) state.chats.set(7, { ...CHAT, ...protection });
  tellRequest({ chat_id: 7, title: 'Соседи', user: { id: 2, name: 'Лена' } });
  await toasted(text);
  if (protection) expect(document.body.textContent).not.toContain('Соседи');
});

const link = (fields: Partial<InviteLink>): InviteLink => ({
  code: 'main00',
  link: 'https://any.example/+main00',
  primary: false,
  name: '',
  uses: 3,
  max_uses: 0,
  expires_at: null,
  expired: false,
  approval: false,
  ...fields,
});
/**
 * One link of each sort: the primary one, one with a limit of 10 and approval, and an expired one.
 * The primary link has a block of its own, so the test expects two lines in the list of links.
 */
const LINKS: ChatInvites = {
  invites: [
    link({ primary: true }),
    link({ code: 'few000', name: 'Друзья', max_uses: 10, approval: true }),
    link({ code: 'old000', name: 'Старая', expires_at: 1, expired: true }),
  ],
  requests: [{ user: { id: 2, name: 'Лена', username: 'lena' }, created_at: Date.now() }],
  is_public: true,
  username: 'neighbours',
};

test('the page of links: who waits comes in once, and what a change costs is asked first', async () => {
  const changed = vi.fn();
  linksPage(CHAT, changed);
  (await service.next('GET /api/chats/7/invites')).answer(LINKS);
  await until(() =>
    expect($$('[data-act="link"] small').map((line) => line.textContent)).toEqual(['вступили 3 из 10 · по заявке', 'истекла · вступили 3']),
  );

  // The second click comes while the first is still at work and must not send another request,
  // which is counted below.
  button('Принять').click();
  button('Принять').click();
  const accept = await service.next('POST /api/chats/7/requests/2');
  expect(accept.body).toEqual({ approve: true });
  accept.answer({});
  // Neither entry has a user: one is null, the other has just a time. Both must be dropped instead
  // of breaking the page.
  (await service.next('GET /api/chats/7/invites')).answer({ ...LINKS, requests: [null, { created_at: 1 }] });
  await until(() => expect(button('Принять')).toBeUndefined());
  expect(service.count('POST /api/chats/7/requests/2')).toBe(1);
  expect(changed).toHaveBeenCalledTimes(1);

  // A request to join another chat, then one for this chat.
  const asks = (chat_id: number) => bus.emit('ws:join_request', { chat_id, title: 'Соседи', user: { id: 3, name: 'Вера' } });
  // Chat 8 is not the one shown, so the two events may add one reload, not two.
  const before = service.count('GET /api/chats/7/invites');
  asks(8);
  asks(7);
  (await service.next('GET /api/chats/7/invites')).answer(LINKS);
  expect(service.count('GET /api/chats/7/invites')).toBe(before + 1);

  $('[data-value="private"]')!.click();
  await until(() => expect($('.modal h2')?.textContent).toBe('Сделать группу частной?'));
  await press('Сделать частной');
  const hide = await service.next('PATCH /api/chats/7');
  expect(hide.body).toEqual({ is_public: false });
  hide.answer(CHAT);
  // The page takes its state from this reload, not from the answer to the change.
  (await service.next('GET /api/chats/7/invites')).answer({ ...LINKS, is_public: false, username: null });
  await until(() => expect($('[data-value="private"]')!.ariaChecked).toBe('true'));

  // If the name is taken, the dialog stays open for another one.
  $('[data-value="public"]')!.click();
  const name = await until(() => $<HTMLInputElement>('.modal:not([inert]) input')!);
  name.value = '@lena';
  await press('Готово');
  const show = await service.next('PATCH /api/chats/7');
  expect(show.body).toEqual({ is_public: true, username: 'lena' });
  show.answer({ error: 'Имя занято' }, 409);
  // The list is loaded again after a failure too, and the dialog shows the error only when that is
  // done. So this request must be answered first.
  (await service.next('GET /api/chats/7/invites')).answer({ ...LINKS, is_public: false, username: null });
  await until(() => expect($('.modal .hint.error')?.textContent).toBe('Имя занято'));
  // The request left out the @, but the field keeps what was typed.
  expect(name.value).toBe('@lena');
});
