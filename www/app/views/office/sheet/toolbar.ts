/*
 * Builds the bar of buttons above a sheet and connects it to the open book. A button's `data-act`
 * picks an entry of `ACTS`, which runs inside `book.change`; undo and redo go to the book
 * directly. A change that can't be made returns a sentence for the user instead. The colour field
 * works apart from the buttons, since a single visit to the palette can bring many colours, of
 * which one is to stay.
 */
import { mdiRedo, mdiUndo } from '@mdi/js?office';
import { type Act, onActs } from '#kit/actions';
import { $, type Html, h, html } from '#kit/html';
import { toast } from '#kit/toast';
import { toolIcon } from '#kit/toolicon';
import { addr, MOST_COLUMNS, MOST_ROWS } from '#office/book';
import { isError, type Scalar } from '#office/formula';
import type { Change, OpenBook } from './openbook';
import { sortRows } from './sorting';
import { restyle, toggleBold } from './styling';

/**
 * A text sign with a space or an arrow, such as "+ строка" or "А→Я", gets the class `word`; "Σ"
 * and the icons don't. Screen readers skip the sign and read the title.
 */
const button = (act: string, sign: string | Html, title: string) => html`
  <button data-act="${act}" class="${typeof sign === 'string' && /\s|→/.test(sign) && 'word'}" title="${title}"><span aria-hidden="true">${sign}</span><span class="unseen">${title}</span></button>`;

/** Inserts the sum of the numbers above the active cell. */
function addSum(book: OpenBook): string | undefined {
  const { c, r } = book.selection.active;
  // An error counts as a number here: the sum has to include the cell, and then shows the error. Otherwise it would stop
  // there and look correct.
  const isNumber = (value: Scalar) => typeof value === 'number' || isError(value);
  // Rows count from 0. With the active cell in row 5, numbers in rows 2 to 4 and a text in row 1,
  // `first` goes from 5 to 2, and the formula covers rows 2 to 4.
  let first = r;
  while (first > 0 && isNumber(book.engine.at(c, first - 1))) first--;
  // Without this, the range would run from `r` to `r - 1` and take in the cell of the formula
  // itself.
  if (first === r) return 'Над ячейкой нет чисел';
  book.type(c, r, `=СУММ(${addr(c, first)}:${addr(c, r - 1)})`);
}

function sort(book: OpenBook, descending: boolean): string | undefined {
  // A string is the reason why nothing was sorted; otherwise the result tells whether the first
  // row was left in place as a header.
  const header = sortRows(book, book.selection.active.c, descending);
  if (typeof header === 'string') return header;
  toast(header ? 'Отсортировано (первая строка — заголовок)' : 'Отсортировано');
}

/** The buttons that change cells. */
const ACTS: Record<string, Change> = {
  bold: toggleBold,
  nofill: (book) => restyle(book, { bg: undefined }),
  sum: addSum,
  addrow({ changes, selection, sheet }) {
    // An inserted row moves those after it down, so a sheet filled to the limit would lose its
    // last one over the edge.
    if (sheet.cells.extent().rows >= MOST_ROWS) return 'Последняя строка таблицы занята';
    changes.insertRow(selection.active.r);
  },
  addcol({ changes, selection, sheet }) {
    if (sheet.cells.extent().cols >= MOST_COLUMNS) return 'Последний столбец таблицы занят';
    changes.insertCol(selection.active.c);
  },
  delrow: ({ changes, selection }) => changes.deleteRow(selection.active.r),
  delcol: ({ changes, selection }) => changes.deleteCol(selection.active.c),
  sortA: (book) => sort(book, false),
  sortZ: (book) => sort(book, true),
};

export function toolbar(book: OpenBook): HTMLElement {
  const bar = h(html`
    <div class="of-tb">
      ${button('undo', toolIcon(mdiUndo), 'Отменить (Ctrl+Z)')}${button('redo', toolIcon(mdiRedo), 'Повторить (Ctrl+Y)')}<hr>
      ${button('bold', html`<b>Ж</b>`, 'Жирный (Ctrl+B)')}
      <label title="Заливка"><span class="swatch" style="--c:#fff2cc">▇</span><input type="color" value="#fff2cc" aria-label="Заливка"></label>
      ${button('nofill', '⌀', 'Убрать заливку')}<hr>${button('sum', 'Σ', 'Автосумма')}
      ${button('addrow', '+ строка', 'Вставить строку')}${button('addcol', '+ столбец', 'Вставить столбец')}
      ${button('delrow', '− строка', 'Удалить строку')}${button('delcol', '− столбец', 'Удалить столбец')}<hr>
      ${button('sortA', 'А→Я', 'Сортировать по возрастанию')}${button('sortZ', 'Я→А', 'Сортировать по убыванию')}
    </div>`);

  // The names must equal the `data-act` values in the markup above.
  onActs(bar, {
    undo: () => book.undo(),
    redo: () => book.undo(true),
    ...Object.fromEntries(Object.entries(ACTS).map(([name, act]): [string, Act] => [name, () => book.change(act)])),
  });

  const swatch = $('.swatch', bar)!;
  const colours = $<HTMLInputElement>('input', bar)!;
  // Whether this visit to the palette has already made a change, which the next colour has to take
  // back first.
  let painted = false;
  const paint = () => {
    // While the user moves through the palette, each new colour replaces the previous one.
    if (painted) book.changes.undo(book.book.sheets);
    swatch.style.setProperty('--c', colours.value);
    painted = book.change(() => restyle(book, { bg: colours.value }));
  };
  // The shown colour is applied at once: choosing it again wouldn't fire `input`.
  colours.addEventListener('click', () => {
    // The colour of an earlier visit is a finished change and must not be undone by this one.
    painted = false;
    paint();
  });
  colours.addEventListener('input', paint);
  colours.addEventListener('change', () => {
    painted = false;
    // Hands the keyboard back to the cells, without the page jumping to them.
    book.grid.el.focus({ preventScroll: true });
  });
  return bar;
}
