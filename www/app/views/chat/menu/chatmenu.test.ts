import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Chat, Message } from '#common/types';
import { cget, cset } from '#core/device/cache';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$ } from '#kit/html';
import { closeAllPages, handleBack, stack } from '#kit/pages';
import { freshApp } from '#kit/testing';
import { openChat } from '../open';
import { openPages } from '../view';

const said = (id: number, text: string): Message => ({
  id,
  chat_id: 7,
  type: 'text',
  text,
  created_at: id,
  sender: { id: 2, name: 'Лена' },
});
const labels = () => $$('.sheet:not([inert]) .action').map((action) => action.querySelector('.grow')!.firstChild!.textContent);
const pick = (label: string) =>
  vi.waitFor(() =>
    $$('.sheet:not([inert]) .action')
      .find(({ textContent }) => textContent?.includes(label))!
      .click(),
  );

let history: Message[];

beforeEach(() => {
  freshApp();
  state.me = { id: 1, name: 'Я' };
  history = [said(10, 'Едем'), said(11, 'Когда?')];
  service.always = ({ method, path }) => {
    if (method === 'GET' && path.startsWith('/api/chats/7/messages')) return history;
    return method === 'GET' && /\/(?:members|key)$/.test(path) ? [] : undefined;
  };
});
afterEach(() => {
  closeAllPages();
  state.chats.clear();
  state.msgs.clear();
});

async function open(more: Partial<Chat>) {
  state.chats.set(7, {
    id: 7,
    type: 'group',
    title: 'Поход',
    member: true,
    role: 'member',
    members: [],
    last_message: history.at(-1),
    ...more,
  });
  await openChat(7);
  const view = openPages.get(7)!;
  await vi.waitUntil(() => view.loaded);
  $('[data-act="chat-menu"]', view.el)!.click();
  await vi.waitUntil(() => labels().length);
  return view;
}

const lena = { id: 2, name: 'Лена' };

test.each<[string, Partial<Chat>, offered: string[], not: string[]]>([
  [
    'one’s own notes',
    { type: 'private', saved: true },
    ['Поиск по чату', 'Медиа и файлы', 'Тема чата', 'Автоудаление', 'Удалить чат'],
    ['Информация', 'Отключить уведомления', 'Начать секретный чат'],
  ],
  [
    'a secret chat',
    { type: 'secret', secret: true, peer: lena },
    ['Информация', 'Таймер самоуничтожения', 'Удалить чат'],
    ['Автоудаление', 'Начать секретный чат', 'Провести розыгрыш'],
  ],
  ['a member', {}, ['Информация', 'Очистить историю', 'Покинуть группу'], ['Автоудаление', 'Медленный режим', 'Провести розыгрыш']],
  ['an administrator', { role: 'admin' }, ['Автоудаление', 'Провести розыгрыш', 'Медленный режим', 'Покинуть группу'], []],
  ['a subscriber', { type: 'channel' }, ['Информация', 'Отписаться'], ['Автоудаление']],
  ['the owner of a channel', { type: 'channel', role: 'owner' }, ['Платная подписка', 'Удалить'], ['Медленный режим', 'Отписаться']],
])('the menu of %s', async (_, chat, offered, not) => {
  await open(chat);
  const found = labels();
  expect(found.filter((label) => offered.includes(label!))).toEqual(offered);
  expect(found.filter((label) => not.includes(label!))).toEqual([]);
});

test('a cleared history is gone from the screen and from this device, with that of its topics', async () => {
  for (const key of ['m_7', 'm_7_t3', 'm_70']) await cset(key, history);
  const view = await open({});
  await pick('Очистить историю');
  await vi.waitFor(() => $('.modal .danger')!.click());
  const request = await service.next('POST /api/chats/7/clear');
  history = [];
  request.answer({});
  (await service.next('GET /api/chats/7')).answer({ ...view.chat, last_message: null });
  await vi.waitFor(() => expect(view.list.textContent).not.toContain('Едем'));
  await vi.waitFor(async () => expect([await cget('m_7_t3'), (await cget<Message[]>('m_70'))?.length]).toEqual([null, 2]));
  expect(state.chats.get(7)?.last_message).toBeNull();
});

test('a search in the conversation shows only what answers its words, leads to old messages, and closes by itself', async () => {
  const view = await open({});
  await pick('Поиск по чату');
  const field = await vi.waitUntil(() => $<HTMLInputElement>('.chat-search input'));
  const type = async (text: string) => {
    field.value = text;
    field.dispatchEvent(new Event('input'));
    return service.next(`GET /api/chats/7/search?q=${encodeURIComponent(text)}`);
  };
  const early = await type('ед');
  const late = await type('еда');
  early.answer([said(3, 'Едем')]);
  late.answer([said(4, '**Еда** у Лены')]);
  const found = await vi.waitUntil(() => $('.found-message'));
  expect([$$('.found-message').length, found.querySelector('small')!.innerHTML]).toEqual([1, '<mark>Еда</mark> у Лены']);

  history = [said(4, 'Еда у Лены'), said(5, 'Ура')];
  found.click();
  await vi.waitFor(() => expect(view.row(4)?.className).toContain('flash'));
  expect($('.chat-search')).toBeNull();

  $('[data-act="chat-menu"]', view.el)!.click();
  await pick('Поиск по чату');
  await vi.waitUntil(() => $('.chat-search'));
  const reached = () => $$(':scope > :not([inert])', view.el);
  expect(reached(), 'nothing of the covered conversation is in reach').toEqual([$('.chat-search')]);
  handleBack();
  expect(reached()).toHaveLength(view.el.childElementCount);
  expect([$('.chat-search'), stack.length]).toEqual([null, 1]);
});
