/*
 * Builds small Word files in memory, reads them and compares the whole markup. The helpers below
 * write the XML of runs, paragraphs and list entries, and read() packs a body together with the
 * same styles, lists and links each time. Cases therefore refer to these by id: a style by its
 * short name, a list by its position from 1, a link by its key. Attributes that tie the markup to
 * the file are removed before comparing.
 */
import { expect, test } from 'vitest';
import { writeZip } from '#common/zip';
import { docxToHtml } from '.';

const NAMESPACES =
  'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" ' +
  'xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" ' +
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" ' +
  'xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing"';

/**
 * Ids and names. Sub and Law can only be recognised by their names, as their ids say nothing about
 * a heading or a quotation.
 */
const STYLES = [
  ['H2', 'heading 2'],
  ['H7', 'heading 7'],
  ['Sub', 'Подзаголовок'],
  ['Law', 'Цитата'],
];

const level = (at: number, format: string, label: string) =>
  `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${label}"/></w:lvl>`;
/**
 * The position plus one is the number that entry() takes: 1 has bullets, 2 and 3 count on two
 * levels, and 4 shows nothing. In list 3 the second level repeats the first number in its format,
 * as in I.1.
 */
const LISTS = [
  level(0, 'bullet', '•'),
  level(0, 'decimal', '%1)') + level(1, 'lowerLetter', '%2)'),
  level(0, 'upperRoman', '%1.') + level(1, 'decimal', '%1.%2.'),
  level(0, 'none', ''),
];

/**
 * The keys become relationship ids. The values go into the XML as they are, so they are escaped
 * here: the parser turns the reference in the script address into a real line break. The pictures
 * are relative to the word folder.
 */
const LINKS = {
  site: 'https://example.org/?a=1&amp;b',
  script: 'java&#10;script:alert(1)',
  data: ' DATA:text/html,x',
  picture: 'media/a.png',
  poster: 'media/b.png',
};

/** The beginning of a PNG picture with this size. */
function png(width: number, height: number): Uint8Array<ArrayBuffer> {
  // Eight bytes of signature, four of chunk length and four of chunk type, so the width begins at
  // 16 and the height at 20. There are no pixels, which is enough for a reader that looks at the
  // size.
  const bytes = Uint8Array.from([...'\x89PNG\r\n\x1a\n\0\0\0\rIHDR\0\0\0\0\0\0\0\0'], (sign) => sign.charCodeAt(0));
  const data = new DataView(bytes.buffer);
  // DataView writes the highest byte first unless told otherwise, and PNG expects that order.
  data.setUint32(16, width);
  data.setUint32(20, height);
  return bytes;
}

/** Reads a document with this body, and the styles, lists (from 1) and links above. */
async function read(body: string): Promise<string> {
  // Arrays put straight into a template would get commas between their items.
  const all = (items: string[]) => items.join('');
  const file = await writeZip(
    [
      ['word/document.xml', `<?xml version="1.0"?>\n<w:document ${NAMESPACES}><w:body>${body}</w:body></w:document>`],
      [
        'word/styles.xml',
        `<w:styles ${NAMESPACES}>${all(STYLES.map(([id, name]) => `<w:style w:styleId="${id}"><w:name w:val="${name}"/></w:style>`))}</w:styles>`,
      ],
      [
        'word/numbering.xml',
        `<w:numbering ${NAMESPACES}>${all(LISTS.map((levels, i) => `<w:abstractNum w:abstractNumId="${i}">${levels}</w:abstractNum>`))}${all(
          LISTS.map((_, i) => `<w:num w:numId="${i + 1}"><w:abstractNumId w:val="${i}"/></w:num>`),
        )}</w:numbering>`,
      ],
      [
        'word/_rels/document.xml.rels',
        `<Relationships>${all(Object.entries(LINKS).map(([id, to]) => `<Relationship Id="${id}" Target="${to}"/>`))}</Relationships>`,
      ],
      ['word/media/a.png', png(2, 1)],
      ['word/media/b.png', png(20_000, 20_000)],
    ],
    '',
  );
  // These attributes depend on places in the file and would make each expected text longer without
  // telling more about the case.
  return (await docxToHtml(await file.arrayBuffer())).replace(/ data-(?:from|number|for)="[^"]+"/g, '');
}

