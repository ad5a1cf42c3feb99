/*
 * Checks the .docx writer from end to end: markup goes in, and the assertions read the XML and
 * media of the finished package. All but the last test go through write, which puts the markup on
 * the page, converts it and unzips the result. bodyOf and paragraphsOf reduce the main document to
 * values short enough for a table of cases. The last test calls the colour parser directly. A
 * browser environment with layout, canvas and image decoding is needed.
 */
import { expect, test } from 'vitest';
import { readZip } from '#common/zip';
import { htmlToDocx } from '.';
import { colorHex } from './write/format';

const PIXEL = 'data:image/gif;base64,R0lGODlhAgADAIAAAAAAAP///yH5BAAAAAAALAAAAAACAAMAAAIChF8AOw==';
/**
 * Encoded, so that its quotes don't end the src attribute it is put into.
 */
const DRAWING = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"/>')}`;

/**
 * The surface has to be on the page while htmlToDocx measures it, because shownWidth reads
 * computed padding and client widths, which need layout. The result maps each path in the package
 * to its file.
 */
async function write(markup: string, title?: string) {
  const surface = document.createElement('div');
  surface.innerHTML = markup;
  document.body.append(surface);
  const file = await htmlToDocx(surface, { title });
  surface.remove();
  return readZip(await file.arrayBuffer());
}

async function bodyOf(markup: string): Promise<Element> {
  const text = await (await write(markup)).get('word/document.xml')!.text();
  return new DOMParser().parseFromString(text, 'application/xml').querySelector('body')!;
}

/** Each paragraph as its style, list and level, indent in twips, and text. */
async function paragraphsOf(markup: string): Promise<string[]> {
  // A list shows as numId.ilvl, and missing properties drop out. So "ListParagraph 2.1 б" is list
  // 2 on its second level, while "ListParagraph 720 в" has an indent instead of a number.
  return [...(await bodyOf(markup)).querySelectorAll('p')].map((paragraph) => {
    const value = (name: string) => paragraph.querySelector(`:scope > pPr ${name}`)?.getAttribute(name === 'ind' ? 'w:left' : 'w:val');
    const list = value('numId') && `${value('numId')}.${value('ilvl')}`;
    return [value('pStyle'), list, value('ind'), value('jc'), paragraph.textContent].filter(Boolean).join(' ');
  });
}

// 720 is textIndent(0), given to a later paragraph of an entry whose first line already has the
// bullet. 600 is a margin of 40 px at 15 twips each. List 1 holds the bullets, so the first
// numbered list is 2; an inner list continues it on level 1, and a start of 2 opens list 3.
test.each([
  [
    'lists where they stand, one level deeper',
    '<ul><li>а<div><ol><li>б</li></ol></div>в<p>г</p></li><ul><li>д</li></ul></ul>',
    ['ListParagraph 1.0 а', 'ListParagraph 2.1 б', 'ListParagraph 720 в', 'ListParagraph 720 г', 'ListParagraph 1.1 д'],
  ],
  ['an entry in an entry', '<ol><li>а<li>б</li></li></ol>', ['ListParagraph 2.0 а', 'ListParagraph 2.0 б']],
  [
    'numbered lists that count for themselves',
    '<ol><li>а<ol><li>б</li></ol></li></ol><p>в</p><ol start="2"><li>г</li></ol>',
    ['ListParagraph 2.0 а', 'ListParagraph 2.1 б', 'в', 'ListParagraph 3.0 г'],
  ],
  [
    'loose text in a quotation',
    '<blockquote>а<p>б</p>в<ul><li>г</li></ul></blockquote>',
    ['Quote а', 'Quote б', 'Quote в', 'ListParagraph 1.0 г'],
  ],
  ['blocks inside inline elements and headings', '<b>а<p>б</p></b><h5><div>в</div>г</h5>', ['а', 'б', 'Heading3 в', 'Heading3 г']],
  ['unknown elements in a line', 'а <mark>б</mark> <label>в</label><!-- г --><style>д</style>', ['а б в']],
  ['blank lines', '<p><br></p><p>а<br></p><div></div>', ['', 'а', '']],
  ['lines of code', '<pre>а  б\n<br>в</pre>', ['Code а  б', 'Code', 'Code в']],
  [
    'alignment before text',
    '<p style="text-align:justify;margin-left:40px">а</p><div style="text-align:end"><p>б</p></div>',
    ['600 both а', 'right б'],
  ],
  ['an empty page', '', ['']],
  [
    'every part of a table',
    '<table><caption>а</caption><tfoot><tr><td>б</td></tr></tfoot><tr><th>в</th></tr></table>',
    ['а', 'в', 'б', ''],
  ],
])('keeps %s', async (_, markup, paragraphs) => expect(await paragraphsOf(markup)).toEqual(paragraphs));

