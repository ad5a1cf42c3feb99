/*
 * Sends a PDF from one person to another, who draws on it, paints over its heading, adds a note
 * and sends it back. The result is judged twice: by the pixels of the rendered page and by the
 * bytes of the downloaded file. `ink` measures the same strip before and after, so the final zero
 * means something only because the first reading was above 100.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Locator, Page } from '@playwright/test';
import { expect, openTalk, test } from './local';

const LETTER = join(import.meta.dirname, '../www/app/office/pdf/samples/letter.pdf');

/** The number of dark pixels in the upper fifth of the first page, where the heading is. */
const ink = (page: Page): Promise<number> =>
  page.getByRole('img', { name: 'Страница 1' }).evaluate((canvas: HTMLCanvasElement) => {
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height / 5);
    // The data holds four values per pixel, and every fourth index from 0 is the red one. A pixel
    // of 20, 20, 20, 255 is therefore counted once, and a white one not at all.
    return data.filter((value, index) => index % 4 === 0 && value < 100).length;
  });

/** Drags over the first page. Positions are fractions of its width. */
async function drag(page: Page, [x1, y1]: number[], [x2, y2]: number[]): Promise<void> {
  const { x, y, width } = (await page.getByRole('img', { name: 'Страница 1' }).boundingBox())!;
  // Heights are also multiplied by the width: on a page 600 pixels wide, [0.2, 0.3] is 120 to the
  // right and 180 down.
  await page.mouse.move(x + x1 * width, y + y1 * width);
  await page.mouse.down();
  await page.mouse.move(x + x2 * width, y + y2 * width, { steps: 5 });
  await page.mouse.up();
}

async function sendFile(chat: Locator, file: string): Promise<void> {
  const page = chat.page();
  await chat.getByRole('button', { name: 'Прикрепить файл' }).click();
  // The wait starts before the click, or the event could pass unheard.
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: 'Файл' }).click();
  await (await choosing).setFiles(file);
  await chat.getByRole('button', { name: 'Отправить' }).click();
}

test('a letter is marked and sent back, without the words that were painted over', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya', { viewport: { width: 1280, height: 800 } })]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  await sendFile(hers, LETTER);
  await his.getByRole('button', { name: 'letter.pdf' }).click();
  // The page is drawn some time after the click, so the reading is repeated until the heading
  // appears.
  await expect.poll(() => ink(ilya)).toBeGreaterThan(100);
  const changed = ilya.getByText('изменён');

  await ilya.getByRole('button', { name: 'Перо' }).click();
  await drag(ilya, [0.2, 0.3], [0.5, 0.4]);
  await expect(changed).toBeVisible();
  // Undoing the sole stroke must also clear the mark of a changed file.
  await ilya.keyboard.press('Control+z');
  await expect(changed).toBeHidden();

  await ilya.getByRole('button', { name: 'Замазать' }).click();
  // This drag runs from the lower right to the upper left, so the area must not depend on the
  // direction.
  await drag(ilya, [0.99, 0.27], [0.01, 0.01]);
  await ilya.getByRole('button', { name: 'Текст' }).click();
  // Equal ends make the drag a plain click. At 0.3 it falls below the painted area, which ends at
  // 0.27.
  await drag(ilya, [0.2, 0.3], [0.2, 0.3]);
  await ilya.getByLabel('Введите текст').fill('Прочитал\nИлья');
  await ilya.getByRole('button', { name: 'Готово', exact: true }).click();
  await expect(ilya.getByRole('dialog')).toHaveCount(0);
  await ilya.getByRole('button', { name: 'Отправить' }).last().click();
  // The original stays in the chat beside the marked copy.
  await expect(his.getByRole('button', { name: 'letter.pdf' })).toHaveCount(2);

  await hers.getByRole('button', { name: 'letter.pdf' }).last().click();
  await expect(anya.getByRole('img', { name: 'Страница 1' })).toBeVisible();
  // The cover has to be light, since a dark one would itself count as ink.
  expect(await ink(anya)).toBe(0);
  const loading = anya.waitForEvent('download');
  await anya.getByRole('button', { name: 'Скачать' }).click();
  // Latin-1 turns each byte into one character, so a binary file can be searched as a string.
  const file = await readFile(await (await loading).path(), 'latin1');
  expect(file).toContain('/Count 1 ');
  expect(file).not.toContain('/Font');
});