/**
 * The expected markup for something that can't be edited as text. The description stands in it
 * twice, for screen readers and as data.
 */
const place = (text: string, more = '') =>
  `<span contenteditable="false" role="img" aria-label="${text}" data-text="${text}"${more}></span>`;
const run = (text: string, format = '') => `<w:r>${format && `<w:rPr>${format}</w:rPr>`}<w:t>${text}</w:t></w:r>`;
const paragraph = (content: string, format = '') => `<w:p><w:pPr>${format}</w:pPr>${content}</w:p>`;
const styled = (style: string, text: string) => paragraph(run(text), `<w:pStyle w:val="${style}"/>`);
/**
 * List 0 means no numbering. Whatever is in more comes before the numbering, so a pStyle stays
 * first in the properties.
 */
const entry = (list: number, at: number, text: string, more = '') =>
  paragraph(run(text), `${more}<w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="${list}"/></w:numPr>`);

// An indent of 600 twentieths of a point is 30 points, or 40 pixels. A page break inside a run
// splits the paragraph, and both halves keep its alignment and the bold text. A paragraph that
// begins a page gets no rule if nothing comes before it, so two of them give one rule.
test.each([
  ['an empty paragraph is a blank line', '<w:p/>', '<p><br></p>'],
  ['nothing is one blank line', '<w:sectPr/>', '<p><br></p>'],
  ['text is escaped', paragraph(run('&lt;img onerror="x"&gt; &amp;')), '<p>&lt;img onerror=&quot;x&quot;&gt; &amp;</p>'],
  ['headings', styled('H2', 'а') + styled('H7', 'б') + styled('Sub', 'в'), '<h2>а</h2><h6>б</h6><h1>в</h1>'],
  ['a line across the page', paragraph('', '<w:pBdr><w:bottom/></w:pBdr>'), '<hr>'],
  ['a quotation', styled('Law', 'а'), '<blockquote><p>а</p></blockquote>'],
  [
    'alignment and indent',
    paragraph(run('а'), '<w:ind w:left="600"/><w:jc w:val="both"/>'),
    '<p style="text-align:justify;margin-left:40px">а</p>',
  ],
  [
    'blanks that align a signature',
    paragraph(run('Директор      /Иванов/')),
    '<p><span style="white-space:pre-wrap">Директор      /Иванов/</span></p>',
  ],
  ['what is more than text', '<w:p><w:r><w:t>а</w:t><w:tab/><w:noBreakHyphen/><w:br/></w:r></w:p>', '<p>а\u2003\u2011<br></p>'],
  [
    'a page break between formatted texts',
    paragraph('<w:r><w:rPr><w:b/></w:rPr><w:t>а</w:t><w:br w:type="page"/><w:t>б</w:t></w:r>', '<w:jc w:val="center"/>'),
    '<p style="text-align:center"><b>а</b></p><hr class="pb"><p style="text-align:center"><b>б</b></p>',
  ],
  [
    'paragraphs that begin a page',
    paragraph(run('а'), '<w:pageBreakBefore/>') + paragraph(run('б'), '<w:pageBreakBefore/>'),
    '<p>а</p><hr class="pb"><p>б</p>',
  ],
  ['a page break at the start', '<w:p><w:r><w:br w:type="page"/></w:r></w:p><w:p/>', '<hr class="pb"><p><br></p>'],
])('%s', async (_, body, html) => expect(await read(body)).toBe(html));