test.each([
  ['<b>а</b>', '<w:b/><w:bCs/>'],
  ['<b>а<span style="font-weight:normal">б</span></b>', '<w:b/><w:bCs/>|'],
  ['<span style="text-decoration-line:underline line-through">а</span>', '<w:strike/><w:u w:val="single"/>'],
  [
    '<span style="font-size:13px;color:rgb(1,2,255);background:#abc">а</span>',
    '<w:color w:val="0102ff"/><w:sz w:val="20"/><w:szCs w:val="20"/><w:shd w:val="clear" w:color="auto" w:fill="aabbcc"/>',
  ],
  [
    '<font size="7" face="A&amp;B">а</font>',
    '<w:rFonts w:ascii="A&amp;B" w:hAnsi="A&amp;B" w:cs="A&amp;B"/><w:sz w:val="72"/><w:szCs w:val="72"/>',
  ],
])('the format of %s', async (markup, format) => {
  // Each run adds one string. A plain run adds an empty one, so the case with normal weight inside
  // bold ends in a bare bar.
  const runs = [...(await bodyOf(`<p>${markup}</p>`)).querySelectorAll('r')];
  // Serializing a fragment repeats the namespace declarations, which are cut out to compare just
  // the properties.
  expect(runs.map((run) => run.querySelector('rPr')?.innerHTML.replace(/ xmlns:\w+="[^"]*"/g, '') ?? '').join('|')).toBe(format);
});

// Line breaks, spaces and no-break spaces in a row shrink to one space unless white-space keeps
// them. An em space and a tab both become tab elements, and characters that XML 1.0 forbids vanish
// while their neighbours stay.
test.each([
  ['а\n   б \u00a0 в', 'а б в'],
  ['а\u2003б\tв', 'а[tab]б[tab]в'],
  ['а\u0001\uffffб &lt;w:t&gt;', 'аб <w:t>'],
  ['<span style="white-space:pre-wrap">а   б</span>', 'а   б'],
])('the text %j', async (markup, text) => {
  const body = await bodyOf(`<p>${markup}</p>`);
  // A tab element has no text of its own, so it gets a visible marker before textContent is
  // compared.
  for (const tab of body.querySelectorAll('tab')) tab.textContent = '[tab]';
  expect(body.textContent).toBe(text);
});

test('tables keep merged cells in their columns, and their last rows apart', async () => {
  const body = await bodyOf(
    '<table><tr><td rowspan="2">а</td><td colspan="2">б</td></tr><tr><td>в</td><td style="background:#ff0000">г</td></tr></table>' +
      '<table><tr><td>а</td></tr><tr><td class="vm"></td></tr><tr></tr></table>',
  );
  const cells = [...body.querySelectorAll('tr')].map((row) =>
    [...row.querySelectorAll('tc')].map((cell) => {
      const value = (name: string) => cell.querySelector(name)?.getAttribute('w:val') ?? '';
      return [cell.textContent, value('gridSpan'), value('vMerge')].join();
    }),
  );
  // The rowspan of а returns in the next row as an empty cell marked continue, which keeps в in
  // the second column. The vm class leads to the same mark, and the row without cells isn't
  // written.
  expect(cells).toEqual([['а,,restart', 'б,2,'], [',,continue', 'в,,', 'г,,'], ['а,,restart'], [',,continue']]);
  // The two paragraphs aren't in the markup: contentXml adds one between the tables and one after
  // the last.
  expect([...body.children].map((block) => block.localName)).toEqual(['tbl', 'p', 'tbl', 'p', 'sectPr']);
  expect(body.querySelectorAll('gridCol')[2]!.getAttribute('w:w')).toBe('3212');
});

test('pictures and links: what the file format lacks is drawn anew, what is lost or unsafe leaves the text', async () => {
  const files = await write(
    `<p><img src="${PIXEL}" style="width:1000px"><a href="https://example.org/?a&amp;b">а</a><img src="${DRAWING}"><img src="data:image/webp,x">` +
      '<a href="java\nscript:alert(1)">б</a><a href="#place">в</a></p>',
  );
  // The first seven entries are the fixed parts, and the media follow in the order of the text.
  // The WebP, whose data can't be decoded, takes no number.
  expect([...files.keys()].slice(7)).toEqual(['word/media/image1.gif', 'word/media/image2.png']);
  // Bytes 1 to 3 of a PNG file spell PNG, which shows that the SVG was converted and not just
  // renamed.
  expect([...(await files.get('word/media/image2.png')!.bytes()).subarray(1, 4)]).toEqual([...'PNG'].map((sign) => sign.charCodeAt(0)));
  const relations = await files.get('word/_rels/document.xml.rels')!.text();
  // The slice skips the relations for styles and numbering. Added ones begin at 11 and follow the
  // text; neither the script address nor #place gets one.
  expect([...relations.matchAll(/Id="(\w+)"[^>]*Target="([^"]+)"/g)].map(([, ...parts]) => parts.join(' ')).slice(2)).toEqual([
    'rId11 media/image1.gif',
    'rId12 https://example.org/?a&amp;b',
    'rId13 media/image2.png',
  ]);
  const body = await files.get('word/document.xml')!.text();
  // The width of 1000 px is cut to the limit of 640, and the height of 960 keeps the proportions.
  expect([...body.matchAll(/<wp:extent cx="(\d+)" cy="(\d+)"/g)].map(([, x, y]) => [Number(x) / 9525, Number(y) / 9525])).toEqual([
    [640, 960],
    [40, 20],
  ]);
});

test("a phone's upright photo stands upright without the note that says so", async () => {
  const canvas = new OffscreenCanvas(40, 20);
  canvas.getContext('2d')!.fillRect(0, 0, 40, 20);
  const photo = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer());
  const note = [
    0xff,
    0xe1,
    0,
    34,
    ...new TextEncoder().encode('Exif\0\0MM\0*'),
    0,
    0,
    0,
    8,
    0,
    1,
    1,
    0x12,
    0,
    3,
    0,
    0,
    0,
    1,
    0,
    6,
    0,
    0,
    0,
    0,
    0,
    0,
  ];
  // JPEG data starts with a two-byte marker, and the note goes directly behind it, ahead of the
  // rest of the photo.
  const turned = new Blob([photo.subarray(0, 2), new Uint8Array(note), photo.subarray(2)], { type: 'image/jpeg' });
  const address = URL.createObjectURL(turned);
  // The blob address must stay valid until write is done, because loadPicture fetches it.
  const stored = await (await write(`<p><img src="${address}"></p>`)).get('word/media/image1.jpg')!.bytes();
  URL.revokeObjectURL(address);
  // Read without applying an orientation: otherwise an unchanged copy with its note would also
  // measure 20 by 40 and pass.
  const { width, height } = await createImageBitmap(new Blob([stored]), { imageOrientation: 'none' });
  expect([width, height]).toEqual([20, 40]);
});

