/*
 * Checks with tables of samples how texts are stripped of markup, counted in emoji and characters,
 * and searched for a quote.
 */
import { expect, test } from 'vitest';
import { graphemes, standsIn } from './letters';
import { emojiCount, plainText } from './plaintext';

test.each([
  ['||тайна|| ```js\nconst a = "**";\n```', '▒▒▒▒ [код]'],
  ['**жирно** __косо__ ~~мимо~~ `код`', 'жирно косо мимо код'],
  ['[сайт](https://example.org/a) [нет](ftp://a)', 'сайт [нет](ftp://a)'],
  ['> раз\n>два\nтри', 'раз\nдва\nтри'],
  ['🦊\u{E0065}\u{E0034}\u{E0032}\u{E007F} тут', '🦊 тут'],
  ['@marina #тег /start <b>', '@marina #тег /start <b>'],
  [null, ''],
  [42, '42'],
])('%j reads "%s"', (text, plain) => expect(plainText(text)).toBe(plain));

// Three thumbs give 3 only where `Intl.Segmenter` exists, otherwise 1. The row of 21 has 42 UTF-16
// units, above the limit of 40, so it gives 0.
test.each([
  ['👍', 1],
  ['👍 👍\n👍', 3],
  ['👨‍👩‍👧‍👦', 1],
  ['🇷🇺', 1],
  ['2025 #*', 0],
  ['👍 да', 0],
  ['👍'.repeat(21), 0],
  ['', 0],
])('%j has %d emoji', (text, count) => expect(emojiCount(text)).toBe(count));

test('blanks are no characters', () => {
  expect(graphemes(' \n ')).toEqual([]);
  expect(graphemes('👨‍👩‍👧 é')).toEqual(['👨‍👩‍👧', 'é']);
});

// Markup and white space are dropped on both sides, so a quote over two lines matches although
// each line of the text begins with `>`.
test.each([
  ['очень важно', 'Это **очень** _важно_!', true],
  ['строка\nдва', '> строка\n> два', true],
  ['пароль 1234', 'Пароля здесь нет', false],
  ['пароль', undefined, false],
])('whether "%s" stands in "%s": %s', (part, text, stands) => {
  expect(standsIn(part, text)).toBe(stands);
});
