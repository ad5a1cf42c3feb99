/*
 * Checks in a browser what commands, keys and pasted content make of the sheet's HTML. `open`
 * turns marked markup into a running Surface with a selection, an action changes it, and the
 * resulting HTML is compared with the expected one. The cases of the large table are also undone
 * to the first state and redone to the last. Dragging, pictures and links have tests of their own,
 * and an abort after each test ends the listeners that a surface put on the document.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { insertPageBreak, insertPicture } from './insert';
import { toggleList } from './lists';
import { align, indent, outdent, setStyle } from './styles';
import { Surface } from './surface';

let life = new AbortController();
afterEach(() => {
  life.abort();
  life = new AbortController();
  document.body.replaceChildren();
});

/** Opens a document. "[" and "]" mark the selection, "|" the caret. */
function open(markup: string): Surface {
  const surface = new Surface();
  const { el } = surface;
  el.innerHTML = markup;
  document.body.append(el);
  el.focus();
  const ends: [Node, number][] = [];
  const texts = document.createTreeWalker(el, NodeFilter.SHOW_TEXT);
  // Takes the marks out one by one and searches the same text again after each, so every offset
  // fits the text without the earlier marks. "a[b]" gives 1, then "ab]" gives 2, and "ab" is left.
  for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null)
    for (let at = text.data.search(/[[\]|]/); at >= 0; at = text.data.search(/[[\]|]/)) {
      text.deleteData(at, 1);
      ends.push([text, at]);
    }
  // A single mark serves as both ends, which makes a caret. The signs aren't told apart: the first
  // one found is the anchor. Markup without a mark would throw here.
  const [from, to = from] = ends;
  getSelection()!.setBaseAndExtent(...from!, ...to!);
  // Starts once the marks are gone, so that they aren't part of what undo returns to.
  surface.start(() => {}, life.signal);
  return surface;
}

/**
 * A line that the selection only touches at its beginning doesn't count: in "[ab" and "]cd", just
 * the first becomes a heading.
 */
const h1 = (surface: Surface) => surface.restyle((lines) => setStyle(lines, 'h1'));
/**
 * Also takes lines out of lists and quotations. With the caret in the second of three quoted
 * lines, the third moves to a copy of the quotation, and the second lands between the two.
 */
const plain = (surface: Surface) => surface.restyle((lines) => setStyle(lines, 'p'));
const quote = (surface: Surface) => surface.restyle((lines) => setStyle(lines, 'blockquote'));
/**
 * Removes the bullets if all lines have them already. Otherwise a new list joins its neighbours:
 * for "b" between the lists of "a" and "c", it first takes in "c", then the list of "a" takes in
 * both.
 */
const bullets = (surface: Surface) => surface.restyle((lines) => toggleList(lines, 'ul'));
/**
 * Numbering goes on after an entry that leaves its list. When "b" leaves "a, b, d", the list of
 * "c" below it takes in "d" and starts at 1 + 1 = 2: the old start plus the one entry left there.
 */
const numbers = (surface: Surface) => surface.restyle((lines) => toggleList(lines, 'ol'));
/**
 * An entry goes into a list inside the entry before it, so the first one of a list can't move.
 * Other lines get 48px more margin.
 */
const deeper = (surface: Surface) => surface.restyle(indent);
/**
 * Entries after the one that moves out become its children: "b" takes "c" along in a new list. For
 * a paragraph, 48 - 48 leaves no margin, and the empty `style` attribute is removed as well.
 */
const back = (surface: Surface) => surface.restyle(outdent);
/**
 * Toggles by what the text looks like, not by its tags: a heading is bold already, so `bold` makes
 * a word in it normal.
 */
const look = (command: string, value?: string) => (surface: Surface) => surface.format(command, value);
/**
 * The browser inserts nothing for an event made by a script, so whatever changes is the work of
 * the surface's own handler. It reads the data from the event, not from the real clipboard.
 */
const paste = (type: string, text: string) => (surface: Surface) => {
  const clipboardData = new DataTransfer();
  clipboardData.setData(type, text);
  surface.el.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
};
const keys = (text: string) => () => userEvent.keyboard(text);

test('words that are dragged out of a heading look like those around them', async () => {
  const { el } = open('<h1>one two|</h1><p>three</p>');
  const [heading, line] = el.children;
  // Only selected text can be dragged. The drag begins on "one" and ends at the left edge of the
  // line, before "three".
  getSelection()!.setBaseAndExtent(heading.firstChild!, 0, heading.firstChild!, 3);
  await userEvent.dragAndDrop(heading, line, { sourcePosition: { x: 10, y: 10 }, targetPosition: { x: 1, y: 8 } });
  expect(line.outerHTML).toBe('<p>onethree</p>');
});

