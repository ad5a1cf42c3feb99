/*
 * Saves a document after small edits and checks that its XML differs only where it was edited. A
 * body is put into a file made of PARTS, opened as HTML in an article, changed through the DOM and
 * saved together with the opened bytes and markup. The body of the saved file is then compared, as
 * exact text, with one put together by the same small builders, such as run and line. Separate
 * tests look at the other parts of the archive, a copied picture and the names of what was lost.
 */
import { expect, test } from 'vitest';
import { readZip, writeZip } from '#common/zip';
import { docxToHtml, htmlToDocx } from '.';

const OPEN_XML = 'http://schemas.openxmlformats.org';
const NAMESPACES = `xmlns:w="${OPEN_XML}/wordprocessingml/2006/main" xmlns:r="${OPEN_XML}/officeDocument/2006/relationships"`;

/**
 * Without a format there is no properties element at all, not an empty one, which matters because
 * bodies are compared as text. The space attribute keeps blanks at the ends of a run, as in "
 * два".
 */
const run = (text: string, format = '') => `<w:r>${format && `<w:rPr>${format}</w:rPr>`}<w:t xml:space="preserve">${text}</w:t></w:r>`;
const line = (content: string, format = '') => `<w:p>${format && `<w:pPr>${format}</w:pPr>`}${content}</w:p>`;
const char = (type: string) => `<w:r><w:fldChar w:fldCharType="${type}"/></w:r>`;
/**
 * Only the run between "separate" and "end" is the result that a reader sees. The marks are runs
 * of their own, so a field can also begin in one line and end in another, as some cases below have
 * it.
 */
const field = (text: string) => `${char('begin')}<w:r><w:instrText>PAGE</w:instrText></w:r>${char('separate')}${run(text)}${char('end')}`;
const simple = (text: string) => `<w:fldSimple w:instr="DATE">${run(text)}</w:fldSimple>`;
/**
 * The number 5 leads to the list in word/numbering.xml of PARTS, so an entry belongs to a list
 * that the file really defines.
 */
const entry = (text: string, level = 0) => line(run(text), `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="5"/></w:numPr>`);
const cell = (content: string) => `<w:tc><w:tcPr><w:tcW w:w="2000" w:type="dxa"/></w:tcPr>${content}</w:tc>`;
const row = (...cells: string[]) => `<w:tr><w:trPr><w:cantSplit/></w:trPr>${cells.map((text) => cell(line(run(text)))).join('')}</w:tr>`;
const table = (...rows: string[]) =>
  `<w:tbl><w:tblPr><w:tblW w:w="4000" w:type="dxa"/></w:tblPr><w:tblGrid><w:gridCol w:w="2000"/></w:tblGrid>${rows.join('')}</w:tbl>`;

const NOTE = '<w:r><w:commentReference w:id="2"/></w:r>';
const FOOTNOTE = '<w:r><w:footnoteReference w:id="3"/></w:r>';
/**
 * The id is a parameter because a copied chart needs one of its own: the copy of chart 1 is
 * expected as chart 2.
 */
const chart = (id: number) =>
  `<w:r><w:drawing><w:docPr id="${id}"/><w:graphicData uri="${OPEN_XML}/drawingml/2006/chart"/></w:drawing></w:r>`;
/**
 * Inside the properties of a line it ends a section there. As the last element of the body, where
 * open puts it, it describes the last section.
 */
const SECTION = '<w:sectPr><w:pgSz w:w="16838" w:h="11906"/></w:sectPr>';
const BOX = `<w:r><w:drawing><w:txbxContent>${line(run('рамка'))}</w:txbxContent></w:drawing></w:r>`;

/**
 * The names and numbers here matter to the tests. The style with the id "1" is a heading only by
 * its name, so a new heading has to find it by that name. The relation rId12 is taken, so new ones
 * go on from rId13. Only the extension xml is declared, so a GIF needs an entry of its own.
 */
