import { promptDlg } from '#kit/dialog';
import type { Column } from './column';
import type { Box, Mark, Point, Stroke } from './marks';
import type { PageView } from './pageview';

/** What the toolbar has chosen for the next mark. */
export interface Choice {
  tool: 'view' | Mark['kind'];
  colour: string;
  width: number;
}

type Made = Stroke | Box;

/** Where the pointer is on the page, which it may have left. */
function pointOn({ el }: PageView, { clientX, clientY }: MouseEvent): Point {
  const { left, top, width, height } = el.getBoundingClientRect();
  return [(clientX - left) / width, (clientY - top) / height];
}

function begin({ tool, colour, width }: Choice, point: Point): Made | null {
  if (tool === 'pen' || tool === 'marker') return { kind: tool, colour, width, points: [point] };
  if (tool === 'white' || tool === 'frame') return { kind: tool, colour, width, from: point, to: point };
  return null;
}

/** Lets the pointer make marks on the pages; `add` gets each one that is done. */
export function drawOn(column: Column, choice: Choice, add: (page: PageView, mark: Mark) => void): void {
  const { el } = column;
  let made: Made | null = null;
  let page: PageView | undefined;
  let pointer = 0;

  el.addEventListener('pointerdown', (event) => {
    if (made || event.button || choice.tool === 'view') return;
    page = column.pageOf(event.target);
    made = page ? begin(choice, pointOn(page, event)) : null;
    if (!page || !made) return;
    event.preventDefault();
    pointer = event.pointerId;
    el.setPointerCapture(pointer);
    page.drawMarks(made);
  });
  el.addEventListener('pointermove', (event) => {
    if (!page || !made || event.pointerId !== pointer) return;
    // One event may stand for several movements since the last frame.
    const steps = event.getCoalescedEvents?.() ?? [];
    const points = (steps.length ? steps : [event]).map((step) => pointOn(page!, step));
    if ('points' in made) made.points.push(...points);
    else made.to = points.at(-1)!;
    page.drawMarks(made);
  });
  const end = (event: PointerEvent) => {
    if (!page || !made || event.pointerId !== pointer) return;
    const mark = made;
    made = null;
    add(page, mark);
  };
  el.addEventListener('pointerup', end);
  el.addEventListener('pointercancel', end);

  // Only a click may open the keyboard of a phone.
  el.addEventListener('click', async (event) => {
    const page = choice.tool === 'text' && column.pageOf(event.target);
    if (!page) return;
    const { colour, width } = choice;
    const at = pointOn(page, event);
    const text = await promptDlg('Текст на странице', '', 'Введите текст', true);
    if (text) add(page, { kind: 'text', colour, size: 6 * width + 8, at, text });
  });

  const onTouch = (event: TouchEvent) => {
    // A line that begins at the edge of the window is no step back.
    if (choice.tool !== 'view') event.stopPropagation();
    // The first of two fingers has left a line that nobody wanted.
    if (event.touches.length < 2 || !made) return;
    made = null;
    page?.drawMarks();
  };
  el.addEventListener('touchstart', onTouch, { passive: true });
}
