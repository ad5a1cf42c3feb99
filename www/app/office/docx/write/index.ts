import { Change, type Opened } from '../change';
import { blocksIn, contentXml } from './blocks';
import { Package } from './package';
import { loadPicture, type Picture, shownWidth } from './pictures';

interface Options {
  title?: string;
  /** The file that the editor shows: all that isn't changed there stays as it is. */
  opened?: Opened;
}

/** Writes what the editor shows into a Word document, as it is now: the user may go on typing meanwhile. */
export async function htmlToDocx(root: HTMLElement, { title = 'Документ', opened }: Options = {}): Promise<Blob> {
  const shown = [...root.querySelectorAll('img')].map((image) => ({ address: image.src, width: shownWidth(image, root) }));
  // In a document of its own the copy loads nothing.
  const copy = document.implementation.createHTMLDocument().importNode(root, true);
  for (const unseen of copy.querySelectorAll('style, script, template, title')) unseen.remove();
  // A new document has a place for a heading, which nobody has to fill.
  for (const place of copy.querySelectorAll('h1[data-hint]')) if (!place.textContent!.trim() && !place.querySelector('img')) place.remove();

  const change = opened && new Change(copy, opened);
  const pictures = new Map<Element, Picture>();
  await Promise.all(
    [...copy.querySelectorAll('img')].map(async (image, i) => {
      const picture = !change?.isOld(image) && (await loadPicture(shown[i].address, shown[i].width));
      if (picture) pictures.set(image, picture);
    }),
  );
  if (change) return change.save(pictures);

  const file = new Package(pictures);
  return file.save(contentXml(blocksIn(copy, { format: {} }), file), title);
}
