/*
 * Drives the sheet editor in a real browser page with keys, clicks, drags and paste events, and
 * checks what a user would see. All tests but the one for printing get their editor from `open`,
 * then read the page back as text: `shown` joins cells with `|` and rows with line breaks, and
 * `address` names the selection. The cursor starts in A1, and each key sequence goes on from where
 * the previous step left it, so a changed step shifts the steps after it. After each test the
 * signal is aborted, the page emptied and `setDirty` cleared.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '/www/styles/index.css';
import { $, $$ } from '#kit/html';
import { newBook, newSheet } from '#office/book';
import { makeEngine } from '#office/formula';
import { readXlsx, writeXlsx } from '#office/xlsx';
import estimate from '/www/app/office/xlsx/samples/estimate.xlsx?url';
import type { OfficeEditor } from '../types';
import '../office.css';
import { sheetEditor } from '.';
import { printout } from './printout';

/**
 * Its signal is handed to the editor and aborted after the test. An aborted controller stays
 * aborted, so the next test needs a new one.
 */
let life = new AbortController();
const setDirty = vi.fn();

beforeAll(() => page.viewport(1280, 800));
afterEach(() => {
  life.abort();
  life = new AbortController();
  document.body.replaceChildren();
  setDirty.mockClear();
});

/** Opens a file, or a CSV text. */
async function open(file: string | Blob = ''): Promise<OfficeEditor> {
  const [tool, body, foot] = ['office-tools', 'office-body', 'office-foot'].map((name) => {
    const part = document.createElement('div');
    part.className = name;
    document.body.append(part);
    return part;
  });
  // Without a fixed height the body could grow with its rows, and the tests of paging and of how
  // few rows exist would depend on the content.
  body.style.height = '500px';
  // A string, including the empty default, is opened as CSV, and a Blob as an xlsx workbook.
  const isCsv = typeof file === 'string';
  const bytes = new Uint8Array(await new Blob([file]).arrayBuffer());
  const editor = await sheetEditor(
    { tool, body, foot, setDirty, setDraft: () => {}, name: () => 'Смета.xlsx', signal: life.signal },
    bytes,
    isCsv,
  );
  return editor;
}

/** The visible values by rows, without empty cells at the ends. */
const shown = (): string =>
  $$('.of-tbl tr:has(td)')
    .sort((a, b) => Number(a.ariaRowIndex) - Number(b.ariaRowIndex))
    .map((row) =>
      $$('td', row)
        .map((cell) => cell.textContent)
        .join('|')
        .replace(/\|+$/, ''),
    )
    .join('\n')
    .replaceAll('\u00a0', ' ')
    .trimEnd();
const address = () => $('.of-ref')!.textContent;
/**
 * Drops a byte order mark, if the text has one, so that saved CSV can be compared with a plain
 * string.
 */
const textOf = async (file: Blob | Promise<Blob>) => (await (await file).text()).replace('\ufeff', '');
/**
 * The match is exact, so that "1" doesn't also find "15%" or "10".
 */
const cell = (text: string) => page.getByRole('gridcell', { name: text, exact: true });
/**
 * The name may be just a part of the button's name, so several buttons can match. The last one in
 * the document is taken.
 */
const press = (name: string) => userEvent.click(page.getByRole('button', { name }).last());

test('keys write, move and clear, and everything computed follows', async () => {
  const editor = await open();
  // A1 and A2 are filled downwards, Tab goes from A3 to B3, and the formula there gives 1234.5 * 2
  // = 2469. Tab then leads to C3, where Escape drops the "x", and Shift+Tab returns to B3.
  await userEvent.keyboard('1 234,5{Enter}007{Enter}{Tab}=A1*2{Tab}x{Escape}{Shift>}{Tab}{/Shift}');
  expect(shown()).toBe('1 234,5\n007\n|2469');
  expect(address()).toBe('B3');
  // Typing in A1 replaces its content, while F2 in A2 continues the old text, so "007" becomes
  // "0071".
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowLeft}2{Enter}{F2}1{Enter}');
  expect(shown()).toBe('2\n0071\n|4');
  // The selection is A2:B3, so the formula goes too. The saved text has no empty rows or
  // separators left at its end.
  await userEvent.keyboard('{ArrowUp}{Shift>}{ArrowRight}{ArrowDown}{/Shift}{Delete}');
  expect(shown()).toBe('2');
  expect(await textOf(editor.save())).toBe('2');
});

