import { Change, type Opened } from '../change';
import { blocksIn, contentXml } from './blocks';
import { Package } from './package';
import { loadPicture, type Picture, shownWidth } from './pictures';

interface Options {
  title?: string;
  /** The opened file. Everything that isn't changed stays as it is. */
  opened?: Opened;
}

/** Writes the editor's content into a Word document. It copies the content at once, since the user may go on typing. */
export async function htmlToDocx(root: HTMLElement, { title = 'Документ', opened }: Options = {}): Promise<Blob> {
  const shown = [...root.querySelectorAll('img')].map((image) => ({ address: image.src, width: shownWidth(image, root) }));
  // In a document without a window, the copy loads no pictures.
  const copy = document.implementation.createHTMLDocument().importNode(root, true);
  for (const unseen of copy.querySelectorAll('style, script, template, title')) unseen.remove();
  // A new document has an empty heading as a placeholder.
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