test('a picture that is put in tells nothing of where it was taken', async () => {
  const surface = open('<p>a|</p>');
  const photo = atob('R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAkQBADs=').replace(',', '!\xfe\x05Place\0,');
  // `atob` gives one character per byte, so the character codes are the bytes of the picture.
  await insertPicture(surface, new Blob([Uint8Array.from(photo, (sign) => sign.charCodeAt(0))], { type: 'image/gif' }));
  const { src } = surface.el.querySelector('img')!;
  // Everything but the added block must be kept byte for byte. The part of `src` after its comma
  // is the Base64 data.
  expect(atob(src.split(',')[1])).toBe(photo.replace('!\xfe\x05Place\0', ''));
});

// Each row has a name, the markup with its marks, the action and the expected HTML, written
// without any `<br>`.
test.each<[string, string, (surface: Surface) => unknown, string]>([
  ['a heading of two paragraphs', '<p>a[b</p><p>c]d</p><p>e</p>', h1, '<h1>ab</h1><h1>cd</h1><p>e</p>'],
  ['three clicks mean one line', '<p>[ab</p><p>]cd</p>', h1, '<h1>ab</h1><p>cd</p>'],
  ['a heading of a list entry', '<ul><li>a</li><li>b|</li><li>c</li></ul>', h1, '<ul><li>a</li></ul><h1>b</h1><ul><li>c</li></ul>'],
  ['a heading keeps its side', '<p style="text-align: center">|a</p>', h1, '<h1 style="text-align: center">a</h1>'],
  ['a quotation', '<h2>a|</h2>', quote, '<blockquote><p>a</p></blockquote>'],
  [
    'no quotation',
    '<blockquote><p>a</p><p>b|</p><p>c</p></blockquote>',
    plain,
    '<blockquote><p>a</p></blockquote><p>b</p><blockquote><p>c</p></blockquote>',
  ],
  [
    'bare text in a cell',
    '<table><tbody><tr><td>a|</td></tr></tbody></table>',
    h1,
    '<table><tbody><tr><td><h1>a</h1></td></tr></tbody></table>',
  ],
  ['a list of lines', '<h1>[a</h1><p>b]</p><p>c</p>', bullets, '<ul><li>a</li><li>b</li></ul><p>c</p>'],
  ['a list that goes on', '<ul><li>a</li></ul><p>|b</p><ul><li>c</li></ul>', bullets, '<ul><li>a</li><li>b</li><li>c</li></ul>'],
  ['numbers in place of bullets', '<ul><li>a|</li><li>b</li></ul>', numbers, '<ol><li>a</li><li>b</li></ol>'],
  ['lines of a list', '<ul><li>[a</li><li>b<ul><li>c]</li></ul></li></ul>', bullets, '<p>a</p><p>b</p><p>c</p>'],
  [
    'numbers go on after a line between them',
    '<ol><li>a</li><li>b|<ol><li>c</li></ol></li><li>d</li></ol>',
    numbers,
    '<ol><li>a</li></ol><p>b</p><ol start="2"><li>c</li><li>d</li></ol>',
  ],
  [
    'and are one list again',
    '<ol><li>a</li></ol><p>b|</p><ol start="2"><li>c</li></ol>',
    numbers,
    '<ol><li>a</li><li>b</li><li>c</li></ol>',
  ],
  ['an entry below another', '<ul><li>a</li><li>b|</li><li>c</li></ul>', deeper, '<ul><li>a<ul><li>b</li></ul></li><li>c</li></ul>'],
  ['the first entry stays', '<ul><li>a|</li><li>b</li></ul>', deeper, '<ul><li>a</li><li>b</li></ul>'],
  ['an entry one level out', '<ul><li>a<ul><li>b|</li><li>c</li></ul></li></ul>', back, '<ul><li>a</li><li>b<ul><li>c</li></ul></li></ul>'],
  ['an indented paragraph', '<p>a|</p>', deeper, '<p style="margin-left: 48px;">a</p>'],
  ['and back', '<p style="margin-left: 48px;">a|</p>', back, '<p>a</p>'],
  ['a side', '<p>a|</p>', (surface) => surface.restyle((lines) => align(lines, 'right')), '<p style="text-align: right;">a</p>'],
  [
    'a page break in a list',
    '<ol><li>a<ol><li>b|</li></ol></li><li>c</li></ol>',
    insertPageBreak,
    '<ol><li>a<ol><li>b</li></ol></li></ol><hr class="pb"><ol start="2"><li>c</li></ol>',
  ],
  ['a page break in a line', '<h1>a|b</h1>', insertPageBreak, '<h1>a</h1><hr class="pb"><h1>b</h1>'],
  [
    'a page break before an entry',
    '<ol><li>a</li><li>|b</li></ol>',
    insertPageBreak,
    '<ol><li>a</li></ol><hr class="pb"><ol start="2"><li>b</li></ol>',
  ],
  [
    'a page break in a cell',
    '<table><tbody><tr><td>a|b</td></tr></tbody></table>',
    insertPageBreak,
    '<table><tbody><tr><td><p>a</p><hr class="pb"><p>b</p></td></tr></tbody></table>',
  ],
  ['a page break at the end', '<p>a|</p>', insertPageBreak, '<p>a</p><hr class="pb"><p></p>'],
  [
    'Enter ends a list',
    '<ul><li>a<ul><li>b|</li></ul></li><li>c</li></ul>',
    keys('{Enter}{Enter}d{Enter}{Enter}e'),
    '<ul><li>a<ul><li>b</li></ul></li><li>d</li></ul><p>e</p><ul><li>c</li></ul>',
  ],
  ['Enter ends a quotation', '<blockquote><p>a|</p></blockquote>', keys('{Enter}{Enter}b'), '<blockquote><p>a</p></blockquote><p>b</p>'],
  ['Backspace joins lines', '<h1>a</h1><p>|b<b>c</b></p>', keys('{Backspace}'), '<h1>ab<b>c</b></h1>'],
  ['Backspace takes the bullet first', '<ul><li>a</li><li>|b</li></ul>', keys('{Backspace}'), '<ul><li>a</li></ul><p>b</p>'],
  ['Delete joins lines', '<p>a|</p><h1>b</h1><p>c</p>', keys('{Delete}'), '<p>ab</p><p>c</p>'],
  ['a line that is deleted as a whole', '<h1>[a</h1><p>]b</p>', keys('{Delete}'), '<p>b</p>'],
  ['writing over several lines', '<h1>a[b</h1><ul><li>c</li><li>d]e</li></ul>', keys('x'), '<h1>axe</h1>'],
  ['an empty document', '<h1>[a</h1><p>b]</p>', keys('{Delete}c{Enter}d'), '<p>c</p><p>d</p>'],
  [
    'bold',
    '<p>a[b<i>c</i></p><p>d]e</p>',
    look('bold'),
    '<p>a<span style="font-weight: bold;">b</span><i><span style="font-weight: bold;">c</span></i></p><p><span style="font-weight: bold;">d</span>e</p>',
  ],
  [
    'bold by a key that the browser may have other plans for',
    '<p>[a]</p>',
    ({ el }) => el.dispatchEvent(new KeyboardEvent('keydown', { key: 'и', code: 'KeyB', ctrlKey: true, bubbles: true })),
    '<p><span style="font-weight: bold;">a</span></p>',
  ],
  ['bold no more', '<p><b>a[b]<i>c</i></b></p>', look('bold'), '<p><b>a</b>b<b><i>c</i></b></p>'],
  [
    'bold again',
    '<p><b>a<span style="font-weight: normal">[b]</span></b></p>',
    look('bold'),
    '<p><b>a<span style="font-weight: bold;">b</span></b></p>',
  ],
  ['a heading with a thin word', '<h1>a[b]</h1>', look('bold'), '<h1>a<span style="font-weight: normal;">b</span></h1>'],
  [
    'underlined, but struck through still',
    '<p><span style="text-decoration: underline line-through;">a[b]</span></p>',
    look('underline'),
    '<p><span style="text-decoration: underline line-through;">a</span><span style="text-decoration: line-through;">b</span></p>',
  ],
  [
    'a colour over others',
    '<p>[a<span style="color: red;">b]</span></p>',
    look('foreColor', 'blue'),
    '<p><span style="color: blue;">a</span><span style="color: blue;">b</span></p>',
  ],
  [
    'no look but the link',
    '<p><b>a<a href="https://a.example"><i>[b</i></a>c]</b></p>',
    look('removeFormat'),
    '<p><b>a</b><a href="https://a.example">b</a>c</p>',
  ],
  ['lines pasted over others', '<h1>a[b</h1><p>c]d</p>', paste('text/plain', 'x\ny'), '<h1>ax</h1><h1>yd</h1>'],
  [
    'a foreign page leaves its dark colours and handlers',
    '<p>a|</p>',
    paste(
      'text/html',
      '<div class="x" style="position:fixed"><span style="color:#eee;background-color:#111;font-size:14px" onclick="f()">b</span><em>c</em></div><script>1</script>',
    ),
    '<p>ab<em>c</em></p>',
  ],
  [
    'headings leave the size that their page gave them, chosen ones stay',
    '<p>a|</p><p>d</p>',
    paste('text/html', '<h1 style="font-size:20pt">b</h1><p><span style="font-size:14pt">c</span></p>'),
    '<p>a</p><h1>b</h1><p><span style="font-size:14pt">c</span></p><p>d</p>',
  ],
  [
    'lines pasted into a line',
    '<h1>a|d</h1>',
    paste('text/html', '<div><p>b</p><ul><li><p>x</p></li></ul><div>c</div></div>'),
    '<h1>ab</h1><ul><li>x</li></ul><h1>cd</h1>',
  ],
  [
    'a whole line pasted before another',
    '<h1>|d</h1>',
    paste('text/html', '<p>b</p><br class="Apple-interchange-newline">'),
    '<p>b</p><h1>d</h1>',
  ],
  [
    'entries pasted among entries, which keep those below them',
    '<ol><li>a|<ol><li>d</li></ol></li></ol>',
    paste('text/html', '<ul><li>b</li><li>c</li></ul>'),
    '<ol><li>a</li><li>b</li><li>c<ol><li>d</li></ol></li></ol>',
  ],
  [
    'a heading beside a table in an entry',
    '<ul><li><table><tbody><tr><td>a</td></tr></tbody></table>b|</li></ul>',
    h1,
    '<table><tbody><tr><td>a</td></tr></tbody></table><h1>b</h1>',
  ],
  ['words out of a heading', '<p>a|d</p>', paste('text/html', '<h1 style="font-size:20pt">b</h1>'), '<p>abd</p>'],
  [
    'writing goes on after what another program had copied',
    '<p>a|</p><p>d</p>',
    async (surface) => {
      paste('text/html', '<html><body>\n<!--StartFragment--><p>b</p><p>c</p><!--EndFragment-->\n</body></html>')(surface);
      // The typed letter shows where the paste left the caret: after "c", not in the line below.
      await userEvent.keyboard('x');
    },
    '<p>ab</p><p>cx</p><p>d</p>',
  ],
  [
    'a style on the whole document, and another one',
    '<p>|a</p><p>b</p>',
    (surface) => {
      // Puts both ends of the selection on the sheet itself instead of in a text. The second
      // command then works with the selection that the first one left.
      getSelection()!.selectAllChildren(surface.el);
      h1(surface);
      bullets(surface);
    },
    '<ul><li>a</li><li>b</li></ul>',
  ],
])('%s', async (_, before, act, after) => {
  const surface = open(before);
  const start = surface.el.innerHTML;
  await act(surface);
  // Empty lines may hold a `<br>`, which the expected HTML leaves out.
  expect(surface.el.innerHTML.replaceAll('<br>', '')).toBe(after);
  // Lets microtasks that are already waiting run before the final state is read.
  await Promise.resolve();
  const end = surface.el.innerHTML;
  // Most rows make fewer than ten steps. The surplus calls must change nothing, neither here nor
  // in the redo below.
  for (let i = 0; i < 10; i++) surface.undo();
  expect(surface.el.innerHTML).toBe(start);
  for (let i = 0; i < 10; i++) surface.redo();
  expect(surface.el.innerHTML).toBe(end);
});

test('a link whose text is another address shows the real one before it opens', async () => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  // The first link's text names another host than its `href`. The second's text only lacks the
  // scheme and path, which needs no question.
  const { el } = open('<p>|<a href="https://evil.example/">https://bank.example</a> <a href="https://bank.example/a">bank.example</a></p>');
  const [evil, good] = el.querySelectorAll('a');
  // The surface follows links only with Ctrl or Meta held, and its listener sits on the sheet, so
  // the click has to bubble.
  const follow = (link: HTMLElement) => link.dispatchEvent(new MouseEvent('click', { ctrlKey: true, bubbles: true, cancelable: true }));
  follow(evil);
  await vi.waitFor(() => expect(document.querySelector('.modal')?.textContent).toContain('https://evil.example/'));
  // The dialog is still unanswered here, so nothing may have been opened. The exact list of calls
  // below confirms this for the first link once more.
  expect(opened).not.toHaveBeenCalled();
  follow(good);
  await vi.waitFor(() => expect(opened.mock.calls.map(([address]) => address)).toEqual(['https://bank.example/a']));
  opened.mockRestore();
});