test('keys lead through the grid, to its tools and out of it', async () => {
  await open(Array.from({ length: 99 }, (_, r) => `${r};1;2`).join('\n'));
  const places: string[] = [];
  for (const keys of [
    '{End}',
    '{PageDown}',
    '{Home}',
    '{PageUp}',
    '{Control>}{End}{/Control}',
    '{Shift>}{Home}{/Shift}',
    '{Control>}{Home}{/Control}',
  ]) {
    await userEvent.keyboard(keys);
    places.push(address()!);
  }
  // Home and End stay within the row, and with Control they go to the first and last filled
  // corner. Shift+Home from C99 makes A99 active and keeps C99 as the opposite corner.
  expect(places).toEqual(['C1', 'C19', 'A19', 'A1', 'C99', 'A99:C99', 'A1']);
  const grid = page.getByRole('grid');
  // With no edit to cancel, Escape moves the focus to the toolbar, and F6 brings it back to the
  // grid.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('button', { name: 'Вставить функцию' })).toHaveFocus();
  await userEvent.keyboard('{F6}');
  await expect.element(grid).toHaveFocus();
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  await expect.element(grid).not.toHaveFocus();
  await userEvent.keyboard('{Tab}');
  await expect.element(grid).toHaveFocus();
  // Tab goes from cell to cell. The row ends at P, its sixteenth column, so from A1 the sixteenth
  // press leaves the grid for the sheet tabs.
  await userEvent.keyboard('{Tab}'.repeat(16));
  await expect.element(page.getByRole('button', { name: 'Лист1' })).toHaveFocus();
});

test('each way out of a cell ends its edit once', async () => {
  await open('а;б\nв;г');
  // Enter on a selected cell opens it with the cursor behind its text, so "а" becomes "а1". The
  // click on another cell then has to store that.
  await userEvent.keyboard('{Enter}1');
  await userEvent.click(cell('г'));
  expect([shown(), address()]).toEqual(['а1|б\nв|г', 'B2']);
  await userEvent.dblClick(cell('б'));
  await userEvent.keyboard('2');
  await expect.element(page.getByLabelText('Строка формул')).toHaveValue('б2');
  // The formula bar gets the focus and keeps it.
  await userEvent.click(page.getByLabelText('Строка формул'));
  await userEvent.keyboard('3{Enter}');
  expect([shown(), address()]).toEqual(['а1|б23\nв|г', 'B2']);
  // The button is pressed while B2 is still being edited. The "4" must be stored before the row
  // goes in, or it would be lost or land in the wrong row.
  await userEvent.keyboard('4');
  await press('Вставить строку');
  expect(shown()).toBe('а1|б23\n\nв|4');
  expect($('.of-cin')).toBeNull();
});

test('a formula that waits for a value gets the cells that are pressed', async () => {
  await open('1;2\n3;4');
  await userEvent.keyboard('{Tab}{Tab}');
  await press('Вставить функцию');
  await press('СРЗНАЧ');
  const bar = page.getByLabelText('Строка формул');
  await expect.element(bar).toHaveFocus();
  await userEvent.click(cell('3'));
  // Nothing was typed since the click on "3", so `referenceWriter` replaces A2 with A1:B2 instead
  // of adding to it.
  await userEvent.dragAndDrop(cell('1'), cell('4'));
  await userEvent.keyboard(')+');
  await userEvent.click(cell('2'));
  await expect.element(bar).toHaveValue('=СРЗНАЧ(A1:B2)+B1');
  await userEvent.keyboard('*2');
  // The formula is complete, so this click selects the cell.
  await userEvent.click(cell('4'));
  await expect.element(bar).toHaveValue('4');
  // The average of 1 to 4 is 2.5, and 2.5 + 2 * 2 makes 6.5.
  expect(shown()).toBe('1|2|6,5\n3|4');
});

