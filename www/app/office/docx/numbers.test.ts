/*
 * Changes a small contract on the sheet, numbers its clauses and compares the labels with those
 * that come back after saving and reading again. Every case goes through the same steps: zip,
 * read, change, number, save, read. One expected string serves both sides, so the sheet and the
 * file can't drift apart unnoticed. The last test does the same for a sheet that was never a file.
 */
import { expect, test } from 'vitest';
import { writeZip } from '#common/zip';
import { docxToHtml, htmlToDocx, numbersOf } from '.';

const WORD = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
/**
 * The second label repeats the first number, so a wrong count on level 0 shows in the clauses
 * below it too.
 */
const LEVELS = ['%1.', '%1.%2.', '%3)']
  .map(
    (label, at) =>
      `<w:lvl w:ilvl="${at}"><w:numFmt w:val="${at === 2 ? 'russianLower' : 'decimal'}"/><w:lvlText w:val="${label}"/></w:lvl>`,
  )
  .join('');
const clause = (level: number, text: string, style = '') =>
  `<w:p><w:pPr>${style && `<w:pStyle w:val="${style}"/>`}<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="4"/></w:numPr></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;

const PARTS: [string, string][] = [
  [
    'word/document.xml',
    `<w:document ${WORD}><w:body>${clause(0, 'Предмет', 'heading2')}${clause(1, 'товар')}${clause(1, 'место')}${clause(0, 'Цена', 'heading2')}\
<w:p><w:r><w:t>и вот она</w:t></w:r></w:p>${clause(1, 'сумма')}${clause(2, 'налог')}${clause(1, 'срок')}<w:sectPr/></w:body></w:document>`,
  ],
  [
    'word/numbering.xml',
    `<w:numbering ${WORD}><w:abstractNum w:abstractNumId="0">${LEVELS}</w:abstractNum><w:num w:numId="4"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
  ],
];

/**
 * Compares the beginning, because the text of an entry includes the lists nested in it.
 */
const find = (sheet: HTMLElement, text: string) =>
  [...sheet.querySelectorAll<HTMLElement>('li, h2')].find((one) => one.textContent!.startsWith(text))!;
/**
 * In document order. Lines without the attribute are left out, but an empty label would show as an
 * extra blank.
 */
const labels = (sheet: HTMLElement) =>
  [...sheet.querySelectorAll<HTMLElement>('[data-label]')].map(({ dataset }) => dataset.label).join(' ');

// Unchanged, Цена raises level 0 to 2 and restarts level 1, so сумма is 2.1. in spite of the plain
// paragraph before it. The new clause has no place of its own and takes that of its neighbours,
// which makes it 1.3.
test.each<[string, (sheet: HTMLElement) => unknown, string]>([
  ['nothing', () => {}, '1. 1.1. 1.2. 2. 2.1. а) 2.2.'],
  ['a clause that is gone', (sheet) => find(sheet, 'товар').remove(), '1. 1.1. 2. 2.1. а) 2.2.'],
  ['a heading that has no number any more', (sheet) => delete find(sheet, 'Предмет').dataset.number, '1.1. 1.2. 1. 1.1. а) 1.2.'],
  ['a new clause', (sheet) => find(sheet, 'место').after(document.createElement('li')), '1. 1.1. 1.2. 1.3. 2. 2.1. а) 2.2.'],
  [
    'a clause below another',
    (sheet) => {
      const list = document.createElement('ol');
      const last = find(sheet, 'срок');
      // The new list comes after the one with налог, inside the entry сумма. Appending срок moves
      // it from depth 1 to 2, so its level becomes 1 + (2 − 1) = 2 and it continues after а) as
      // б).
      last.previousElementSibling!.querySelector('ol')!.after(list);
      list.append(last);
    },
    '1. 1.1. 1.2. 2. 2.1. а) б)',
  ],
])('clauses have the numbers that the file will give them, after %s', async (_, change, expected) => {
  const bytes = new Uint8Array(await (await writeZip(PARTS, '')).arrayBuffer());
  const opened = { bytes, markup: await docxToHtml(bytes), lost: new Set<string>() };
  const sheet = document.createElement('article');
  sheet.innerHTML = opened.markup;
  change(sheet);
  (await numbersOf(bytes))(sheet);
  expect(labels(sheet)).toBe(expected);
  const saved = document.createElement('article');
  // Saving gets the opened file as well, since the numbering that the places refer to is in there.
  saved.innerHTML = await docxToHtml(await (await htmlToDocx(sheet, { opened })).arrayBuffer());
  expect(labels(saved)).toBe(expected);
});

test('an entry that only contains a list has no number, neither on the sheet nor in the file', async () => {
  const sheet = document.createElement('article');
  sheet.innerHTML = '<ol><li><ol><li>а</li></ol></li><li>б</li></ol>';
  (await numbersOf())(sheet);
  // The outer entry has the empty label. The other two have no place in a file, so they get no
  // label at all.
  expect([...sheet.querySelectorAll('li')].map(({ dataset }) => dataset.label)).toEqual(['', undefined, undefined]);
  const saved = document.createElement('article');
  saved.innerHTML = await docxToHtml(await (await htmlToDocx(sheet)).arrayBuffer());
  expect(labels(saved)).toBe('1. 1.');
});