test('every part of the package is there and proper XML', async () => {
  const files = await write('<p>а</p>', 'Акт & "смета".docx');
  expect([...files.keys()]).toEqual([
    '[Content_Types].xml',
    '_rels/.rels',
    'docProps/core.xml',
    'word/document.xml',
    'word/styles.xml',
    'word/numbering.xml',
    'word/_rels/document.xml.rels',
  ]);
  for (const [name, file] of files) {
    const part = new DOMParser().parseFromString(await file.text(), 'application/xml');
    // DOMParser doesn't throw on bad XML but returns a document with a parsererror element. The
    // name tells which part failed.
    expect(part.querySelector('parsererror')?.textContent, name).toBeUndefined();
    if (name === 'docProps/core.xml') expect(part.querySelector('title')!.textContent).toBe('Акт & "смета".docx');
  }
});

// Partial transparency is dropped, so an alpha of 0.5 gives plain ff0000, while 0 counts as no
// colour. Hexadecimal digits keep their case.
test.each([
  ['rgb(1, 2, 3)', '010203'],
  ['rgba(255, 0, 0, 0.5)', 'ff0000'],
  ['rgba(0, 0, 0, 0)', undefined],
  ['#abc', 'aabbcc'],
  ['#A1b2C3', 'A1b2C3'],
  ['red', undefined],
  ['', undefined],
])('the colour %j', (colour, hex) => expect(colorHex(colour)).toBe(hex));
