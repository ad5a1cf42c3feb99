/*
 * Cuts, copies, pastes, undoes and redoes in a small Word document and checks that the saved file
 * reads like the sheet. Each case turns the same docx into HTML for a Surface and runs its steps
 * in order, each relying on the selection and clipboard that the steps before it left. The sheet's
 * lines are compared with the expected reading; then the file is saved, converted back and read
 * the same way.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { readZip, writeZip } from '#common/zip';
import { docxToHtml, htmlToDocx } from '#office/docx';
import { insertPageBreak } from './insert';
import { toggleList } from './lists';
import { Surface } from './surface';

const WORD = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
const NOTE = '<w:r><w:footnoteReference w:id="2"/></w:r>';
/**
 * `more` goes after the text but inside the paragraph, so the note and the box belong to a line.
 */
const line = (text: string, more = '') => `<w:p><w:r><w:t>${text}</w:t></w:r>${more}</w:p>`;
const entry = (text: string) =>
  `<w:p><w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
const cell = (...content: string[]) => `<w:tc>${content.join('')}</w:tc>`;
const BOX = `<w:r><w:drawing><w:txbxContent>${line('рамка')}</w:txbxContent></w:drawing></w:r>`;

const TEXT =
  line('альфа', NOTE) +
  line('бета', BOX) +
  ['раз', 'два', 'три'].map(entry).join('') +
  `<w:tbl><w:tr>${cell(line('лево'), line('ниже'))}${cell(line('право'))}</w:tr><w:tr>${cell(line('сумма'))}${cell(line('сто'))}</w:tr></w:tbl>` +
  line('омега');

/**
 * The surface listens for `selectionchange` on the document, which outlives the sheet. Without the
 * abort, listeners of earlier cases would still run in later ones.
 */
let life = new AbortController();
afterEach(() => {
  life.abort();
  life = new AbortController();
  document.body.replaceChildren();
});

async function open() {
  const text = `<w:document ${WORD}><w:body>${TEXT}<w:sectPr/></w:body></w:document>`;
  const bytes = new Uint8Array(await (await writeZip([['word/document.xml', text]], '')).arrayBuffer());
  const opened = { bytes, markup: await docxToHtml(bytes), lost: new Set<string>() };
  const surface = new Surface();
  surface.el.innerHTML = opened.markup;
  document.body.append(surface.el);
  surface.el.focus();
  surface.start(() => {}, life.signal);
  const save = async () => new Uint8Array(await (await htmlToDocx(surface.el, { opened })).arrayBuffer());
  return { surface, save };
}

/** The visible text of a document by lines, with its table cells. */
function readingOf(root: Element): string[] {
  // Matches come in document order, so a cell's bar stands before its lines, as in "| лево ниже |
  // право".
  const places = [...root.querySelectorAll('p, li, td, hr')].map((one) => {
    if (one.matches('td')) return '|';
    // Works on a copy, because inner blocks are taken out: an entry gives only its own words, and
    // the entries below it follow as matches of their own.
    const own = one.cloneNode(true) as Element;
    for (const inner of own.querySelectorAll('ul, ol, table, p')) inner.remove();
    return one.matches('hr') ? '---' : own.textContent!.trim();
  });
  // Drops empty lines, but an empty cell still shows by its bar.
  return places.filter(Boolean);
}

/**
 * Takes the first text node with these words, so of several copies the upper one. Words spread
 * over two nodes aren't found.
 */
const textIn = (surface: Surface, words: string): Text => {
  const texts = document.createTreeWalker(surface.el, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) if (texts.currentNode.textContent!.includes(words)) return texts.currentNode as Text;
  throw new Error(`"${words}" isn't there`);
};

/** Selects from the beginning of one text to the end of another, or with `atStart` to its beginning. */
const choose =
  (from: string, to: string, atStart = false) =>
  (surface: Surface) => {
    // With `atStart`, the selection stops before the first letter of `to`, so it covers whole
    // lines with their ends.
    const end = textIn(surface, to);
    getSelection()!.setBaseAndExtent(textIn(surface, from), 0, end, atStart ? 0 : end.length);
  };
/**
 * The offset counts from the start of the text node, not of the words. Once "альфа" is split at 2,
 * `caret('фа', 1)` finds "ьфа" and stands between "ь" and "фа".
 */
const caret =
  (words: string, at = 0) =>
  (surface: Surface) =>
    getSelection()!.collapse(textIn(surface, words), at);
const cut = () => userEvent.cut();
const copy = () => userEvent.copy();
const paste = () => userEvent.paste();
const undo = (surface: Surface) => surface.undo();
const redo = (surface: Surface) => surface.redo();

test.each<[string, ((surface: Surface) => unknown)[], string]>([
  [
    'whole lines, cut and put before another',
    [choose('альфа', 'раз', true), cut, caret('омега'), paste],
    'раз два три | лево ниже | право | сумма | сто альфа бета рамка омега',
  ],
  [
    'lines copied into a cell that comes before them, and once more below',
    [choose('сумма', 'омега'), copy, caret('бета', 2), paste, caret('право'), paste],
    'альфа бе | сумма | сто омегата рамка раз два три | лево ниже | | сумма | сто омегаправо | сумма | сто омега',
  ],
  [
    'entries moved up in their list, back, and up again',
    [choose('два', 'три'), cut, caret('раз'), paste, undo, redo],
    'альфа бета рамка два три раз | лево ниже | право | сумма | сто омега',
  ],
  [
    'a table put into a cell of its own copy',
    [choose('лево', 'омега', true), copy, caret('омега'), paste, choose('сумма', 'омега', true), cut, caret('ниже'), paste],
    'альфа бета рамка раз два три | лево | сумма | сто | лево ниже | право | сумма | сто ниже | право | омега |',
  ],
  [
    'a line cut in two, with a page break and a list between its halves',
    [
      caret('альфа', 2),
      insertPageBreak,
      caret('фа', 1),
      () => userEvent.keyboard('{Enter}'),
      choose('раз', 'два'),
      copy,
      caret('ф', 1),
      paste,
    ],
    'ал --- ь ф раз два а бета рамка раз два три | лево ниже | право | сумма | сто омега',
  ],
  [
    'entries that get bullets',
    [choose('раз', 'три'), (surface) => surface.restyle((lines) => toggleList(lines, 'ul'))],
    'альфа бета рамка раз два три | лево ниже | право | сумма | сто омега',
  ],
])('the file has what the sheet shows: %s', async (_, steps, reading) => {
  const { surface, save } = await open();
  for (const step of steps) await step(surface);
  const shown = readingOf(surface.el);
  expect(shown.join(' ')).toBe(reading);
  const saved = await save();
  const again = document.createElement('div');
  again.innerHTML = await docxToHtml(saved);
  // Compares arrays, not joined text, so that lines merged or split by saving are noticed too.
  expect(readingOf(again)).toEqual(shown);
  const text = await readZip(saved).get('word/document.xml')!.text();
  // However the text was moved, its note must be in the file exactly once.
  expect(text.match(/footnoteReference/g)).toHaveLength(1);
});