const PARTS: Record<string, string> = {
  '[Content_Types].xml': `<Types xmlns="${OPEN_XML}/package/2006/content-types"><Default Extension="xml" ContentType="application/xml"/></Types>`,
  'word/_rels/document.xml.rels': `<Relationships xmlns="${OPEN_XML}/package/2006/relationships"><Relationship Id="rId12" Type="x" Target="header.xml"/></Relationships>`,
  'word/styles.xml': `<w:styles ${NAMESPACES}><w:style w:type="paragraph" w:styleId="1"><w:name w:val="heading 1"/></w:style></w:styles>`,
  'word/numbering.xml': `<w:numbering ${NAMESPACES}><w:abstractNum w:abstractNumId="3"><w:lvl w:ilvl="0"><w:numFmt w:val="decimal"/></w:lvl></w:abstractNum><w:num w:numId="5"><w:abstractNumId w:val="3"/></w:num></w:numbering>`,
  'word/header.xml': '<header/>',
};

async function open(body: string) {
  const text = `<w:document ${NAMESPACES}><w:body>${body}${SECTION}</w:body></w:document>`;
  const bytes = new Uint8Array(await (await writeZip([...Object.entries(PARTS), ['word/document.xml', text]], '')).arrayBuffer());
  // The same object goes into each save. The bytes and markup are the state to compare with, and
  // saving adds to the set the names of what the edits took away unseen.
  const opened = { bytes, markup: await docxToHtml(bytes), lost: new Set<string>() };
  const sheet = document.createElement('article');
  sheet.innerHTML = opened.markup;
  // Reads the sheet at the time of the call, so a test can save, edit further and save again.
  const save = async () => new Uint8Array(await (await htmlToDocx(sheet, { opened })).arrayBuffer());
  return { sheet, save, opened };
}

/**
 * Cuts off everything up to the body's start and from its last section on. The lookahead lets the
 * second match begin only at the last section, so one that belongs to a line stays in the result.
 * Namespace declarations go too, since the builders write none.
 */
const bodyOf = async (bytes: Uint8Array<ArrayBuffer>): Promise<string> =>
  (await readZip(bytes).get('word/document.xml')!.text())
    .replace(/^.*<w:body>|<w:sectPr>(?:(?!<w:sectPr>).)*<\/w:body>.*$/gs, '')
    .replace(/ xmlns:\w+="[^"]*"/g, '');

/** Replaces the first text that contains `old`. */
function write(sheet: HTMLElement, old: string, now: string): void {
  // Changes the data of a text node in place, so the elements around it and their attributes stay,
  // as when someone types. Nothing happens if no single text node has all of the old words.
  const texts = document.createTreeWalker(sheet, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const text = texts.currentNode as Text;
    if (!text.data.includes(old)) continue;
    text.data = text.data.replace(old, now);
    return;
  }
}
const typed = (old: string, now: string) => (sheet: HTMLElement) => write(sheet, old, now);

