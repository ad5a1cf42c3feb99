import { toast } from '#kit/toast';
import { drawPage } from '#office/pdf';
import { drawMarks } from './marks';
import { type PageView, release } from './pageview';

/** From so many pages on, the user sees how far it is. */
const LONG = 10;

/**
 * Each page with its marks, as one picture: what lies beneath a mark is gone. All share one canvas, so that a document of any
 * length takes the memory of one page.
 */
export async function* pictures(pages: readonly PageView[], scale: number, doing: string, signal: AbortSignal) {
  const canvas = document.createElement('canvas');
  const count = pages.length;
  const marks = pages.map((page) => [...page.marks]);
  const note = count < LONG ? toast(doing) : toast(doing, 2 ** 31 - 1);
  try {
    for (const [index, view] of pages.entries()) {
      if (count >= LONG) note.say(`${doing} ${index + 1} из ${count}`);
      await drawPage(view.page, canvas, scale, signal);
      drawMarks(canvas, marks[index]);
      yield { view, canvas };
      if (!view.drawnAt) view.page.cleanup();
    }
  } finally {
    release(canvas);
    if (count >= LONG) note();
  }
}
