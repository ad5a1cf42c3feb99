/*
 * Loads the pictures that a document refers to, and writes drawings as `img` elements from what
 * was loaded. `readPictures` fills a map from relationship id to address, and the functions that
 * handle a single drawing just look ids up there, so it has to finish first. The map gives three
 * answers: an address, "" for a picture that is too large, and no entry for one that can't be
 * found or used.
 */
import { isDrawable, pictureSize } from '#common/pictures';
import type { ZipEntry } from '#common/zip';
import { boxAround, isShown } from './boxes';
import { escapeHtml } from './markup';
import { descendants, relationId } from './xml';

const TYPES: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  webp: 'image/webp',
};

const EMU_PER_PIXEL = 9525;
const WIDEST = 700;

/** Reads each picture once, however often the document shows it. Those that are too large to be drawn have no address, but "". */
export async function readPictures(
  body: Element,
  targets: Map<string, string>,
  files: Map<string, ZipEntry>,
  toAddress = async (file: ZipEntry, type: string) => dataAddress(await file.bytes(), type),
): Promise<Map<string, string>> {
  const pictures = new Map<string, string>();
  for (const shown of pictureElements(body).filter(isShown)) {
    const id = pictureId(shown);
    const target = id && targets.get(id);
    if (!target || pictures.has(id)) continue;
    // `media/a.png`, `./media/a.png` and `/word/media/a.png` all lead to `word/media/a.png`.
    const file = files.get(`word/${target.replace(/^\/?word\//, '').replace(/^\.\//, '')}`);
    const type = TYPES[target.split('.').pop()!.toLowerCase()];
    if (!file || !type) continue;
    const bytes = await file.bytes();
    // Bytes that aren't drawable count as too large if `pictureSize` finds a size. Otherwise there
    // is no entry, and the placeholder won't call the picture too large.
    if (isDrawable(bytes)) pictures.set(id, await toAddress(file, type));
    else if (pictureSize(bytes)) pictures.set(id, '');
  }
  return pictures;
}

/** The markup of a drawing or old-style picture, or "" when the browser can't show it. */
export function pictureHtml(drawing: Element, pictures: Map<string, string>): string {
  const address = addressOf(drawing, pictures);
  if (!address) return '';
  // A `cx` of 9525000 gives 1000 pixels, which is then capped at 700. Without an extent this is
  // NaN, which fails the comparison below, so no width is written.
  const width = Math.round(Number(descendants(drawing, 'extent')[0]?.getAttribute('cx')) / EMU_PER_PIXEL);
  const words = escapeHtml(descendants(drawing, 'docPr')[0]?.getAttribute('descr') ?? '');
  return `<img src="${address}" alt="${words}"${width > 0 ? ` style="width:${Math.min(width, WIDEST)}px"` : ''}>`;
}

export const isTooLarge = (drawing: Element, pictures: Map<string, string>): boolean => addressOf(drawing, pictures) === '';

function addressOf(drawing: Element, pictures: Map<string, string>): string | undefined {
  // Pictures in a text box of this drawing belong to that box, so they are passed over here.
  const shown = pictureElements(drawing).find((element) => boxAround(element) === boxAround(drawing));
  return pictures.get(pictureId(shown) ?? '');
}

const pictureElements = (root: Element): Element[] => [...descendants(root, 'blip'), ...descendants(root, 'imagedata')];

const pictureId = (shown: Element | undefined): string | undefined => relationId(shown, shown?.localName === 'blip' ? 'embed' : 'id');

function dataAddress(bytes: Uint8Array<ArrayBuffer>, type: string): Promise<string> {
  const reader = new FileReader();
  return new Promise((done, fail) => {
    reader.onload = () => done(reader.result as string);
    reader.onerror = () => fail(reader.error);
    reader.readAsDataURL(new Blob([bytes], { type }));
  });
}
