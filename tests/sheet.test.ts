/*
 * Sends a spreadsheet through a conversation, changes one cell on the receiver's page and checks
 * the results in the copy that comes back. Both pages show the same conversation from its two
 * ends. The last steps check that closing with an unsaved change asks first.
 */
import { join } from 'node:path';
import { expect, openTalk, test } from './local';

test('a price list comes by chat, is reckoned anew and goes back', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya', { viewport: { width: 1280, height: 800 } })]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  await hers.getByRole('button', { name: 'Прикрепить файл' }).click();
  // The wait starts before the click that opens the chooser, and is awaited only after it. Awaited
  // here, it would block the click.
  const choosing = anya.waitForEvent('filechooser');
  await anya.getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: 'Файл' }).click();
  await (await choosing).setFiles(join(import.meta.dirname, '../www/app/office/xlsx/samples/price.xlsx'));
  await hers.getByRole('button', { name: 'Отправить' }).click();

  await his.getByRole('button', { name: 'price.xlsx' }).click();
  // `exact` keeps "3" from matching other cells that contain this digit.
  const cell = (text: string) => ilya.getByRole('gridcell', { name: text, exact: true });
  await cell('3').click();
  await ilya.keyboard.type('10');
  // Saving includes the cell that is being edited.
  await ilya.keyboard.press('Control+s');
  const lists = hers.getByRole('button', { name: 'price.xlsx' });
  // Saving sends a second file of the same name, so the count must reach two before the last one,
  // the changed copy, is opened.
  await expect(lists).toHaveCount(2);
  await lists.last().click();
  await expect(anya.getByRole('gridcell', { name: '12 505', exact: true })).toBeVisible();
  await expect(anya.getByRole('gridcell', { name: '11 225', exact: true })).toBeVisible();
  await anya.getByRole('button', { name: 'Склад' }).click();
  // Typing over a cell leaves a change that has not been saved, which is what the question below
  // depends on.
  await anya.keyboard.type('1');
  await anya.getByRole('button', { name: 'Закрыть' }).click();
  await expect(anya.getByRole('dialog', { name: 'Закрыть без сохранения?' })).toBeVisible();
});
