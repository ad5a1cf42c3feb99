import { expect, test } from 'vitest';
import { h, html } from '#kit/html';
import type { ChatView } from '../view';
import { group } from './runs';

const MINUTE = 60_000;
const row = (sender: string, minute: number, look = '') =>
  html`<div class="msg" data-sender="${sender}" data-t="${minute * MINUTE}"><div class="bubble ${look}"></div></div>`;
const system = html`<div class="sys"></div>`;
const day = html`<div class="day"></div>`;

/** Draws a list as text: "(" where a run begins, ")" where it ends, "'" for a bubble with a tail. */
const marks = (list: Element): string =>
  [...list.children]
    .map(({ classList, firstElementChild }) => {
      if (!classList.contains('msg')) return '|';
      const tail = firstElementChild?.classList.contains('tail') ? "'" : '';
      return `${classList.contains('first') ? '(' : ''}o${tail}${classList.contains('last') ? ')' : ''}`;
    })
    .join('');

test.each([
  ['one sender within five minutes', [row('1', 0), row('1', 1), row('1', 5)], "(ooo')"],
  ['five minutes apart', [row('1', 0), row('1', 5)], "(o')(o')"],
  ['two senders', [row('1', 0), row('2', 0), row('2', 0)], "(o')(oo')"],
  ['a day between', [row('1', 0), day, row('1', 1)], "(o')|(o')"],
  ['a service line between', [row('1', 0), system, row('1', 1)], "(o')|(o')"],
  ['bubbles without a ground have no tail', [row('1', 0), row('1', 0, 'clean'), row('2', 0, 'big')], '(oo)(o)'],
])('%s', (_, rows, expected) => {
  const list = h(html`<div>${rows}</div>`);
  const view = { list } as Partial<ChatView> as ChatView;
  group(view);
  expect(marks(list)).toBe(expected);

  // Rows that are added one by one get the same marks.
  const later = [...list.children];
  list.replaceChildren();
  for (const element of later) {
    list.append(element);
    group(view, element);
  }
  expect(marks(list)).toBe(expected);
});
