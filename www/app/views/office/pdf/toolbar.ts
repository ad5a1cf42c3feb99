/*
 * Builds the PDF toolbar and connects it to the column of pages. The choices are written into the
 * shared `choice` object, which the drawing code reads when a mark begins, so it must be changed
 * in place and never replaced. Zoom goes the other way too: the column reports each change,
 * whether from a button, a pinch or a resized window, and the label follows.
 */
import {
  mdiDraw,
  mdiEraser,
  mdiFormatText,
  mdiHandBackRightOutline,
  mdiMarker,
  mdiMinus,
  mdiPlus,
  mdiRectangleOutline,
  mdiUndo,
} from '@mdi/js?office';
import { onActs } from '#kit/actions';
import { $, $$, h, html } from '#kit/html';
import { toolIcon } from '#kit/toolicon';
import type { Column } from './column';
import type { Choice } from './drawing';
import { pinch } from './pinch';

const TOOLS: readonly [tool: Choice['tool'], icon: string, name: string][] = [
  ['view', mdiHandBackRightOutline, 'Просмотр'],
  ['pen', mdiDraw, 'Перо'],
  ['marker', mdiMarker, 'Маркер'],
  ['text', mdiFormatText, 'Текст'],
  ['white', mdiEraser, 'Замазать (белый прямоугольник)'],
  ['frame', mdiRectangleOutline, 'Рамка'],
];

/**
 * In 1/600 of the page's width, like the marks. The text tool derives its size from the same
 * number: 2, 3 and 6 give 20, 26 and 44.
 */
const WIDTHS: readonly [width: number, name: string][] = [
  [2, 'Тонко'],
  [3, 'Средне'],
  [6, 'Толсто'],
];

const button = (act: string, sign: string, name: string, tool = '') => html`
  <button data-act="${act}" data-tool="${tool}" title="${name}" aria-label="${name}">${toolIcon(sign)}</button>`;

/** The toolbar. It writes the chosen tool, colour and width into `choice`. */
export function toolbar(column: Column, choice: Choice, undo: () => void): HTMLElement {
  const el = h(html`
    <div class="of-tb">
      ${TOOLS.map(([tool, sign, name]) => button('choose', sign, name, tool))}
      <hr>
      <label title="Цвет">
        <span class="swatch dot" style="--c:${choice.colour}"></span>
        <input type="color" value="${choice.colour}" aria-label="Цвет">
      </label>
      <select title="Толщина" aria-label="Толщина">
        ${WIDTHS.map(([width, name]) => html`<option value="${width}" ${width === choice.width && html`selected`}>${name}</option>`)}
      </select>
      <hr>
      ${button('smaller', mdiMinus, 'Уменьшить')}
      <span class="pdf-zoom"></span>
      ${button('larger', mdiPlus, 'Увеличить')}
      <hr>
      ${button('undo', mdiUndo, 'Отменить (Ctrl+Z)')}
    </div>`);

  const choose = (tool: Choice['tool']) => {
    choice.tool = tool;
    // `pinch` reads this class too, to know whether it must scroll the pages itself.
    column.el.classList.toggle('draw', tool !== 'view');
    for (const other of $$('[data-act="choose"]', el)) {
      const on = other.dataset.tool === tool;
      other.classList.toggle('on', on);
      other.ariaPressed = String(on);
    }
  };
  const showZoom = () => {
    $('.pdf-zoom', el)!.textContent = `${Math.round(column.zoom * 100)}%`;
  };
  const zoomBy = (step: number) => {
    const { left, top, width, height } = column.body.getBoundingClientRect();
    // Zooms around the middle of the visible part. Rounding brings a fitted zoom onto even steps:
    // 0.62 + 0.2 becomes 0.8, then 1. The column enforces the limits.
    column.zoomTo(Math.round((column.zoom + step) * 10) / 10, left + width / 2, top + height / 2);
    // Each click is a finished change, so the pages are drawn anew at once.
    column.sharpen();
  };
  // Marks the button of the initial tool as pressed, which the template doesn't do.
  choose(choice.tool);
  column.onZoom = showZoom;
  // The column may have fitted itself before `onZoom` was set, so the first value has to be
  // fetched here.
  showZoom();
  pinch(column);

  onActs(el, {
    choose: ({ dataset }) => choose(dataset.tool as Choice['tool']),
    smaller: () => zoomBy(-0.2),
    larger: () => zoomBy(0.2),
    undo,
  });
  // `input` fires while the user is still moving through the colours. Marks already made keep
  // theirs, since each stores its own copy.
  $<HTMLInputElement>('input', el)!.addEventListener('input', ({ target }) => {
    choice.colour = (target as HTMLInputElement).value;
    $('.swatch', el)!.style.setProperty('--c', choice.colour);
  });
  $<HTMLSelectElement>('select', el)!.addEventListener('change', ({ target }) => {
    choice.width = Number((target as HTMLSelectElement).value);
  });
  return el;
}
