/*
 * Checks which parts of a text are marked as matches, and which excerpt of a message a search hit
 * shows.
 */
import { expect, test } from 'vitest';
import type { Message } from '#common/types';
import { h, html } from '#kit/html';
import { foundWords, highlight } from './found';

// `amp` marks nothing because matches are sought before `&` becomes an entity. With `whole`,
// `#моренет` stays unmarked because a letter follows the match.
test.each<[string, string, string, boolean?]>([
  ['Привет <b>мир</b>', 'мир', 'Привет &lt;b&gt;<mark>мир</mark>&lt;/b&gt;'],
  ['a & b', 'amp', 'a &amp; b'],
  ['1+1=2, а 1+1≠3', '1+1', '<mark>1+1</mark>=2, а <mark>1+1</mark>≠3'],
  ['ЛАДОГА и ладога', 'Ладога', '<mark>ЛАДОГА</mark> и <mark>ладога</mark>'],
  ['Тёплый май, теплый чай', 'теплый', '<mark>Тёплый</mark> май, <mark>теплый</mark> чай'],
  ['#море и #моренет, #Море', '#море', '<mark>#море</mark> и #моренет, <mark>#Море</mark>', true],
])('%s with %s marked', (text, query, marked, whole) => {
  expect(highlight(text, query, whole).toString()).toBe(marked);
});

// In the first case the match is at 280, so the excerpt starts at 250, inside a word whose rest is
// dropped; four whole words remain. In the second it starts at 91, on the second half of an emoji,
// which leaves 14.
test.each<[string, Partial<Message>, string, string]>([
  [
    'a long text, from a whole word on',
    { text: `${'старый '.repeat(40)}маяк${' горит'.repeat(30)}` },
    'маяк',
    `…${'старый '.repeat(4)}маяк${' горит'.repeat(19)} г`,
  ],
  ['half an emoji at an end', { text: `${'😀'.repeat(60)},маяк${'😀'.repeat(80)}` }, 'маяк', `…${'😀'.repeat(14)},маяк${'😀'.repeat(58)}`],
  ['words that stand apart', { text: `Горит ${'и '.repeat(100)}маяк` }, 'маяк горит', `…${'и '.repeat(14)}маяк`],
  ['the name of a file with other words', { type: 'file', text: 'Держи', media: { name: 'маяк.pdf' } }, 'маяк', '📎 маяк.pdf'],
  ['words beside a file', { type: 'file', text: 'Вот маяк', media: { name: '1.pdf' } }, 'маяк', 'Вот маяк'],
])('a hit shows %s', (_, fields, query, shown) => {
  const row = foundWords({ id: 1, chat_id: 1, created_at: 1, type: 'text', ...fields }, query);
  expect(h(html`<p>${row}</p>`).textContent).toBe(shown);
});
