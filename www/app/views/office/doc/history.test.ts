/*
 * Plays random editing commands at random places of a small document and checks two things after
 * each run. Saving against the opened file must give the same lines as saving the sheet afresh,
 * and undoing must bring back the DOM as it was at the start. Both saved files are read back
 * through the converter and reduced to plain lines, so only text and its surroundings are
 * compared.
 */
import { expect, test } from 'vitest';
import { docxToHtml, htmlToDocx } from '#office/docx';
import { insertPageBreak } from './insert';
import { toggleList } from './lists';
import { indent, outdent, setStyle } from './styles';
import { Surface } from './surface';

const DOCUMENT =
  '<h1>Акт</h1><p>один <b>два</b> три</p><ul><li>a<ul><li>b</li></ul></li><li>c</li></ul><blockquote><p>q</p><p>r</p></blockquote>' +
  '<table><tbody><tr><td>x</td><td>y</td></tr><tr><td>z</td><td><br></td></tr></tbody></table><p>конец</p><ol><li>d</li><li>e</li></ol>';

function paste({ el }: Surface): void {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/html', '<p>раз</p><p>два</p>');
  // A paste event dispatched by a script inserts nothing by itself, so text appears only if a
  // listener of the surface puts it there.
  el.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

/**
 * Failure messages print indexes into this array. Reordering it or adding an entry also changes
 * which commands the fixed seed plays.
 */
const COMMANDS: ((surface: Surface) => unknown)[] = [
  (surface) => surface.restyle((lines) => setStyle(lines, 'h1')),
  (surface) => surface.restyle((lines) => setStyle(lines, 'p')),
  (surface) => surface.restyle((lines) => setStyle(lines, 'blockquote')),
  (surface) => surface.restyle((lines) => toggleList(lines, 'ul')),
  (surface) => surface.restyle((lines) => toggleList(lines, 'ol')),
  (surface) => surface.restyle(indent),
  (surface) => surface.restyle(outdent),
  (surface) => surface.format('bold'),
  (surface) => surface.format('removeFormat'),
  (surface) => surface.setSize('20'),
  insertPageBreak,
  paste,
  () => document.execCommand('insertText', false, 'ы'),
  () => document.execCommand('insertParagraph'),
  () => document.execCommand('delete'),
  () => document.execCommand('forwardDelete'),
  (surface) => surface.undo(),
  (surface) => surface.redo(),
];

/** The lines of a file as text, with bullets, numbers, quotations, cells and page breaks. */
async function linesOf(file: Blob): Promise<string[]> {
  const root = document.createElement('div');
  root.innerHTML = await docxToHtml(await file.arrayBuffer());
  const lines = [...root.querySelectorAll('p, h1, li, hr')].map((line) => {
    // The sublists are removed from a copy, because their items are still to be read from the tree
    // as lines of their own.
    const own = line.cloneNode(true) as Element;
    for (const inner of own.querySelectorAll('ul, ol')) inner.remove();
    const text = own.textContent!.replace(/\s+/g, ' ').trim();
    if (line.localName === 'hr') return 'page';
    const around = ['td', 'blockquote', 'li'].filter((name) => line.closest(name));
    // An item "a" in a bulleted list gives "li li ul a". Within a table cell the name of the block
    // is left blank, and a line without text gives an empty string, which is dropped below.
    return text && [...around, line.closest('td') ? '' : line.localName, line.closest('ul, ol')?.localName, text].join(' ');
  });
  return lines.filter(Boolean);
}

test('whatever was done, wherever, the file that was opened says what the sheet shows, and all of it can be taken back', async () => {
  const first = document.createElement('div');
  first.innerHTML = DOCUMENT;
  const bytes = new Uint8Array(await (await htmlToDocx(first)).arrayBuffer());
  const markup = await docxToHtml(bytes);
  let seed = 1;
  // The seed is fixed and carries on from run to run, so a failure repeats exactly, but a later
  // run can't be replayed without the earlier ones.
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
  const somewhere = (el: HTMLElement): [Node, number] => {
    const nodes: Node[] = [el];
    const walker = document.createTreeWalker(el);
    while (walker.nextNode()) nodes.push(walker.currentNode);
    const node = nodes[random(nodes.length)];
    // The added 1 allows the position after the last character or child.
    return [node, random((node instanceof Text ? node.length : node.childNodes.length) + 1)];
  };
  for (let run = 0; run < 60; run++) {
    const life = new AbortController();
    const surface = new Surface();
    const { el } = surface;
    el.innerHTML = markup;
    const before = el.cloneNode(true);
    document.body.append(el);
    el.focus();
    surface.start(() => {}, life.signal);
    const done: number[] = [];
    for (let step = 0; step < 10; step++) {
      const from = somewhere(el);
      // About half of the selections are just a caret.
      getSelection()!.setBaseAndExtent(...from, ...(random(2) ? from : somewhere(el)));
      done.push(random(COMMANDS.length));
      COMMANDS[done.at(-1)!](surface);
      // `MutationObserver` reports the changes in a microtask after the command.
      await Promise.resolve();
    }
    const saved = await linesOf(await htmlToDocx(el, { opened: { bytes, markup, lost: new Set() } }));
    expect(saved, `run ${run}: ${done}`).toEqual(await linesOf(await htmlToDocx(el)));
    // Undo does nothing once no step is left, so 20 calls for ten commands do no harm.
    for (let i = 0; i < 20; i++) surface.undo();
    // `isEqualNode` tells a split text node from a whole one, so equal HTML alone wouldn't pass.
    expect(el.isEqualNode(before), `run ${run}: ${done}`).toBe(true);
    life.abort();
    el.remove();
  }
});