test('a cell whose text stays the same stays as its file has it', async () => {
  const book = newBook();
  const { cells } = book.sheets[0];
  cells.set('A1', { v: 'ул. Мира\nдом 1' });
  // This is a text made of digits. If the unchanged cell were read again as typed input, it could
  // turn into the number 12.
  cells.set('A2', { v: '12' });
  // `f` has spaces that `fileF` lacks, so the check below can tell whether the spelling of the
  // file survives.
  cells.set('A3', { f: '_xlfn.XLOOKUP(1, A1, A2)', fileF: '_xlfn.XLOOKUP(1,A1,A2)', v: 5 });
  const editor = await open(await writeXlsx(book));
  // Opens and leaves A1, A2 and A3 without typing: Enter edits and Enter stores, then Enter and
  // Tab do so for A2, and F2 and Enter for A3.
  await userEvent.keyboard('{Enter}{Enter}{Enter}{Tab}{ArrowLeft}{ArrowDown}{F2}{Enter}');
  await userEvent.click(page.getByLabelText('Строка формул'));
  await userEvent.keyboard('{Enter}');
  expect(setDirty).not.toHaveBeenCalledWith(true);

  // The Enter in the formula bar left the cursor in A5, so two steps up lead to A3. Bold is a real
  // change, but it must keep the formula's spelling and its value.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{Control>}b{/Control}');
  const saved = (await readXlsx(await (await editor.save()).arrayBuffer())).sheets[0].cells;
  expect(saved.get('A1')?.v).toBe('ул. Мира\nдом 1');
  expect(saved.get('A2')?.v).toBe('12');
  expect(saved.get('A3')).toMatchObject({ fileF: '_xlfn.XLOOKUP(1,A1,A2)', v: 5, b: 1 });
});

test('rows are sorted below their header, inserted, deleted and added up, and all of it can be taken back', async () => {
  const before = 'Цена|Вес\n10|б\n9|а\n100|Б';
  await open(before.replaceAll('|', ';'));
  await press('Сортировать по возрастанию');
  // The values are compared as numbers. As texts, "10" and "100" would come before "9".
  expect(shown()).toBe('Цена|Вес\n9|а\n10|б\n100|Б');
  await userEvent.keyboard('{ArrowRight}');
  // Column B has texts only, but the first row still stays on top: `firstRow` finds "Цена"
  // directly above a number in column A.
  await press('Сортировать по убыванию');
  // With no number below it, the first row isn't a heading.
  expect(shown()).toBe('Цена|Вес\n100|Б\n10|б\n9|а');
  await press('Удалить столбец');
  // Goes back to column A and down to A5, the first empty cell below the numbers, where the sum is
  // 100 + 10 + 9 = 119.
  await userEvent.keyboard('{ArrowLeft}{ArrowDown}{ArrowDown}{ArrowDown}{ArrowDown}');
  await press('Автосумма');
  expect(shown()).toBe('Цена\n100\n10\n9\n119');
  await userEvent.keyboard('{ArrowUp}');
  await press('Вставить строку');
  // The new row 4 is empty and the cursor is in it. One step up is the row with 10, and without it
  // the sum falls to 109.
  await userEvent.keyboard('{ArrowUp}');
  await press('Удалить строку');
  const after = 'Цена\n100\n\n9\n109';
  expect(shown()).toBe(after);
  // Six changes were made, as Delete on an empty cell adds none. Eight undos go past the
  // beginning, which must do no harm, and six redos bring everything back.
  await userEvent.keyboard('{Delete}{Control>}zzzzzzzz{/Control}');
  expect(shown()).toBe(before);
  await userEvent.keyboard('{Control>}yyyyyy{/Control}');
  expect(shown()).toBe(after);
});

