/*
 * Checks the highlighter against tables of sample texts, then tests how files are classified by
 * name. The first table lists the marked tokens expected for each text, and its test also joins
 * all tokens to get the text back. Two further tests run over script, markup, style and Markdown
 * files: one compares every range of lines with the whole text, the other limits the time for long
 * repetitive input.
 */
import { expect, test } from 'vitest';
import { highlight, type Stretch } from './highlight';
import { fileIc, isText, languageOf } from './kinds';

/** "k if, f foo": only the marked tokens. */
const marks = (stretches: Stretch[]): string[] => stretches.flatMap(([text, mark]) => (mark ? [`${mark} ${text}`] : []));

test.each<[path: string, text: string, marked: string[]]>([
  ['a.js', 'if (x) foo (1)', ['k if', 'f foo', 'n 1']],
  ['a.js', 'foo\n(return)', ['f foo', 'k return']],
  ['a.js', 'obj.default = имя', ['k default']],
  ['a.js', 'x /* open\n"a"', ['c /* open\n"a"']],
  ['a.js', "'open\nx // end\n1", ["s 'open", 'c // end', 'n 1']],
  ['a.js', '`two\nlines {x}` "a\\"b"', ['s `two\nlines {x}`', 's "a\\"b"']],
  ['a.js', '1_000 3.14 1.5e3 1.5E3 1E3 0x1F', ['n 1_000', 'n 3.14', 'n 1.5e3', 'n 1']],
  ['a.json', '{"a": [1, true, "b"]}', ['s "a"', 'n 1', 'k true', 's "b"']],
  ['a.html', '<!DOCTYPE html><div class="a" id=\'b\' hidden>x</div><br/>', ['k div', 'f class', 's "a"', 'f id', "s 'b'", 'k div', 'k br']],
  ['a.html', '<!-- <b> --><!-- open <i>', ['c <!-- <b> -->', 'k i']],
  ['a.html', '<a href="x&amp;y"> <b', []],
  ['a.css', '/* a { */ a:hover { color: red;\n}', ['c /* a { */', 'k  a:hover ', 'f color']],
  ['a.css', 'a{margin-top:1px}\n/* open', ['k a', 'f margin-top']],
  ['a.md', '## Title\n#Title\n####### seven', ['k ## Title']],
  ['a.txt', 'if (x) 1', []],
])('%s: %j', (path, text, marked) => {
  const stretches = highlight(path, text);
  expect(marks(stretches)).toEqual(marked);
  expect(stretches.map(([part]) => part).join('')).toBe(text);
});

// The text opens comments, strings and a tag that run over line ends, so many ranges begin or end
// inside one.
test.each(['js', 'html', 'css', 'md'])('some lines of a %s are coloured as they are in the whole of it', (kind) => {
  const text = `a { /* b\n*/ 'c\\\n"d\n\`e\n// f\ng\` <!-- h\n<i j="k"\nl="m">\n--> foo\n(1) /*\ncolor: /* {\n# n */ if {\no: p // '\n/* q`;
  // One entry per character with its mark in front, since a range may cut a token in two: `ab`
  // marked `k` gives `ka`, `kb`, however it was split.
  const letters = (stretches: Stretch[]) => stretches.flatMap(([part, mark = '-']) => [...part].map((letter) => mark + letter));
  const whole = letters(highlight(`a.${kind}`, text));
  const starts = [0, ...[...text.matchAll(/\n/g)].map(({ index }) => index + 1), text.length];
  for (const from of starts) {
    // Equal ends stay in, so empty ranges are tested too and must give no characters.
    for (const to of starts.filter((one) => one >= from)) {
      expect(letters(highlight(`a.${kind}`, text, from, to)), `${from} to ${to}`).toEqual(whole.slice(from, to));
    }
  }
});

test.each(['js', 'html', 'css', 'md'])('the longest %s is coloured at once, whatever it holds', (kind) => {
  const odd = ['<!-- ', '/* a', '<a b ', '1', 'a', "a='", 'a="', ' ', '\n', '/', '`\\', '-', 'a ', 'a:', '{', '<', '# '];
  for (const piece of odd) {
    // Rounding up and cutting gives exactly 300,000 characters, the longest text that is still
    // highlighted.
    const text = piece.repeat(Math.ceil(300_000 / piece.length)).slice(0, 300_000);
    const start = performance.now();
    const stretches = highlight(`a.${kind}`, text);
    // An algorithm with quadratic time would take minutes.
    expect(performance.now() - start, JSON.stringify(piece)).toBeLessThan(2000);
    expect(stretches.reduce((sum, [part]) => sum + part.length, 0)).toBe(text.length);
  }
  // Nine characters and 300,000 more exceed the limit, so even these obvious tokens must come back
  // as a single unmarked stretch.
  const longer = `# a:{}<b>${'if '.repeat(100_000)}`;
  expect(highlight(`a.${kind}`, longer)).toEqual([[longer]]);
});

test('a file is known by its name', () => {
  expect(fileIc('notes.MD')).toEqual({ label: 'M', colour: '#90a4ae' });
  // `APP.JS` counts as plain text here because the language patterns, unlike those for icons,
  // distinguish upper and lower case.
  expect([languageOf('notes.MD'), languageOf('a.cjs'), languageOf('APP.JS')]).toEqual(['Текст', 'JavaScript', 'Текст']);
  expect(['Dockerfile', 'lib/.env', 'a.ts', 'img/a.svg'].every(isText)).toBe(true);
  expect(['data.bin', 'a.png', 'v1.2/a.mp3'].some(isText)).toBe(false);
});
