import { after } from '#core/async';
import { hasNative } from '#core/platform';
import { dataAddress } from '#kit/files';
import { html } from '#kit/html';
import { toast } from '#kit/toast';
import { drawPage, imagesToPdf, locked, type PagePicture, pagesToPictures, Undivided } from '#office/pdf';
import { printHtml } from '../print';
import { drawMarks } from './marks';
import { type PageView, release } from './pageview';

interface Output {
  /** The text of the toast. */
  doing: string;
  scale: number;
  quality: number;
  signal: AbortSignal;
}

/** With so many pages or more, the toast shows the progress. */
const LONG = 10;

/**
 * Turns pages with their marks into pictures, so that covered content is really gone. Only one page is in memory at a
 * time; the browser stores the finished ones.
 */
async function pictures(pages: readonly PageView[], { doing, scale, quality, signal }: Output): Promise<(PagePicture & { jpeg: Blob })[]> {
  const count = pages.length;
  // The user may draw more marks meanwhile.
  const marks = pages.map((page) => [...page.marks]);
  const note = count < LONG ? toast(doing) : toast(doing, 2 ** 31 - 1);
  const canvas = document.createElement('canvas');
  const done = [];
  try {
    for (const [index, { page, width, height, drawnAt }] of pages.entries()) {
      if (count >= LONG) note.update(`${doing} ${index + 1} из ${count}`);
      await drawPage(page, canvas, scale, signal);
      drawMarks(canvas, marks[index]);
      const jpeg = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', quality));
      if (!jpeg) throw new Error(`Для страницы ${index + 1} не хватило памяти`);
      done.push({ jpeg, w: canvas.width, h: canvas.height, wPt: width, hPt: height });
      if (!drawnAt) page.cleanup();
    }
  } finally {
    release(canvas);
    if (count >= LONG) note();
  }
  return done;
}

const SAVED = { doing: 'Сохраняю PDF…', scale: 1.7, quality: 0.86 };

/**
 * Creates a new file in which marked pages are pictures. The other pages are unchanged. A password of the old file
 * also protects the new one.
 */
export async function toPdf(file: Blob, pages: readonly PageView[], password: string, signal: AbortSignal): Promise<Blob> {
  const made = await marked(file, pages, password, signal);
  return password ? locked(made, password) : made;
}

async function marked(file: Blob, pages: readonly PageView[], password: string, signal: AbortSignal): Promise<Blob> {
  const changed = pages.filter(({ marks }) => marks.length);
  const drawn = await pictures(changed, { ...SAVED, signal });
  if (changed.length === pages.length) return imagesToPdf(drawn);
  try {
    return await pagesToPictures(file, new Map(drawn.map((picture, i) => [changed[i].page.pageNumber - 1, picture])), password);
  } catch (error) {
    if (!(error instanceof Undivided)) throw error;
    const all = imagesToPdf(await pictures(pages, { ...SAVED, signal }));
    toast('Файл повреждён: все его страницы сохранены как картинки', 5000);
    return all;
  }
}

export async function print(pages: readonly PageView[], title: string, signal: AbortSignal): Promise<void> {
  const sheets = await pictures(pages, { doing: 'Готовлю страницы к печати…', scale: 2, quality: 0.92, signal });
  // The phone's application needs a text with all pictures inside. In a browser, a long document would need gigabytes for that.
  const inText = hasNative('printHtml');
  const addresses = await Promise.all(sheets.map(({ jpeg }) => (inText ? dataAddress(jpeg) : URL.createObjectURL(jpeg))));
  await printHtml(html`${addresses.map((address) => html`<img class="pg" src="${address}" alt="">`)}`, title);
  // The print dialog needs these addresses while it is open.
  if (!inText) after(60_000, () => addresses.forEach(URL.revokeObjectURL));
}