test('formulas go along with their rows, and totals stay below what they add up', async () => {
  await open('Товар;Штук;Цена;Сумма\nЯблоки;2;50\nЧай;1;300\nКофе;3;100\nИтого');
  await userEvent.keyboard('{ArrowDown}{Tab}{Tab}{Tab}=B2*C2*E$1{Enter}=B3*C3*E$1{Enter}=B4*C4*E$1{Enter}=СУММ(D2:D4){Enter}');
  await userEvent.click(cell('Сумма'));
  // Puts 1 into E1, which the formulas multiply by. Its row is fixed by `$`, so sorting must not
  // shift that reference, while B2 and C2 go along with their row.
  await userEvent.keyboard('{ArrowRight}1{Enter}');
  await userEvent.click(cell('2'));
  await press('Сортировать по возрастанию');
  expect(shown()).toBe('Товар|Штук|Цена|Сумма|1\nЧай|1|300|300\nЯблоки|2|50|100\nКофе|3|100|300\nИтого|||700');
  await userEvent.click(cell('Яблоки'));
  await press('Вставить строку');
  // The new row lies inside the range of the total, which has to widen: 300 + 5 + 100 + 300 = 705.
  await userEvent.keyboard('x{Tab}{Tab}{Tab}5{Enter}');
  expect(shown()).toContain('x|||5');
  expect(shown()).toContain('Итого|||705');
  await userEvent.click(cell('Итого'));
  await userEvent.keyboard('{ArrowDown}end{Enter}');
  await userEvent.click(cell('Яблоки'));
  // Despite the 1 in E1, the first row counts as a heading, because three texts there stand above
  // numbers. `isTotal` ends the sorted rows at "Итого", so "end" below it stays too. The Russian
  // order puts Latin "x" after Cyrillic, so it comes first here.
  await press('Сортировать по убыванию');
  expect(shown()).toBe('Товар|Штук|Цена|Сумма|1\nx|||5\nЯблоки|2|50|100\nЧай|1|300|300\nКофе|3|100|300\nИтого|||705\nend');
});

test('titles stay above an offer that is sorted by its names', async () => {
  await open('Предложение\nТовар;Цена\nЧай;300\nКофе;100');
  // The first row with a number is the third. The row above it has "Цена" over 300 and is the
  // heading, so sorting starts below it and the title isn't touched.
  await press('Сортировать по возрастанию');
  expect(shown()).toBe('Предложение\nТовар|Цена\nКофе|100\nЧай|300');
});

test('days, percents and money are numbers, and look like what was typed', async () => {
  await open();
  await userEvent.keyboard(
    '01.02.2026{Enter}16.02.2026{Enter}=МАКС(A1:A2)-МИН(A1:A2){Enter}=A1+30{Enter}15%{Enter}1 000 ₽{Enter}=A5*A6{Enter}',
  );
  // The difference of two days is a plain number, but a day plus 30 is a day again. February 2026
  // has 28 days, which leads to 3 March.
  expect(shown()).toBe('01.02.2026\n16.02.2026\n15\n03.03.2026\n15%\n1 000 ₽\n150');
  await userEvent.click(cell('15%'));
  // A bare 20 typed into a cell with percents means 20%, so the product becomes 200 and not 20
  // 000.
  await userEvent.keyboard('20{Enter}');
  expect(shown()).toContain('20%\n1 000 ₽\n200');
});

test('roubles in words and times of day are numbers too', async () => {
  await open();
  await userEvent.keyboard(
    '1000р{Enter}1 000,50 руб.{Enter}$5{Enter}=A1+A2{Enter}9:00{Enter}12:30{Enter}=A6-A5{Enter}=СУММ(A5:A6)+A6{Enter}=A5-A6{Enter}16:9{Enter}25:00{Enter}',
  );
  // The sum 2000.50 takes the format of A1, which has no kopecks, and is rounded. Hours don't wrap
  // at a day: 9:00 + 12:30 + 12:30 makes 34:00. A ratio such as 16:9 stays as typed.
  expect(shown()).toBe('1 000 р.\n1 000,50 руб.\n5 $\n2 001 р.\n09:00\n12:30\n03:30\n34:00\n-03:30\n16:9\n25:00');
  // A time typed over an amount of money changes the format. Another amount takes the format of its column.
  await userEvent.click(cell('5 $'));
  await userEvent.keyboard('{ArrowUp}{ArrowUp}8:15{Enter}2000р{Enter}01.02.2026{Enter}');
  expect(shown()).toContain('08:15\n2 000,00 руб.\n01.02.2026');
});

