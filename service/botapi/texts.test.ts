/*
 * Compares whole results of fromHtml and fromMarkdown with the expected message markup, then
 * limits the time both take on long, repetitive input.
 */
import { expect, test } from 'vitest';
import { fromHtml, fromMarkdown } from './texts';

/**
 * The invisible joiner that the converters put after a sign which would otherwise pair up: `2 **
 * 3` becomes `2 *J* 3`, which looks the same but isn't bold.
 */
const J = '\u2060';

test.each([
  ['<b>Да</b>, <i>нет</i> <s>и</s> <tg-spoiler>может</tg-spoiler>', '**Да**, __нет__ ~~и~~ ||может||'],
  ['<b>Один <i>два</b> три</i>', '**Один __два__**__ три__'],
  ['<b>Первая\nвторая</b>', '**Первая**\n**вторая**'],
  ['<b></b><i> </i>Пусто', '__ __Пусто'],
  ['<a href="https://example.org/a(b)">Сайт [раз]</a>', '[Сайт [раз](https://example.org/a%28b%29)'],
  ['<a href="javascript:alert(1)">Нажми</a>', 'Нажми'],
  ['<code>a ** b</code> и 2 ** 3 ** 4', `\`a ** b\` и 2 *${J}* 3 *${J}* 4`],
  ['<pre>a\nb</pre>', '```\na\nb\n```'],
  ['1 &lt; 2 &amp;&amp; <script>alert(1)</script>', '1 < 2 && <script>alert(1)</script>'],
  ['https://example.org/a__b__c', 'https://example.org/a__b__c'],
  ['<blockquote>Раз\nдва</blockquote>', '> Раз\n> два'],
  ['<b>Не <b>закрыт', '**Не закрыт**'],
])('%s', (html, text) => expect(fromHtml(html)).toBe(text));

// Code and link targets match before single signs do, so the stars and underscores in them stay.
test.each([
  ['*Да* и **да**, _нет_, snake_case_name', '**Да** и **да**, __нет__, snake_case_name'],
  ['`*код*` [сайт](https://example.org/_a_)', '`*код*` [сайт](https://example.org/_a_)'],
  ['2 \\* 3\\.', `2 *${J} 3.`],
])('%s', (markdown, text) => expect(fromMarkdown(markdown)).toBe(text));

test('a text that was made to be slow is read at once', () => {
  const since = performance.now();
  // Copies fill at most 20,000 characters, the limit in wordsFrom. `repeat` drops the fraction:
  // 20,000 / 9 gives 2222 copies of the link.
  for (const piece of ['<b>a\n', '<a href="', '<', '*a', '_', '](']) {
    fromHtml(piece.repeat(20_000 / piece.length));
    fromMarkdown(piece.repeat(20_000 / piece.length));
  }
  expect(performance.now() - since).toBeLessThan(4000);
});
