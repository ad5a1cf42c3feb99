import { descendants } from './xml';

/** The text boxes that belong to a paragraph: a box holds paragraphs, which may have boxes of their own. */
export const textBoxes = (paragraph: Element): Element[] =>
  descendants(paragraph, 'txbxContent').filter((box) => isShown(box) && boxAround(box.parentElement!) === boxAround(paragraph));

export const boxAround = (element: Element): Element | null => element.closest('txbxContent');

/** Files repeat drawings and text boxes for old programs (`Fallback`). Those copies aren't shown. */
export const isShown = (element: Element): boolean => !element.closest('Fallback');