test('a chart leaves a place that says so, and goes along with its cells', async () => {
  await open(await (await fetch(estimate)).blob());
  const place = $('.of-unseen')!;
  // Measures from a row of the table, because inserting a row moves both and the distance between
  // them must stay the same.
  const top = () => Math.round(place.getBoundingClientRect().top - cell('Итого').element().getBoundingClientRect().top);
  const before = top();
  expect(place.textContent!.trim()).toBe('Диаграмма здесь не показывается');
  expect(before).toBeGreaterThan(0);
  await press('Вставить строку');
  expect(top()).toBe(before);
  await press('Склад');
  expect($('.of-unseen')).toBeNull();
});

test('what its file hides stays away from paper', () => {
  const sheet = { ...newSheet('Смета'), hiddenColumns: new Map([[1, true as const]]) };
  // The space after each value marks it in the markup: the pattern below finds addresses followed
  // by a space and a tag, so nothing else that looks like an address counts.
  for (const address of ['A1', 'B1', 'C1', 'A2', 'A3']) sheet.cells.set(address, { v: `${address} ` });
  // Indexes start at 0, so this hides row 2, as the map above hides column B.
  sheet.cells.begin(1, { hidden: true });
  const paper = printout(sheet, makeEngine(sheet)).toString();
  expect(paper.match(/[A-C]\d(?= <)/g)).toEqual(['A1', 'C1', 'A3']);
});

test('empty cells come last, whichever way a column is sorted', async () => {
  await open('10;\n;а\nя\n9');
  await press('Сортировать по возрастанию');
  // The row with "а" has no value in column A. `inOrder` compares emptiness before it looks at the
  // direction, so this row is last both times.
  expect(shown()).toBe('9\n10\nя\n|а');
  await press('Сортировать по убыванию');
  expect(shown()).toBe('я\n10\n9\n|а');
});