// Sizes are in half points, so 21 becomes 10.5pt. A highlight of none also hides the shading
// behind it, while shading without any highlight is shown. The font name loses its apostrophe and
// line break and has its quotation mark escaped, so what follows stays inside the quoted name and
// can't become a declaration.
test.each([
  ['<w:b/><w:i w:val="0"/><w:u w:val="none"/><w:dstrike/>', '<s><b>а</b></s>'],
  ['<w:vertAlign w:val="subscript"/><w:u w:val="double"/>', '<sub><u>а</u></sub>'],
  ['<w:color w:val="auto"/><w:sz w:val="21"/><w:highlight w:val="yellow"/>', '<span style="font-size:10.5pt;background:#fff59d">а</span>'],
  ['<w:highlight w:val="none"/><w:shd w:fill="AABBCC"/>', 'а'],
  ['<w:color w:val="C00000"/><w:shd w:fill="AABBCC"/>', '<span style="color:#C00000;background:#AABBCC">а</span>'],
  [`<w:rFonts w:ascii="A';&#10;background:url(//x)&quot;"/>`, `<span style="font-family:'A;background:url(//x)&quot;'">а</span>`],
])('the format %s', async (format, html) => expect(await read(paragraph(run('а', format)))).toBe(`<p>${html}</p>`));

// An unknown id still leads to its anchor. Addresses that would run a script or carry data become
// a bare #, even with a line break, a leading space or capitals in the scheme, and their text
// stays.
test('links lead where they may', async () => {
  const link = (attributes: string, content = run('а')) => `<w:hyperlink ${attributes}>${content}</w:hyperlink>`;
  const links = [
    link('r:id="site"', `${run('а')}<w:ins><w:r><w:t>б</w:t></w:r></w:ins>`),
    link('r:id="lost" w:anchor="place"'),
    link('r:id="script"'),
    link('r:id="data"'),
  ];
  expect(await read(paragraph(links.join('')))).toBe(
    '<p><a href="https://example.org/?a=1&amp;b">а<span role="insertion" title="">б</span></a><a href="#place">а</a><a href="#">а</a><a href="#">а</a></p>',
  );
});

// Deleted text is kept in an attribute and not as content, so it doesn't count as text of the
// paragraph. The footnote has an empty title because read() packs no footnotes.
test('what can’t be shown, or was changed by others, says so', async () => {
  // Takes the content of the run as XML, unlike the outer function of this name, which wraps text.
  const run = (content: string) => `<w:r>${content}</w:r>`;
  // A pixel is 9525 units, so the size is 100 by 20 pixels. The chart keeps it, the shape doesn't.
  const drawing = (uri: string) => run(`<w:drawing><wp:extent cx="952500" cy="190500"/><a:graphicData uri="x/${uri}"/></w:drawing>`);
  const cases: [string, string][] = [
    [
      '<w:del w:author="Анна"><w:r><w:delText>100</w:delText></w:r></w:del><w:ins w:author="Анна"><w:r><w:t>900</w:t></w:r></w:ins>',
      '<span contenteditable="false" role="deletion" data-text="100" title="Анна"></span><span role="insertion" title="Анна">900</span>',
    ],
    [drawing('chart'), place('Диаграмма', ' class="grey" style="width:100px;height:20px"')],
    [drawing('wordprocessingShape'), place('Фигура', ' class="grey"')],
    [run('<w:sym w:char="F0FE"/>'), place('☑')],
    ['<w:oMath><w:r><w:t>x=1</w:t></w:r></w:oMath>', place('Формула: x=1', ' class="grey"')],
    [
      run('<w:footnoteReference w:id="2"/>'),
      '<span contenteditable="false" class="footnote" role="note" title="" aria-label="Сноска: "></span>',
    ],
  ];
  for (const [content, html] of cases) expect(await read(paragraph(content))).toBe(`<p>${html}</p>`);
});

