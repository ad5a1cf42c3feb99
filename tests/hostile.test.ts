import { writeZip } from '#common/zip/write';
import { expect, openTalk, test } from './local';

/** Small files that would block the page or fill the memory. */

const PART = '<Relationship Id="r1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const relations = (kind: string, target: string) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${PART}/${kind}" Target="${target}"/></Relationships>`;
const word = (body: string) => [
  ['_rels/.rels', relations('officeDocument', 'word/document.xml')],
  [
    'word/document.xml',
    `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
  ],
];
const MAIN = 'xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"';
const book = (rows: string, more = '') => [
  ['_rels/.rels', relations('officeDocument', 'xl/workbook.xml')],
  ['xl/_rels/workbook.xml.rels', relations('worksheet', 'worksheets/sheet1.xml')],
  [
    'xl/workbook.xml',
    `<workbook ${MAIN} xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"><sheets><sheet name="А" sheetId="1" r:id="r1"/></sheets></workbook>`,
  ],
  ['xl/worksheets/sheet1.xml', `<worksheet ${MAIN}><sheetData>${rows}</sheetData>${more}</worksheet>`],
];
const packed = async (parts: string[][]) => Buffer.from(await (await writeZip(parts as [string, string][], '')).arrayBuffer());
const times = <T>(count: number, make: (at: number) => T): T[] => Array.from({ length: count }, (_, at) => make(at));

/** A PDF whose page draws ten forms, each of which draws ten more, and so on, on huge paper. */
function paper(depth: number): Buffer {
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 9999999 9999999]/Resources<</XObject<</X 5 0 R>>>>/Contents 4 0 R>>',
    '<</Length 5>>stream\n/X Do\nendstream',
    ...times(depth, (at) => {
      const what = at === depth - 1 ? '0 0 9 9 re f ' : '/X Do '.repeat(10);
      return `<</Type/XObject/Subtype/Form/BBox[0 0 99 99]/Resources<</XObject<</X ${at + 6} 0 R>>>>/Length ${what.length}>>stream\n${what}\nendstream`;
    }),
  ];
  return Buffer.from(`%PDF-1.4\n${objects.map((text, at) => `${at + 1} 0 obj\n${text}\nendobj`).join('\n')}\ntrailer<</Root 1 0 R>>`);
}

/** The files by name, with what the user sees instead of a blocked page. */
const FILES: Record<string, [reads: string | RegExp, make: () => Buffer | Promise<Buffer>]> = {
  'абзацы.docx': ['Документ слишком большой', () => packed(word('<w:p><w:r><w:t>а</w:t></w:r></w:p>'.repeat(600_000)))],
  'матрёшка.docx': [
    'Не удалось открыть',
    () => packed(word(`${'<w:tbl><w:tr><w:tc>'.repeat(50_000)}${'</w:tc></w:tr></w:tbl>'.repeat(50_000)}`)),
  ],
  'клетки.xlsx': ['Не удалось открыть', () => packed(book(`<row r="1">${'<c><v>1</v></c>'.repeat(3_000_000)}</row>`))],
  'удвоения.xlsx': [
    '12345671234567',
    () =>
      packed(
        book(
          times(60, (at) => `<row r="${at + 1}"><c r="A${at + 1}">${at ? `<f>A${at}&amp;A${at}</f>` : '<v>1234567</v>'}</c></row>`).join(
            '',
          ),
        ),
      ),
  ],
  'суммы.xlsx': [
    'A1',
    () =>
      packed(
        book(
          times(500, (at) => `<row r="${at + 1}"><c r="A${at + 1}"><f>SUM(B1:XFD1048576)</f></c></row>`).join(''),
          `<mergeCells>${'<mergeCell ref="B1:XFD1048576"/>'.repeat(999)}</mergeCells>`,
        ),
      ),
  ],
  'столбцы.csv': ['Файл слишком большой', () => Buffer.from(';'.repeat(4_000_000))],
  'строка.txt': [/слишком длинные строки/, () => Buffer.from('а'.repeat(2_400_000))],
  'слово.txt': ['Знаков: 290000', () => Buffer.from('а'.repeat(290_000))],
  'город.pdf': ['1 / 1', () => paper(9)],
};

test('whoever taps on a file that means harm reads why it stays shut, or sees it, and goes on', async ({ service, signIn }) => {
  test.setTimeout(300_000);
  const page = await signIn('anya');
  const chat = await openTalk(page, 'Илья Кравцов');
  const id = Number(await page.locator('.chat-item', { hasText: 'Илья Кравцов' }).first().getAttribute('data-id'));
  const Authorization = `Bearer ${await service.tokenOf('ilya')}`;
  const ask = async (method: string, path: string, body: BodyInit) =>
    (await fetch(`http://${service.host}/api/${path}`, { method, body, headers: { Authorization } })).json();
  for (const [name, [reads, make]] of Object.entries(FILES)) {
    const media = await ask('PUT', `upload?name=${encodeURIComponent(name)}`, new Blob([new Uint8Array(await make())]));
    await ask('POST', `chats/${id}/messages`, JSON.stringify({ type: 'file', media }));
    await chat.getByRole('button', { name }).click();
    await expect(page.getByText(reads).last(), name).toBeVisible({ timeout: 30_000 });
    await page.getByRole('button', { name: 'Закрыть' }).last().click({ timeout: 30_000 });
    await chat.getByRole('textbox').fill(name, { timeout: 30_000 });
  }
});
