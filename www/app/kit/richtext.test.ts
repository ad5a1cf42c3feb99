/*
 * Pins the exact markup of single texts, then checks the general shape of the output for hostile
 * and random ones. Exact cases go through `draw` and are compared with markup from small helpers.
 * The others go through `check`, which lets the browser parse the result and fails on unknown
 * elements, unknown attributes or tags that the parser had to repair. The last test measures time
 * on long runs of one marker.
 */
import { describe, expect, test } from 'vitest';
import { h, html } from './html';
import { richText } from './richtext';

/** The markup without the attributes that all links share. */
const draw = (text: unknown, commands = false): string =>
  richText(text, { commands }).toString().replaceAll(' data-ext="1" target="_blank" rel="noopener noreferrer"', '');

/**
 * The helpers insert their arguments unescaped, so a case must pass finished markup, such as
 * `&amp;` within an address.
 */
const a = (address: string, label = address): string => `<a href="${address}">${label}</a>`;
const user = (name: string): string => `<a href="#" data-mention="${name}">@${name}</a>`;
const tag = (name: string): string => `<a href="#" class="hashtag" data-tag="${name}">#${name}</a>`;
const everyone = (word: string): string => `<span class="mention-all">@${word}</span>`;
const spoiler = (text: string): string => `<span class="spoiler" data-spoiler>${text}</span>`;
const code = (text: string): string => `<code class="mono" data-copy>${text}</code>`;
const block = (text: string): string => `<pre class="code-block">${text}</pre>`;
/**
 * Each digit becomes one invisible character: "205" gives U+E0032, U+E0030 and U+E0035 between the
 * opening and the closing sign.
 */
const token = (id: string): string =>
  `\u{E0065}${Array.from(id, (digit) => String.fromCodePoint(0xe0030 + Number(digit))).join('')}\u{E007F}`;

test('a label that is an address is the address of its link', () => {
  // Each label in the first list names another place than the link does, even with a zero-width
  // space inside or only a different path, so the real address is shown instead.
  const drawn = (label: string) => draw(`[${label}](https://a.ru/x)`);
  for (const label of [
    'https://bank.ru',
    'HTTP://www.bank.ru/login',
    'bank.ru',
    'Вход: www.bank.ru',
    'https://ba\u200Bnk.ru',
    'a.ru.bank.ru/x',
    'a.ru/y',
  ])
    expect(drawn(label)).toBe(a('https://a.ru/x'));
  // These labels stay: they name the same host or address, or have dots without being an address.
  for (const label of ['https://a.ru/x', 'a.ru', 'www.a.ru/x/', 'Вход на www.a.ru', 'т. е. сюда', 'Версия 2.10'])
    expect(drawn(label)).toBe(a('https://a.ru/x', label));
});

describe('markup', () => {
  test.each([
    [null, ''],
    [7, '7'],
    ['<b onclick="x()">&\'', '&lt;b onclick=&quot;x()&quot;&gt;&amp;&#39;'],

    ['**да** __нет__', '<b>да</b> <i>нет</i>'],
    ['***да***', '*<b>да</b>*'],
    ['||а **б** ~~в~~||', spoiler('а <b>б</b> <s>в</s>')],
    ['**а\nб** ____ ||', '**а\nб** ____ ||'],
    // Crossing markers become nested elements, and a spoiler still hides all of its words.
    ['**а ||б** в||', `<b>а ${spoiler('б')}</b>${spoiler(' в')}`],

    ['```js\n\n**а** < б\n```', block('**а** &lt; б')],
    ['```js```', block('js')],
    ['```js\n```', block('js')],
    ['а\n```б```\nв', `а\n${block('б')}в`],
    // Text after a block counts as the beginning of a line.
    ['```а```\n@anna', `${block('а')}${user('anna')}`],
    ['```а```\n#тег', `${block('а')}${tag('тег')}`],
    ['```а```\n> б', `${block('а')}<blockquote>б</blockquote>`],
    ['> ```а```\n> б', `<blockquote>${block('а')}б</blockquote>`],
    ['``````', '``````'],
    [`\`${'я'.repeat(500)}\``, code('я'.repeat(500))],
    [`\`${'я'.repeat(501)}\``, `\`${'я'.repeat(501)}\``],
    ['**а `**` б**', `<b>а ${code('**')} б</b>`],

    ['[сайт <b>](https://a.ru/x?a=1&b="2")', a('https://a.ru/x?a=1&amp;b=&quot;2&quot;', 'сайт &lt;b&gt;')],
    ['[сайт](javascript:alert(1))', '[сайт](javascript:alert(1))'],
    ['[сайт](https://a)', `[сайт](${a('https://a')})`],
    ['(https://a.ru/x), "http://b.ru?"', `(${a('https://a.ru/x')}), &quot;${a('http://b.ru')}?&quot;`],
    ['<https://a.ru/x> «https://b.ru/».', `&lt;${a('https://a.ru/x')}&gt; «${a('https://b.ru/')}».`],
    ['(см. https://a.ru/Лада_(марка))', `(см. ${a('https://a.ru/Лада_(марка)')})`],
    ['https://a.ru/#метка__a__b', a('https://a.ru/#метка__a__b')],
    ['https://a.ru`код` http://', `${a('https://a.ru')}${code('код')} http://`],
    ['**https://a.ru.** __см. https://b.ru/__', `<b>${a('https://a.ru')}.</b> <i>см. ${a('https://b.ru/')}</i>`],

    ['@ALL (@все @всех, @всем', `${everyone('ALL')} (${everyone('все')} ${everyone('всех')}, @всем`],
    ['@allen @abc @abcd я@abcd **@abcd', `${user('allen')} @abc ${user('abcd')} я@abcd **@abcd`],
    [`@${'a'.repeat(40)}`, `${user('a'.repeat(32))}aaaaaaaa`],
    ['@a__b__c #x__y__z', `${user('a__b__c')} ${tag('x__y__z')}`],
    [
      '#123 #1a #Москва а#б @anna#тег @all#тег `а`#тег',
      `#123 ${tag('1a')} ${tag('Москва')} а#б ${user('anna')}${tag('тег')} ${everyone('all')}${tag('тег')} ${code('а')}#тег`,
    ],

    ['> а\n>**б**\nв', '<blockquote>а<br><b>б</b></blockquote>в'],
    ['а\n> ```\nб\nв```', `а\n<blockquote>${block('б\nв')}</blockquote>`],
    ['> раз\n\n> два', '<blockquote>раз</blockquote>\n<blockquote>два</blockquote>'],
    ['>', '&gt;'],

    [`👩🏽‍🚀${token('205')}`, '<span class="cemoji" data-ce="205">👩🏽‍🚀</span>'],
    [`x${token('7')}`, 'x<span class="cemoji" data-ce="7">🙂</span>'],
  ])('%j', (text, markup) => expect(draw(text)).toBe(markup));

  test('commands are marked for bots alone', () => {
    expect(draw('/start а/б /help@x')).toBe('/start а/б /help@x');
    const command = (text: string) => `<span class="cmd" data-cmd="${text}">${text}</span>`;
    expect(draw('/start а/б /help@x', true)).toBe(`${command('/start')} а/б ${command('/help')}@x`);
  });
});

