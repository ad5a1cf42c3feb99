import { promptDlg } from '#kit/dialog';
import type { Column } from './column';
import type { Box, Mark, Point, Stroke } from './marks';
import type { PageView } from './pageview';

/** The settings for the next mark. */
export interface Choice {
  tool: 'view' | Mark['kind'];
  colour: string;
  width: number;
}

/** A mark that is being drawn. */
interface Made {
  page: PageView;
  mark: Stroke | Box;
  pointer: number;
}

/** The pointer's position relative to the page. It may lie outside. */
function pointOn({ el }: PageView, { clientX, clientY }: MouseEvent): Point {
  const { left, top, width, height } = el.getBoundingClientRect();
  return [(clientX - left) / width, (clientY - top) / height];
}

function begin({ tool, colour, width }: Choice, point: Point): Stroke | Box | null {
  if (tool === 'pen' || tool === 'marker') return { kind: tool, colour, width, points: [point] };
  if (tool === 'white' || tool === 'frame') return { kind: tool, colour, width, from: point, to: point };
  return null;
}

/** Lets the user draw marks on the pages. `add` gets each finished one. */
export function drawOn(column: Column, choice: Choice, add: (page: PageView, mark: Mark) => void): void {
  const { el } = column;
  let made: Made | null = null;

  el.addEventListener('pointerdown', (event) => {
    const page = column.pageOf(event.target);
    if (made || event.button || !page) return;
    const mark = begin(choice, pointOn(page, event));
    if (!mark) return;
    event.preventDefault();
    made = { page, mark, pointer: event.pointerId };
    el.setPointerCapture(event.pointerId);
    page.drawMarks(mark);
  });
  el.addEventListener('pointermove', (event) => {
    if (!made || event.pointerId !== made.pointer) return;
    const { page, mark } = made;
    // Browsers combine the movements between two frames into one event.
    const steps = event.getCoalescedEvents?.() ?? [];
    const points = (steps.length ? steps : [event]).map((step) => pointOn(page, step));
    if ('points' in mark) mark.points.push(...points);
    else mark.to = points.at(-1)!;
    page.drawMarks(mark);
  });
  const end = (event: PointerEvent) => {
    if (!made || event.pointerId !== made.pointer) return;
    const { page, mark } = made;
    made = null;
    add(page, mark);
  };
  el.addEventListener('pointerup', end);
  el.addEventListener('pointercancel', end);

  // Phones open the keyboard only after a click.
  el.addEventListener('click', async (event) => {
    const page = choice.tool === 'text' && column.pageOf(event.target);
    if (!page) return;
    const { colour, width } = choice;
    const at = pointOn(page, event);
    const text = await promptDlg('Текст на странице', '', 'Введите текст', true);
    if (text) add(page, { kind: 'text', colour, size: 6 * width + 8, at, text });
  });

  const onTouch = (event: TouchEvent) => {
    // A line from the edge of the window would otherwise count as the gesture for "back".
    if (choice.tool !== 'view') event.stopPropagation();
    if (event.touches.length < 2 || !made) return;
    // The first finger of a pinch has begun a line.
    const { page } = made;
    made = null;
    page.drawMarks();
  };
  el.addEventListener('touchstart', onTouch, { passive: true });
}