test.each<[string, string, (sheet: HTMLElement) => unknown, string]>([
  [
    'a letter beside a comment',
    line(run('раз', '<w:smallCaps/>') + NOTE + run(' два')),
    typed('раз', 'раза'),
    line(run('раза', '<w:smallCaps/>') + NOTE + run(' два')),
  ],
  [
    'words behind a field, which would take them along when it is counted anew',
    line(run('лист ') + field('1')),
    typed('1', '1 из 3'),
    line(run('лист ') + field('1') + run(' из 3')),
  ],
  [
    'a result of fields, which would come back over what was written',
    line(run('лист ') + field('15') + run(', ') + simple('май') + run('!') + simple('7')),
    (sheet) => {
      // Both results are changed within, so they are expected as plain runs without their fields.
      // The 7 is untouched and keeps its field. In the case before, the result 1 still stands at
      // the start, so that field stays and only the added words go behind it.
      write(sheet, '15', '105');
      write(sheet, 'май', 'март');
      write(sheet, '!', '! №');
    },
    line(run('лист ') + run('105') + run(', ') + run('март') + run('! №') + simple('7')),
  ],
  [
    'tracked and hidden words around a change',
    line(`<w:del w:id="1">${run('старое')}</w:del><w:ins w:id="2">${run('новое')}</w:ins>${run('тайна', '<w:vanish/>')}${run(' да')}`),
    typed('да', 'нет'),
    line(`<w:del w:id="1">${run('старое')}</w:del><w:ins w:id="2">${run('новое')}</w:ins>${run('тайна', '<w:vanish/>')}${run(' нет')}`),
  ],
  [
    'bold, and nothing else',
    line(run('раз два', '<w:spacing w:val="60"/>')),
    (sheet) => (sheet.firstElementChild!.innerHTML = 'раз <b>два</b>'),
    line(run('раз ', '<w:spacing w:val="60"/>') + run('два', '<w:b/><w:bCs/><w:spacing w:val="60"/>')),
  ],
  [
    'a line that was cut in two, the end of its section with the second',
    line(run('раз') + NOTE + run('два'), `<w:keepNext/>${SECTION}`),
    ({ firstElementChild: first }) => {
      // A shallow clone has the attributes but not the content, so both halves refer to the same
      // former line. Both are expected to keep its keepNext, but only the second may have the
      // section, which would otherwise end twice.
      const second = first!.cloneNode() as Element;
      first!.after(second);
      second.textContent = 'два';
      first!.textContent = 'раз';
    },
    line(run('раз') + NOTE, '<w:keepNext/>') + line(run('два'), `<w:keepNext/>${SECTION}`),
  ],
  [
    'lines that were joined',
    line(run('раз') + NOTE) + line(run('два') + NOTE, '<w:keepNext/>'),
    (sheet) => {
      // Only the bare word is added, yet the second line's NOTE is expected to follow it. The
      // properties of the first line count, and it has none, so keepNext is gone.
      sheet.firstElementChild!.append('два');
      sheet.lastElementChild!.remove();
    },
    line(run('раз') + NOTE + run('два') + NOTE),
  ],
  [
    'a note that was moved into a text box, which can’t have any',
    line(run('раз') + FOOTNOTE) + line(run('два') + BOX),
    (sheet) => sheet.lastElementChild!.append(sheet.querySelector('[data-for]')!),
    line(run('раз')) + line(run('два') + BOX),
  ],
  [
    'lines of a field that are copied and moved',
    line(char('begin') + char('separate') + run('Глава 1')) + line(run('Глава 2')) + line(run('Глава 3') + char('end')) + line(run('да')),
    (sheet) => {
      // Both arguments are evaluated before anything moves, so children[1] is still "Глава 2". The
      // lines are then Глава 1, Глава 3, да, the copy and Глава 2. The copy gets no field marks,
      // as a second beginning would have no end.
      sheet.append(sheet.firstElementChild!.cloneNode(true), sheet.children[1]);
    },
    line(char('begin') + char('separate') + run('Глава 1')) +
      line(run('Глава 3') + char('end')) +
      line(run('да')) +
      line(run('Глава 1')) +
      line(run('Глава 2')),
  ],
  [
    'a field whose beginning was moved behind its end',
    line(char('begin') + char('separate') + run('Глава 1')) + line(run('Глава 2') + char('end')),
    (sheet) => sheet.append(sheet.firstElementChild!),
    line(run('Глава 2')) + line(run('Глава 1')),
  ],
  [
    'a line that is gone, but not half a field and not the end of its section',
    line(run('раз')) + line(char('begin') + run('два') + NOTE + run('!'), SECTION) + line(char('end') + run('три')),
    (sheet) => sheet.children[1].remove(),
    line(run('раз') + char('begin'), SECTION) + line(char('end') + run('три')),
  ],
  [
    'an empty line that has what nobody can see',
    line(run('раз')) + line(NOTE),
    (sheet) => sheet.lastElementChild!.remove(),
    line(run('раз')) + line(NOTE),
  ],
  [
    'a line in another place, and its copy',
    line(run('раз') + NOTE) + line(run('два')),
    ({ firstElementChild: first, lastElementChild: last }) => {
      // The moved line comes before its deep copy, and only this first one is expected to have the
      // NOTE.
      last!.after(first!);
      first!.after(first!.cloneNode(true));
    },
    line(run('два')) + line(run('раз') + NOTE) + line(run('раз')),
  ],
  [
    'a text box beside words that are gone',
    line(run('раз')) + line(run('два') + BOX + run('!')),
    (sheet) => sheet.children[1].remove(),
    line(run('раз') + BOX),
  ],
  [
    'a new entry, and one that was none before, in the list that is there',
    entry('раз') + line(run('два')),
    ({ firstElementChild: list, lastElementChild: second }) => {
      const [added, joined] = [document.createElement('li'), document.createElement('li')];
      added.textContent = 'новое';
      joined.textContent = 'два';
      // With this attribute the entry counts as the former second line, while the other new entry
      // has no origin. Both are expected in list 5 at level 0, like the entry before them.
      joined.dataset.from = (second as HTMLElement).dataset.from;
      list!.append(added, joined);
      second!.remove();
    },
    entry('раз') +
      line(run('новое'), '<w:pStyle w:val="ListParagraph"/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="5"/></w:numPr>') +
      line(run('два'), '<w:pStyle w:val="ListParagraph"/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="5"/></w:numPr>'),
  ],
  [
    'lines above and below a table of contents',
    `<w:sdt><w:sdtContent>${line(run('раз'))}</w:sdtContent></w:sdt>`,
    (sheet) => (sheet.innerHTML = `<p>выше</p>${sheet.innerHTML}<p>ниже</p>`),
    `${line(run('выше'))}<w:sdt><w:sdtContent>${line(run('раз'))}</w:sdtContent></w:sdt>${line(run('ниже'))}`,
  ],
  [
    'one cell of a table, and a row more',
    table(row('а', 'б'), row('в', 'г')),
    (sheet) => {
      write(sheet, 'б', 'бб');
      // The DOM gives the new row and its cells no properties, yet the expected row has cantSplit
      // and the cell widths, as its neighbours do.
      const added = sheet.querySelector('tbody')!.insertRow();
      added.insertCell().textContent = 'д';
      added.insertCell().textContent = 'е';
    },
    table(row('а', 'бб'), row('в', 'г'), row('д', 'е')),
  ],
  [
    'another heading, by the name that its style has here',
    line(run('раз'), '<w:spacing w:after="0"/>'),
    (sheet) => (sheet.innerHTML = sheet.innerHTML.replace(/(<\/?)p/g, '$1h1')),
    line(run('раз'), '<w:pStyle w:val="1"/><w:spacing w:after="0"/>'),
  ],
  [
    "the place of a footnote, and the other side's deletion, which is accepted",
    line(`${run('раз')}${FOOTNOTE}<w:del w:id="1"><w:r><w:delText>сто</w:delText></w:r></w:del>`) + line(run('два')),
    (sheet) => {
      // Footnote and deletion each have an element in the sheet. The footnote moves, and its clone
      // behind the "!" must not become a second reference. Removing the deletion's element removes
      // the deleted words for good.
      const [note, deletion] = sheet.querySelectorAll('[data-for]');
      sheet.lastElementChild!.append(note, '!', note.cloneNode());
      deletion.remove();
    },
    line(run('раз')) + line(run('два') + FOOTNOTE + run('!')),
  ],
  [
    'the place of a chart, and its copy',
    line(run('раз') + chart(1)) + line(run('два')),
    (sheet) => {
      // The clone is shallow, so its attributes alone must lead to the chart in the file. Unlike a
      // footnote, a chart may be there twice.
      const [there] = sheet.querySelectorAll('[data-for]');
      sheet.lastElementChild!.append(there.cloneNode());
    },
    line(run('раз') + chart(1)) + line(run('два') + chart(2)),
  ],
  [
    'what is written into an insertion, and behind it',
    line(`<w:ins w:id="2">${run('новое')}</w:ins>`),
    (sheet) => {
      // The first words go into the text node inside the insertion, the others to the end of the
      // line itself, so only the first ones are expected as tracked.
      write(sheet, 'новое', 'новое да');
      sheet.firstElementChild!.append(' нет');
    },
    line(`<w:ins w:id="2">${run('новое да')}</w:ins>${run(' нет')}`),
  ],
  [
    'words behind a content control',
    line(`<w:sdt><w:sdtPr><w:id w:val="9"/></w:sdtPr><w:sdtContent>${run('☒')}</w:sdtContent></w:sdt>`),
    typed('☒', '☒ да'),
    line(`<w:sdt><w:sdtPr><w:id w:val="9"/></w:sdtPr><w:sdtContent>${run('☒')}</w:sdtContent></w:sdt>${run(' да')}`),
  ],
])('changes only %s', async (_, before, edit, after) => {
  const { sheet, save } = await open(before);
  edit(sheet);
  expect(await bodyOf(await save())).toBe(after);
});

