/*
 * Opens sample PDF files with the renderer, and lets it open the files that `imagesToPdf` writes,
 * after their raw bytes are checked. Pages are compared by their text, their size and the colour
 * of single pixels, so the tests need a browser with a canvas. A document that opens is destroyed
 * at the end of its test, because its worker and memory stay until then.
 */
import { expect, test } from 'vitest';
import { imagesToPdf, openPdf, type PdfPage } from '.';
import letter from './samples/letter.pdf?url';
import locked from './samples/locked.pdf?url';
import scan from './samples/scan.pdf?url';

/**
 * Fetches a fresh array for each call. The renderer takes over the bytes it gets, so one array
 * couldn't serve several openings.
 */
const load = async (url: string) => new Uint8Array(await (await fetch(url)).arrayBuffer());

/**
 * Returns a function that reads the colour of a pixel, counted from the top left corner, without
 * its opacity.
 */
async function draw(page: PdfPage, scale = 1): Promise<(x: number, y: number) => number[]> {
  const viewport = page.getViewport({ scale });
  const canvas = document.createElement('canvas');
  [canvas.width, canvas.height] = [viewport.width, viewport.height];
  await page.render({ canvas, viewport }).promise;
  const context = canvas.getContext('2d')!;
  return (x, y) => [...context.getImageData(x, y, 1, 1).data.slice(0, 3)];
}

async function textOf(page: PdfPage): Promise<string> {
  const { items } = await page.getTextContent();
  return items.map((item) => ('str' in item ? item.str : '')).join('');
}

async function colouredPage(colour: string, wPt: number, hPt: number) {
  const canvas = new OffscreenCanvas(60, 80);
  const context = canvas.getContext('2d')!;
  context.fillStyle = colour;
  context.fillRect(0, 0, 60, 80);
  const blob = await canvas.convertToBlob({ type: 'image/jpeg' });
  return { jpeg: new Uint8Array(await blob.arrayBuffer()), w: 60, h: 80, wPt, hPt };
}

/**
 * A precision of −1 allows a difference below 10 / 2 = 5 for each colour part, since JPEG doesn't
 * keep colours exactly.
 */
const near = (colour: number[]) => colour.map((part) => expect.closeTo(part, -1));

test('opens a letter, and the next file after a broken one', async () => {
  await expect(openPdf(new TextEncoder().encode('no PDF at all'))).rejects.toThrow('Файл повреждён или это не PDF');
  const file = await openPdf(await load(letter));
  expect(file.numPages).toBe(1);
  expect(await textOf(await file.getPage(1))).toContain('Договор аренды');
  await file.destroy();
});

test('asks for the password of a protected file until it fits, or nobody knows it', async () => {
  const answers = ['Secret', 'secret'];
  const asked: boolean[] = [];
  const file = await openPdf(await load(locked), async (again) => {
    asked.push(again);
    return answers.shift()!;
  });
  expect(asked).toEqual([false, true]);
  expect(file.numPages).toBe(1);
  await file.destroy();
  // Without a callback, and with one that answers null, the error is the same: `openPdf` turns
  // null into an error with the name that the renderer uses for a missing password.
  await expect(openPdf(await load(locked))).rejects.toThrow('Файл защищён паролем');
  await expect(openPdf(await load(locked), async () => null)).rejects.toThrow('Файл защищён паролем');
});

test('the character maps and the picture decoders come with the application', async () => {
  const file = await openPdf(await load(scan));
  const page = await file.getPage(1);
  expect(await textOf(page)).toBe('日本');
  const colourAt = await draw(page);
  expect(colourAt(50, 25)).toEqual(near([200, 20, 30]));
  await file.destroy();
});

test('writes pictures as pages of their own size', async () => {
  const blob = imagesToPdf([await colouredPage('#0000ff', 595.276, 841.89), await colouredPage('#ff0000', 100, 50)]);
  expect(blob.type).toBe('application/pdf');
  const bytes = new Uint8Array(await blob.arrayBuffer());

  // This decoding makes one character of each byte, even in the JPEG data, so byte offsets of the
  // file are also positions in the text.
  const text = new TextDecoder('latin1').decode(bytes);
  const table = Number(/startxref\n(\d+)\n%%EOF\n$/.exec(text)?.[1]);
  // Two pages take 2 + 2 * 3 = 8 objects. With the free entry 0, the table has 9 entries.
  const [title, range, free, ...entries] = text.slice(table, text.indexOf('trailer', table)).split('\n').slice(0, -1);
  expect([title, range, free]).toEqual(['xref', '0 9', '0000000000 65535 f ']);
  entries.forEach((entry, index) => {
    expect(entry).toMatch(/^\d{10} 00000 n $/);
    // `parseInt` stops at the space, so it reads just the ten digits of the offset. The object
    // with the entry's number must start there.
    expect(text.slice(Number.parseInt(entry, 10))).toMatch(new RegExp(`^${index + 1} 0 obj\n`));
  });

  const file = await openPdf(bytes);
  const pages = [await file.getPage(1), await file.getPage(2)];
  expect(pages.map(({ view }) => view)).toEqual([
    [0, 0, 595.28, 841.89],
    [0, 0, 100, 50],
  ]);
  // This pixel is close to the bottom right corner, so the picture must fill the whole page, not
  // just 60 by 80 points.
  expect((await draw(pages[0]))(590, 836)).toEqual(near([0, 0, 255]));
  expect((await draw(pages[1]))(2, 2)).toEqual(near([255, 0, 0]));
  await file.destroy();
});

test('a document without pages is still a whole file', async () => {
  const text = await imagesToPdf([]).text();
  expect(text).toContain('/Count 0 /Kids []');
  expect(text).toContain('xref\n0 3\n');
  expect(text).toContain('/Size 3 ');
});
