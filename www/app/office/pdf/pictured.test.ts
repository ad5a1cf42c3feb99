/*
 * Replaces a page of a small handwritten PDF by a picture and looks for remains of it, then takes
 * the password off a file and puts another on. Results are read in two ways: the renderer shows
 * what a reader of the file would see, while the PDF library lists the stored objects, where words
 * can remain that no page draws.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { locked, openPdf, pagesToPictures } from '.';
import protectedFile from './samples/locked.pdf?url';

/**
 * The page's content is the object with a number higher by 10: page 4 draws object 14. `more`
 * takes further entries, such as the annotations.
 */
const page = (number: number, more = ''): string => `${number} 0 obj
<< /Type /Page /Parent 2 0 R /Resources << /Font << /F 9 0 R >> >> /Contents ${number + 10} 0 R /StructParents ${number} ${more} >>
endobj`;

/**
 * The 29 counts the characters around the text: 22 up to the opening bracket and 7 from the
 * closing one. The line break before `endstream` isn't part of the length.
 */
const words = (number: number, text: string): string => `${number} 0 obj
<< /Length ${text.length + 29} >> stream
BT /F 20 Tf 20 50 Td (${text}) Tj ET
endstream endobj`;

const other = (number: number, content: string): string => `${number} 0 obj ${content} endobj`;

/** Three rotated pages. The secret of the second page is in its text, a field, a note and the description for screen readers. */
const FILE = [
  '%PDF-1.7',
  other(1, '<< /Type /Catalog /Pages 2 0 R /AcroForm << /Fields [20 0 R 21 0 R] /CO [20 0 R] >> /StructTreeRoot 30 0 R >>'),
  other(2, '<< /Type /Pages /Count 3 /Kids [3 0 R 4 0 R 5 0 R] /MediaBox [0 0 200 100] /Rotate 90 >>'),
  page(3, '/Annots [6 0 R 7 0 R 23 0 R]'),
  page(4, '/Annots [22 0 R 24 0 R 25 0 R]'),
  page(5),
  other(6, '<< /Type /Annot /Subtype /Link /Rect [0 0 50 50] /Dest [4 0 R /Fit] >>'),
  other(7, '<< /Type /Annot /Subtype /Link /Rect [0 50 50 99] /A << /S /URI /URI (https://example.org/) >> >>'),
  other(9, '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>'),
  words(13, 'First'),
  words(14, 'Secret'),
  words(15, 'Third'),
  other(20, '<< /T (salary) /FT /Tx /V (Secret) /Kids [22 0 R] >>'),
  other(21, '<< /T (city) /FT /Tx /V (Tver) /Kids [23 0 R 24 0 R] >>'),
  other(22, '<< /Type /Annot /Subtype /Widget /Parent 20 0 R /Rect [60 0 90 9] >>'),
  other(23, '<< /Type /Annot /Subtype /Widget /Parent 21 0 R /Rect [60 0 90 9] >>'),
  other(24, '<< /Type /Annot /Subtype /Widget /Parent 21 0 R /Rect [60 20 90 29] >>'),
  other(25, '<< /Type /Annot /Subtype /Text /Contents (Secret) /Rect [60 40 90 49] >>'),
  other(30, '<< /Type /StructTreeRoot /K 31 0 R /ParentTree << /Nums [3 [32 0 R] 4 [33 0 R] 5 [34 0 R]] >> >>'),
  other(31, '<< /S /Document /P 30 0 R /Alt (First Secret Third) /K [32 0 R 33 0 R 34 0 R] >>'),
  other(32, '<< /S /P /P 31 0 R /Pg 3 0 R /K 0 /ActualText (First aloud) >>'),
  other(33, '<< /S /P /P 31 0 R /Pg 4 0 R /K 0 /ActualText (Secret) >>'),
  other(34, '<< /S /P /P 31 0 R /K [<< /Type /MCR /Pg 5 0 R /MCID 0 >>] >>'),
  'trailer << /Root 1 0 R /Size 40 >>',
  '%%EOF',
].join('\n');

/**
 * A black picture in the proportions of the page as it is seen: 200 by 100 points, turned by 90
 * degrees, are 100 by 200.
 */
async function picture() {
  const canvas = new OffscreenCanvas(10, 20);
  const pen = canvas.getContext('2d')!;
  pen.fillRect(0, 0, 10, 20);
  return { jpeg: await canvas.convertToBlob({ type: 'image/jpeg' }), w: 10, h: 20, wPt: 100, hPt: 200 };
}

/**
 * The text of each page in order, with the empty text for a page without words. It gives no
 * password, so it also proves that a file is unprotected.
 */
const textsOf = async (file: Blob): Promise<string[]> => {
  const pdf = await openPdf(new Uint8Array(await file.arrayBuffer()));
  const texts = [];
  for (let number = 1; number <= pdf.numPages; number++) {
    const { items } = await (await pdf.getPage(number)).getTextContent();
    texts.push(items.map((item) => ('str' in item ? item.str : '')).join(''));
  }
  await pdf.destroy();
  return texts;
};

test('a page becomes a picture and leaves nothing of its words; the others keep text, links and fields', async () => {
  // The pictures' keys count from 0, so 1 is the second page, object 4.
  const file = await pagesToPictures(new Blob([FILE]), new Map([[1, await picture()]]));
  expect(await textsOf(file)).toEqual(['First', '', 'Third']);

  const bytes = new Uint8Array(await file.arrayBuffer());
  const { context } = await PDFDocument.load(bytes);
  // Extracted text would miss the field's value, the note and the descriptions. The `Alt` of the
  // whole document must go too, since it repeats the words of the second page, while `First aloud`
  // belongs to a page that stays.
  const all = context.enumerateIndirectObjects().map(([, object]) => object.toString());
  expect(all.filter((text) => text.includes('Secret'))).toEqual([]);
  for (const kept of ['Tver', 'First aloud', 'https://example.org/']) expect(all.join()).toContain(kept);

  // The renderer comes last because it takes over `bytes`, which the library has to read before.
  const pdf = await openPdf(bytes);
  const [first, second] = [await pdf.getPage(1), await pdf.getPage(2)];
  const [inside] = await first.getAnnotations();
  // The link on the first page still finds its target: the replaced page gets new entries but
  // remains the same object.
  expect(await pdf.getPageIndex(inside.dest[0])).toBe(1);
  // The first page still inherits its rotation. The second has its own size and a rotation of 0;
  // with the inherited 90 degrees it would measure 200 by 100.
  const sizes = [first, second].map((one) => one.getViewport({ scale: 1 })).map(({ width, height }) => [width, height]);
  expect(sizes).toEqual([
    [100, 200],
    [100, 200],
  ]);
  await pdf.destroy();
});

test('a protected file is taken apart with its password, and protected again', async () => {
  const blob = await (await fetch(protectedFile)).blob();
  // With no pictures, the pages stay as they are and the file is just saved without its
  // protection.
  const opened = await pagesToPictures(blob, new Map(), 'secret');
  expect(await textsOf(opened)).toHaveLength(1);
  const bytes = new Uint8Array(await (await locked(opened, 'секрет')).arrayBuffer());
  // The first opening gets a copy, otherwise the second would have no bytes left to read.
  await expect(openPdf(bytes.slice())).rejects.toThrow('Файл защищён паролем');
  const pdf = await openPdf(bytes, async () => 'секрет');
  expect(pdf.numPages).toBe(1);
  await pdf.destroy();
});