test('a file that nobody changed is the same file, and a changed one has all its other parts', async () => {
  const { sheet, save, opened } = await open(line(run('раз')));
  // Nothing was edited, so the very same bytes are expected, not just an equal body.
  expect(await save()).toEqual(opened.bytes);
  sheet.firstElementChild!.innerHTML +=
    ' <a href="https://example.org">два</a><img src="data:image/gif;base64,R0lGODlhAgADAIAAAAAAAP///yH5BAAAAAAALAAAAAACAAMAAAIChF8AOw==">';
  const files = readZip(await save());
  // The parts keep their order, and the new picture comes last.
  expect([...files.keys()]).toEqual([...Object.keys(PARTS), 'word/document.xml', 'word/media/image1.gif']);
  for (const name of ['word/styles.xml', 'word/numbering.xml', 'word/header.xml']) expect(await files.get(name)!.text()).toBe(PARTS[name]);
  const relations = await files.get('word/_rels/document.xml.rels')!.text();
  expect([...relations.matchAll(/Id="(\w+)"[^>]*Target="([^"]+)"/g)].map(([, id, to]) => `${id} ${to}`)).toEqual([
    'rId12 header.xml',
    'rId13 https://example.org',
    'rId14 media/image1.gif',
  ]);
  expect(await files.get('[Content_Types].xml')!.text()).toContain('Extension="gif"');
});

