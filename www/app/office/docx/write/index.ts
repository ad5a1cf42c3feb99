import { contentXml } from './blocks';
import { Package } from './package';
import { loadPicture, type Picture, shownWidth } from './pictures';

/** Writes what the editor shows into a new Word document, as it is now: the user may go on typing meanwhile. */
export async function htmlToDocx(root: HTMLElement, { title = 'Документ' } = {}): Promise<Blob> {
  const shown = [...root.querySelectorAll('img')].map((image) => ({ address: image.src, width: shownWidth(image, root) }));
  // In a document of its own the copy loads nothing.
  const copy = document.implementation.createHTMLDocument().importNode(root, true);
  for (const unseen of copy.querySelectorAll('style, script, template, title')) unseen.remove();

  const pictures = new Map<Element, Picture>();
  const loaded = await Promise.all(shown.map(({ address, width }) => loadPicture(address, width)));
  for (const [i, image] of copy.querySelectorAll('img').entries()) if (loaded[i]) pictures.set(image, loaded[i]);

  const file = new Package(pictures);
  return file.save(contentXml(copy, { format: {} }, file), title);
}
