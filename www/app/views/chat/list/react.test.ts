import { afterEach, beforeEach, expect, test } from 'vitest';
import { findMessage } from '#core/loaded';
import { type Asked, service } from '#core/standin';
import { state } from '#core/state';
import type { Message, Reaction } from '#core/types';
import { $, h, html } from '#kit/html';
import { msgEl } from '../list/row';
import { ChatView } from '../view';
import { react } from './react';

const [me, lena] = [1, 2];
const heart = '❤️';

let view: ChatView;

beforeEach(() => {
  state.me = { id: me, name: 'Марина' };
  view = new ChatView({ id: 7, type: 'private', title: 'Лена', member: true });
  view.el = h(html`<section><div></div></section>`);
  view.list = $('div', view.el)!;
});

afterEach(() => {
  document.body.replaceChildren();
});

const given = (...users: number[]): Reaction[] => (users.length ? [{ emoji: heart, users }] : []);
const shown = (): number[] => findMessage(7, 1)?.reactions?.[0]?.users ?? [];

/** Each step is an answer: to which request, and the list that it brings; none when the service refuses. */
test.each<[string, number[], number, [request: number, users?: number[]][], number[]]>([
  ['a refused one goes again', [], 1, [[0]], []],
  ['one that was not taken back is there again', [me, lena], 1, [[0]], [me, lena]],
  ['two fast taps without a connection leave nothing', [], 2, [[0], [1]], []],
  ['two fast taps, the second refused', [], 2, [[0, [me]], [1]], [me]],
  ['two fast taps, the first refused', [], 2, [[0], [1, [me]]], [me]],
  [
    'two fast taps, the answers crossed',
    [],
    2,
    [
      [1, []],
      [0, [me]],
    ],
    [],
  ],
  ['two fast taps, the second answered before the first is refused', [], 2, [[1, [me]], [0]], [me]],
])('reactions: %s', async (_, before, taps, steps, after) => {
  const message: Message = { id: 1, chat_id: 7, type: 'text', text: 'Привет', created_at: 0, reactions: given(...before) };
  state.msgs.set(7, [message]);
  const done = Array.from({ length: taps }, () => react(view, message, heart));
  const requests: Asked[] = [];
  while (requests.length < taps) requests.push(await service.next('POST /api/messages/1/react'));
  for (const [request, users] of steps) {
    if (users) requests[request].answer({ reactions: given(...users) });
    else requests[request].answer({ error: 'Нельзя' }, 400);
    await done[request];
  }
  expect(shown()).toEqual(after);
});

test('a refusal does not draw a message anew that was deleted meanwhile', async () => {
  const message: Message = { id: 1, chat_id: 7, type: 'text', text: 'Привет', created_at: 0 };
  state.msgs.set(7, [message]);
  view.list.append(msgEl(view, message));
  const done = react(view, message, heart);
  const leaving = view.row(1);
  state.msgs.set(7, []);
  (await service.next('POST /api/messages/1/react')).answer({ error: 'Сообщение не найдено' }, 404);
  await done;
  expect(view.row(1)).toBe(leaving);
});