const SAFE = ['a', 'b', 'blockquote', 'br', 'code', 'i', 'pre', 's', 'span'];

/** Checks that any text gives only the known elements, properly nested, and no addresses but links. */
function check(text: string): void {
  // The empty `<u>` is a sentinel. An unclosed span in the markup would swallow it, and a surplus
  // closing tag would let later elements slip in between the two.
  const host = h(html`<div><span>${richText(text, { commands: true })}</span><u></u></div>`);
  expect(host.lastElementChild?.previousElementSibling, text).toBe(host.firstElementChild);
  for (const element of host.firstElementChild!.querySelectorAll('*')) {
    expect(SAFE, text).toContain(element.localName);
    for (const { name, value } of element.attributes) {
      expect(name, text).toMatch(/^(class|href|target|rel|data-(ext|mention|tag|cmd|ce|copy|spoiler))$/);
      // Mentions and hashtags have a bare `#`; everything else must be a web address.
      if (name === 'href') expect(value, text).toMatch(/^(#$|https?:\/\/)/);
    }
  }
  const tags = (markup: string) => markup.match(/<[^>]*>/g);
  // The browser writes attributes without a value as `data-copy=""`, so the drawn markup is
  // brought to the same form.
  const drawn = richText(text, { commands: true })
    .toString()
    .replace(/ data-(copy|spoiler)>/g, ' data-$1="">');
  // Only tags are compared, since the browser escapes text differently. A tag that it added,
  // dropped or moved to repair the nesting makes the lists differ.
  expect(tags(host.firstElementChild!.innerHTML), text).toEqual(tags(drawn));
}

describe('hostile texts', () => {
  test.each([
    '<img src=x onerror=alert(1)>',
    '[x" onmouseover="alert(1)](https://a.ru/" onclick="alert(1)//)',
    'https://a.ru/"onclick="alert(1)',
    '**||**||__~~||~~__||</span></b>||**',
    '`а` \uFDD0\uFDE0 \uFDD0\uFDE5\uFDE5 \uFDD2\uFDD5\uFDD3\uFDD4 **\uFDD1#тег**',
    '@anna"><script>',
    '> ```</pre><script>alert(1)</script>```',
  ])('%j', check);

  test('signs that stand for finished pieces are not taken from the text', () => {
    expect(draw('`а` \uFDD0\uFDE0\uFDD1#да')).toBe(`${code('а')} ${tag('да')}`);
  });

  test('a thousand mixtures', () => {
    const parts = [
      '**',
      '__',
      '~~',
      '||',
      '`',
      '```',
      '\n',
      '> ',
      ' ',
      'а',
      'b_',
      '@anna',
      '@все',
      '#тег',
      '/go',
      'https://a.ru',
      '[а](https://a.ru/b)',
      '<i>',
      '"',
      token('1'),
      '\uFDD0',
      '\uFDE0',
      '\uFDD3',
      '(',
      '.',
    ];
    // The fixed seed gives the same thousand texts on every run, so a failure can be repeated. The
    // products stay far below 2^53 and are therefore exact.
    let seed = 1;
    const next = (below: number) => {
      seed = (seed * 48271) % 2147483647;
      return seed % below;
    };
    // Each text has 2 to 15 parts. The first seed is 48271, and 48271 % 14 = 13, so the first text
    // has 15.
    for (let i = 0; i < 1000; i++) check(Array.from({ length: 2 + next(14) }, () => parts[next(parts.length)]).join(''));
  });

  test.each(['`', '[', '||', '**a', '@', '> ', '👨‍', `👨‍${token('1')}`, 'https://..', '```a', '#_', '__a\n'])(
    'a long run of %j takes no time',
    (part) => {
      const start = performance.now();
      // With a marker in the text, it takes the slow way.
      richText(`${part.repeat(20_000 / part.length)}*`, { commands: true });
      // Each text has about 20,000 characters, so a pattern that rescans the rest from every
      // position would need some hundred million steps.
      expect(performance.now() - start).toBeLessThan(250);
    },
  );
});