test('a line that is copied brings its picture along', async () => {
  const sheet = document.createElement('article');
  sheet.innerHTML = '<p>раз<img src="data:image/gif;base64,R0lGODlhAgADAIAAAAAAAP///yH5BAAAAAAALAAAAAACAAMAAAIChF8AOw=="></p>';
  const bytes = new Uint8Array(await (await htmlToDocx(sheet)).arrayBuffer());
  const opened = { bytes, markup: await docxToHtml(bytes), lost: new Set<string>() };
  // The same markup twice makes two lines with one origin, and both must still show the picture
  // after a save and another reading.
  sheet.innerHTML = opened.markup + opened.markup;
  const saved = await docxToHtml(await (await htmlToDocx(sheet, { opened })).arrayBuffer());
  expect(saved.match(/<img/g)).toHaveLength(2);
});

test('what went with a text, unseen, has a name', async () => {
  const { sheet, save, opened } = await open(line(run('раз') + NOTE + run('тайна', '<w:vanish/>') + run('два')));
  await save();
  expect([...opened.lost]).toEqual([]);
  // Replaces the whole line by one letter. The comment and the hidden words between the two
  // visible runs lose their place, and the next save has to name both.
  sheet.firstElementChild!.textContent = 'р';
  await save();
  expect([...opened.lost]).toEqual(['примечания', 'скрытый текст']);
});
