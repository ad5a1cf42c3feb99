import { expect, test } from 'vitest';
import { excerpt, highlight } from './found';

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

test('a long text shows the piece around its first match', () => {
  const text = `${'а'.repeat(300)}слово${'б'.repeat(95)}`;
  expect(excerpt(text, 'слово')).toBe(text.slice(270, 420));
  expect(excerpt(text, 'нет такого')).toBe(text.slice(0, 150));
  expect(excerpt('коротко', 'о')).toBe('коротко');
  expect(excerpt(`${'😀'.repeat(60)},слово${'😀'.repeat(80)}`, 'слово')).toBe(`${'😀'.repeat(14)},слово${'😀'.repeat(57)}`);
});