/** Pastes a text, by default the last one that the page has copied. */
function paste(text = vi.mocked(navigator.clipboard.writeText).mock.lastCall![0]) {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  // Listeners run before `dispatchEvent` returns, so a test can check the cells right after the
  // paste.
  $('.of-grid')!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

test('cells that are cut move as they are, also to another sheet, and stay until they are pasted', async () => {
  await open(await writeXlsx(newBook()));
  vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const bar = page.getByLabelText('Строка формул');
  await userEvent.keyboard('1 500,75 ₽{Enter}=A1*2{Enter}=СУММ(A1:A2){Enter}{Control>}{Home}{/Control}{Shift>}{ArrowDown}{/Shift}');
  // Cuts A1:A2 and goes to C3. Until the paste, the cells are still in their old place.
  await userEvent.keyboard('{Control>}x{/Control}{ArrowDown}{ArrowRight}{ArrowRight}');
  expect(shown()).toBe('1 500,75 ₽\n3 001,5\n4 502,25 ₽');
  paste();
  const moved = '4 502,25 ₽||1 500,75 ₽\n||3 001,5';
  expect(shown().trim()).toBe(moved);
  await userEvent.keyboard('{ArrowDown}');
  // The formula moved along with the cell that it refers to, so A1 became C3.
  await expect.element(bar).toHaveValue('=C3*2');

  await userEvent.keyboard('{ArrowUp}{Home}{Control>}x{/Control}');
  await press('Добавить лист');
  paste();
  expect(shown()).toBe('4 502,25 ₽');
  // The sum stayed behind when its cells moved, and its range followed them to C3:C4. Now that it
  // is on another sheet itself, it needs the sheet's name.
  await expect.element(bar).toHaveValue('=СУММ(Лист1!C3:C4)');
  // Only the first paste moves cells. The second one inserts the displayed values.
  await userEvent.keyboard('{ArrowDown}');
  paste();
  await expect.element(bar).toHaveValue('4502.25');
  // Takes back both pastes. The first one had also emptied a cell on the other sheet, which has to
  // get its formula back.
  await userEvent.keyboard('{Control>}zz{/Control}');
  expect(shown()).toBe('');
  await press('Лист1');
  expect(shown().trim()).toBe(moved);
});

test('a cut ends with Escape, with another copy, and with rows that come between', async () => {
  await open('1,25;x\n=A1*2');
  vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const isCut = () => !$('.of-cut')!.hidden;
  const cut = () => userEvent.keyboard('{Control>}{Home}x{/Control}');
  await cut();
  expect(isCut()).toBe(true);
  await userEvent.keyboard('{Escape}');
  expect(isCut()).toBe(false);
  await cut();
  // This text isn't the one that was cut, so it is pasted as ordinary text and the cut is over.
  paste('y');
  expect([isCut(), shown()]).toEqual([false, 'y|x\n=A1*2']);
  await userEvent.keyboard('{Control>}z{/Control}');
  await cut();
  await press('Вставить строку');
  expect(isCut()).toBe(false);
  // The inserted row has ended the cut, so the value is copied and the original stays where it is.
  paste();
  expect(shown()).toBe('1,25\n1,25|x\n=A1*2');
  // With a picture on the clipboard, pasting must not clear the cell.
  paste('');
  expect(shown()).toContain('1,25\n1,25');
});

test('without keys, a menu on the cells moves them, along with their notes', async () => {
  await open(await (await fetch(estimate)).blob());
  vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  // Pasting from the menu can't read the clipboard here, but cells that were cut must still move.
  vi.spyOn(navigator.clipboard, 'readText').mockRejectedValue(new Error('The user has refused.'));
  const note = () => $('.of-note')!.textContent;
  const choose = async (place: string, act: string) => {
    await userEvent.click(cell(place), { button: 'right' });
    await userEvent.click(page.getByRole('dialog').getByRole('button', { name: act }));
  };
  await choose('Товар', 'Вырезать');
  expect([address(), note()]).toEqual(['A2', 'Цены до мая']);
  await choose('Чай стоит', 'Вставить');
  // The refusal arrives asynchronously, so the result has to be polled for.
  await expect.poll(() => [address(), note()]).toEqual(['A7', 'Цены до мая']);
  await choose('Кофе', 'Очистить');
  await expect.poll(() => cell('Кофе').query()).toBeNull();
});

test('what is copied can be pasted, line breaks and all', async () => {
  await open('x;y\n"а\nб";1,5');
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  await userEvent.keyboard('{ArrowDown}{Shift>}{ArrowRight}{/Shift}{Control>}c{/Control}');
  const [copied] = write.mock.lastCall!;
  expect(copied).toBe('"а\nб"\t1,5');
  await userEvent.keyboard('{ArrowDown}');
  // The cursor is in B3, as the selection was extended to B2. The blank line leaves row 4 empty,
  // and the last line break adds no row. The formula is taken literally, giving 1.5 * 2 = 3, and
  // quotes around a text without tabs or line breaks are kept.
  paste(`${copied}\r\n\r\n=B2*2\t"х"\r\n`);
  expect(shown()).toBe('x|y\nа\nб|1,5\n|а\nб|1,5\n\n|3|"х"');
});

test('the mouse selects cells, rows and columns, and their figures stand below', async () => {
  await open('1;2\nа;4');
  const figures = () => $('.office-foot')!.textContent;
  await userEvent.dragAndDrop(cell('1'), cell('4'));
  expect(address()).toBe('A1:B2');
  // The count includes the text, but the average doesn't: 7 / 3.
  await expect.poll(figures).toBe('Сумма: 7Среднее: 2,333333Количество: 4');
  await userEvent.click(page.getByRole('columnheader', { name: 'B' }));
  expect(address()).toBe('B1:B60');
  await expect.poll(figures).toBe('Сумма: 6Среднее: 3Количество: 2');
  await userEvent.click($$('.of-nums th')[1]);
  expect(address()).toBe('A2:P2');
  await userEvent.click(cell('1'));
  await expect.poll(figures).toContain('Лист1 · 4 заполненные ячейки');
});

test('no sum passes over a price that has failed', async () => {
  await open('10\n#N/A\n15');
  await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowDown}');
  await press('Автосумма');
  expect(shown()).toBe('10\n#N/A\n15\n#N/A');
  // Selects A2:A3, the error and 15. The error must show up in the figures instead of being
  // skipped.
  await userEvent.keyboard('{ArrowUp}{Shift>}{ArrowUp}{/Shift}');
  await expect.poll(() => $('.office-foot')!.textContent).toBe('Сумма: #N/AСреднее: #N/AКоличество: 2');
});