// An entry two levels deeper opens just one list. A paragraph between entries closes the list, and
// the next one starts at the number reached, here 2. The numbered heading counts as I., so the
// clause after it is I.1. and the next entry of level 0 opens its list at 2.
test.each([
  [
    'lists nest, change their kind and go on after other text',
    entry(1, 0, 'а') + entry(1, 2, 'б') + entry(2, 0, 'в') + entry(2, 1, 'г') + paragraph(run('д')) + entry(2, 0, 'е'),
    '<ul><li>а<ul><li>б</li></ul></li></ul><ol><li data-label="1)">в<ol><li data-label="a)">г</li></ol></li></ol>' +
      '<p>д</p><ol start="2"><li data-label="2)">е</li></ol>',
  ],
  ['numbering that shows nothing is no list', entry(4, 0, 'а') + entry(0, 0, 'б'), '<p>а</p><p>б</p>'],
  [
    'clauses have the numbers that others refer to',
    entry(3, 0, 'а', '<w:pStyle w:val="H2"/>') + entry(3, 1, 'б') + entry(3, 0, 'в') + entry(3, 1, 'г') + paragraph('') + entry(3, 1, 'д'),
    '<h2 data-label="I.">а</h2><ol class="multilevel"><li data-label="I.1.">б</li></ol>' +
      '<ol start="2" class="multilevel"><li data-label="II.">в<ol class="multilevel"><li data-label="II.1.">г</li></ol></li></ol>' +
      '<p><br></p><ol start="2" class="multilevel"><li data-label="II.2.">д</li></ol>',
  ],
])('%s', async (_, body, html) => expect(await read(body)).toBe(html));

// The second row sits in a content control and continues the merged cell. It must keep its cell
// with the same colspan, marked vm and without the paragraph from the file.
test('tables keep rows in content controls and the width of merged cells', async () => {
  const cell = (format: string, text: string) => `<w:tc><w:tcPr>${format}</w:tcPr>${paragraph(run(text))}</w:tc>`;
  const table =
    `<w:tbl><w:tr>${cell('<w:gridSpan w:val="2"/><w:vMerge w:val="restart"/><w:shd w:fill="DDEEFF"/>', 'а')}</w:tr>` +
    `<w:sdt><w:sdtPr/><w:sdtContent><w:tr>${cell('<w:gridSpan w:val="2"/><w:vMerge/>', '')}</w:tr></w:sdtContent></w:sdt></w:tbl>`;
  expect(await read(table)).toBe(
    '<table><tbody><tr><td colspan="2" style="background:#DDEEFF"><p>а</p></td></tr><tr><td colspan="2" class="vm"></td></tr></tbody></table>',
  );
});

// The width of 1000 pixels is cut to 700. The poster is only 50 pixels wide on the page, but has
// 400 million pixels of its own, so the size in its header decides. The last id leads to no
// picture.
test('a picture is as wide as in the file, up to the sheet, and has its description. None is drawn that would take up the memory', async () => {
  const picture = (id: string, width: number) =>
    `<w:r><w:drawing><wp:docPr descr="План &quot;А&quot;"/><wp:extent cx="${width * 9525}"/><a:blip r:embed="${id}"/></w:drawing></w:r>`;
  const address = `data:image/png;base64,${btoa(String.fromCharCode(...png(2, 1)))}`;
  const image = (width: number) => `<img src="${address}" alt="План &quot;А&quot;" style="width:${width}px">`;
  expect(await read(paragraph(picture('picture', 50) + picture('picture', 1000) + picture('poster', 50) + picture('lost', 50)))).toBe(
    `<p>${image(50)}${image(700)}${place('Слишком большой рисунок', ' class="grey"')}${place('Фигура', ' class="grey"')}</p>`,
  );
});

// A readable archive without the main part is another kind of file. XML that breaks off and bytes
// that are no archive count as damaged.
test('what is no Word document fails with words for the user', async () => {
  const file = async (name: string, text: string) => (await writeZip([[name, text]], '')).arrayBuffer();
  await expect(docxToHtml(await file('xl/workbook.xml', '<a/>'))).rejects.toThrow('Это не документ Word (.docx)');
  await expect(docxToHtml(await file('word/document.xml', '<w:document><w:body>'))).rejects.toThrow('Файл повреждён');
  await expect(docxToHtml(new ArrayBuffer(100))).rejects.toThrow('Файл повреждён');
});
