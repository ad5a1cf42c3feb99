/*
 * Draws a tab for each visible sheet and lets the user open, add, rename and delete sheets. A tab
 * carries the index of its sheet in the full list, hidden ones included, and every action finds
 * the sheet through it. Double click and long press open the same menu. Changes go to the
 * `OpenBook`, whose draw callback then renews the bar.
 */
import { onActs } from '#kit/actions';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { fill, h, html } from '#kit/html';
import { longPress } from '#kit/longpress';
import { actionSheet } from '#kit/sheet';
import { type BookSheet, newSheet } from '#office/book';
import type { OpenBook } from './openbook';

/**
 * The longest sheet name that Excel accepts. Longer input is cut.
 */
const LONGEST_NAME = 31;

/** The first unused name like "Лист2". */
function freeName(sheets: readonly BookSheet[]): string {
  // Compared in lower case, because Excel takes names that differ only in case as the same.
  const names = new Set(sheets.map(({ name }) => name.toLowerCase()));
  let n = sheets.length + 1;
  while (names.has(`лист${n}`)) n++;
  return `Лист${n}`;
}

async function rename(book: OpenBook, sheet: BookSheet): Promise<void> {
  const name = (await promptDlg('Название листа', sheet.name, 'Название'))?.slice(0, LONGEST_NAME);
  if (!name || name === sheet.name) return;
  book.change(({ changes }) => changes.rename(sheet, name));
}

async function remove(book: OpenBook, sheet: BookSheet): Promise<void> {
  if (!(await confirmDlg('Удалить лист?', sheet.name, 'Удалить', true))) return;
  const { sheets } = book.book;
  sheets.splice(sheets.indexOf(sheet), 1);
  // The menu offers deletion only while several sheets are visible, so one is left to show.
  book.show(book.visible[0]);
  book.changed();
}

async function openMenu(book: OpenBook, sheet: BookSheet): Promise<void> {
  const picked = await actionSheet(
    [
      { label: 'Переименовать', icon: 'edit', value: 'rename' },
      book.visible.length > 1 && { label: 'Удалить лист', icon: 'trash', value: 'remove', danger: true },
    ],
    sheet.name,
  );
  if (picked === 'rename') await rename(book, sheet);
  if (picked === 'remove') await remove(book, sheet);
}

/** The bar with the names of the sheets. */
export function sheetTabs(book: OpenBook): HTMLElement {
  const bar = h(html`<nav class="of-tabs" aria-label="Листы"></nav>`);
  const { sheets } = book.book;
  const sheetOf = (element: HTMLElement) => sheets[Number(element.dataset.i)];

  let drawn = '';
  book.onDraw(() => {
    const markup = html`${book.visible.map(
      (sheet) => html`
        <button data-act="show" data-i="${sheets.indexOf(sheet)}" ${sheet === book.sheet && html`class="on" aria-current="true"`}>${sheet.name}</button>`,
    )}<button data-act="add" title="Добавить лист" aria-label="Добавить лист">+</button>`;
    // Replacing the buttons would take the focus from them, so they stay while the markup is the
    // same.
    if (markup.toString() !== drawn) fill(bar, markup);
    drawn = markup.toString();
  });

  const open = (sheet: BookSheet) => {
    if (sheet !== book.sheet) book.show(sheet);
    book.grid.el.focus({ preventScroll: true });
  };
  onActs(bar, {
    show: (element) => open(sheetOf(element)),
    add() {
      sheets.push(newSheet(freeName(sheets)));
      open(sheets.at(-1)!);
      book.changed();
    },
  });
  const menu = (element: HTMLElement) => void openMenu(book, sheetOf(element));
  bar.addEventListener('dblclick', (event) => {
    const tab = (event.target as Element).closest<HTMLElement>('[data-i]');
    if (tab) menu(tab);
  });
  longPress(bar, (_, tab) => menu(tab), { match: '[data-i]' });
  return bar;
}
