import { afterEach, beforeEach, expect, test } from 'vitest';
import type { Message, Reaction } from '#common/types';
import { service } from '#core/standin';
import { state } from '#core/state';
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
/** The reactions in the message's row. */
const shown = (): string => view.row(1)?.querySelector('.react')?.textContent ?? '';

/** Each answer lists the users with a heart at that moment; null stands for a refusal. */
test.each<[string, number[], number, (number[] | null)[], string]>([
  ['a refused one goes again', [], 1, [null], ''],
  ['one that was not taken back is there again', [me, lena], 1, [null], `${heart} 2`],
  ['two fast taps, the first answered', [], 2, [[me], []], ''],
  ['two fast taps, the second refused', [], 2, [[me], null], `${heart} 1`],
  ['two fast taps, the first refused, leave nothing to ask for', [], 2, [null], ''],
  ['three fast taps are one', [], 3, [[me]], `${heart} 1`],
])('reactions: %s', async (_, before, taps, answers, after) => {
  const message: Message = { id: 1, chat_id: 7, type: 'text', text: 'Привет', created_at: 0, reactions: given(...before) };
  state.msgs.set(7, [message]);
  view.list.append(msgEl(view, message));
  const done: Promise<void>[] = [];
  for (let tap = 1; tap <= taps; tap++) {
    done.push(react(view, message, heart));
    // An odd tap flips the user's own heart and an even one flips it back. From `[me, lena]` the
    // first tap gives 2 - 1 = 1; from an empty list the second gives 0, and no text is expected.
    const count = before.length + (before.includes(me) ? -(tap % 2) : tap % 2);
    expect(shown(), 'the last tap shows at once').toBe(count ? `${heart} ${count}` : '');
  }
  // Three taps with one answer listed means that one request is enough. A request beyond the list
  // would stay open and fail the count of 0 below.
  for (const users of answers) {
    const request = await service.next('POST /api/messages/1/react');
    if (users) request.answer({ reactions: given(...users) });
    else request.answer({ error: 'Нельзя' }, 400);
  }
  await Promise.all(done);
  expect([shown(), service.open.length]).toEqual([after, 0]);
});

test('a refusal does not draw a message anew that was deleted meanwhile', async () => {
  const message: Message = { id: 1, chat_id: 7, type: 'text', text: 'Привет', created_at: 0 };
  state.msgs.set(7, [message]);
  view.list.append(msgEl(view, message));
  const done = react(view, message, heart);
  // Taken after the tap has drawn its own row. A further redraw would put in a new element, so
  // `toBe` compares identity, not content.
  const leaving = view.row(1);
  state.msgs.set(7, []);
  (await service.next('POST /api/messages/1/react')).answer({ error: 'Сообщение не найдено' }, 404);
  await done;
  expect(view.row(1)).toBe(leaving);
});
