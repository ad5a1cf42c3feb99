import { expect, test } from 'vitest';
import { docxToHtml, htmlToDocx } from '.';
import contract from './contract.docx?url';
import markup from './contract.txt?raw';

const expected = markup.trim().split('\n');

/** One line for each block, without the usual alignment and the data of pictures. */
const inLines = (html: string): string[] =>
  html
    .replace(/ style="text-align:left"|text-align:left;/g, '')
    .replace(/base64,[^"]+| data-(?:from|number|for)="[^"]+"/g, '')
    .replace(/#[\dA-F]{6}/g, (colour) => colour.toLowerCase())
    .replace(/(?=<(?:p|h\d|li|td|hr)\b)/g, '\n')
    .trim()
    .split('\n');

test("another program's contract comes in whole, and a second time after saving", async () => {
  const html = await docxToHtml(await (await fetch(contract)).arrayBuffer());
  expect(inLines(html)).toEqual(expected);

  const surface = document.createElement('div');
  surface.innerHTML = html;
  const saved = await docxToHtml(await (await htmlToDocx(surface)).arrayBuffer());
  // Saved links have their style as formatting.
  const links = /<u><span style="color:#0563C1">(.*?)<\/span><\/u>/g;
  // In a new document, what was tracked is agreed to.
  const tracked = /<span contenteditable.*?<\/span>|<span role="insertion".*?>(.*?)<\/span>/g;
  expect(inLines(saved.replace(links, '$1'))).toEqual(expected.map((line) => line.replace(tracked, '$1')));
});
