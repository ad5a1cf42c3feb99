import { descendants } from './xml';

/** The text boxes of a paragraph, without those inside other text boxes. */
export const textBoxes = (paragraph: Element): Element[] =>
  descendants(paragraph, 'txbxContent').filter((box) => isShown(box) && boxAround(box.parentElement!) === boxAround(paragraph));

export const boxAround = (element: Element): Element | null => element.closest('txbxContent');

/** Files repeat drawings and text boxes for old programs, in `Fallback`. These copies aren't shown. */
export const isShown = (element: Element): boolean => !element.closest('Fallback');