test('of the colours tried out the last one fills the cells, as one change', async () => {
  await open('1;2');
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}');
  const colours = $<HTMLInputElement>('input[type="color"]')!;
  for (const colour of ['#aa0000', '#00aa00', '#0000aa']) {
    colours.value = colour;
    colours.dispatchEvent(new Event('input'));
  }
  // The `input` events are a preview while the picker is open, and `change` settles the colour. A
  // single undo must therefore remove the fill.
  colours.dispatchEvent(new Event('change'));
  const fills = () => $$('.of-grid td').map((cell) => cell.style.getPropertyValue('--fill'));
  expect(fills().slice(0, 3)).toEqual(['#0000aa', '#0000aa', '']);
  await userEvent.keyboard('{Control>}z{/Control}');
  expect(fills().join('')).toBe('');
});

test('of a hundred thousand rows only those near the eye exist', async () => {
  await open(Array.from({ length: 100_000 }, (_, i) => `Товар ${i + 1};${i % 7}`).join('\n'));
  const grid = $('.of-grid')!;
  expect(grid.ariaRowCount).toBe('100029');
  await userEvent.click(page.getByRole('columnheader', { name: 'A' }));
  // The browser limits this to the furthest possible position, so it simply means the end.
  grid.scrollTop = 1e9;
  await expect.element(cell('Товар 100000')).toBeVisible();
  expect($$('*', grid).length).toBeLessThan(2000);
  await userEvent.click(cell('Товар 100000'));
  await userEvent.keyboard('{ArrowRight}=СУММ(B1:B99999){Enter}');
  // The values repeat 0 to 6, which add up to 21. The 99 999 rows hold 14 285 full rounds and then
  // 0, 1, 2 and 3: 299 985 + 6 = 299 991.
  await expect.element(cell('299 991')).toBeVisible();
});

test('a cell in the last row and column of all makes no difference', async () => {
  const book = newBook();
  // XFD1048576 is the last cell that an xlsx sheet can have. Another row would push it out, so
  // inserting is refused.
  book.sheets[0].cells.set('XFD1048576', { bg: '#ff0000' });
  const editor = await open(await writeXlsx(book));
  expect($$('.of-grid *').length).toBeLessThan(2000);
  await press('Вставить строку');
  expect($('.toast')?.textContent).toBe('Последняя строка таблицы занята');
  await userEvent.keyboard('1{Enter}');
  expect((await readXlsx(await (await editor.save()).arrayBuffer())).sheets[0].cells.size).toBe(2);
});

test('sheets are added, renamed and deleted', async () => {
  const secret = { ...newSheet('Курсы'), hidden: 'hidden' } as const;
  const editor = await open(await writeXlsx({ sheets: [secret, newSheet()] }));
  await userEvent.keyboard('1{Enter}');
  await press('Добавить лист');
  expect(shown()).toBe('');
  // The hidden sheet counts as well: with two sheets there, `freeName` starts at 3.
  await userEvent.dblClick(page.getByRole('button', { name: 'Лист3' }));
  await press('Переименовать');
  await userEvent.fill(page.getByRole('textbox', { name: 'Название' }), 'Итоги');
  await press('Готово');
  await userEvent.dblClick(page.getByRole('button', { name: 'Лист1' }));
  await press('Удалить лист');
  await userEvent.click(page.getByRole('dialog', { name: 'Удалить лист?' }).getByRole('button', { name: 'Удалить' }));
  await expect.poll(() => $$('.of-tabs button').map((tab) => tab.textContent)).toEqual(['Итоги', '+']);
  const { sheets } = await readXlsx(await (await editor.save()).arrayBuffer());
  expect(sheets.map(({ name, hidden }) => [name, hidden])).toEqual([
    ['Курсы', 'hidden'],
    ['Итоги', undefined],
  ]);
});
