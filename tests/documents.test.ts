/*
 * Follows a Word file between two people: it is sent by chat, changed by the receiver, sent back
 * under a new name and opened by the first person across a lost connection. Then a new document is
 * written and sent. Each step needs the one before it. `liesHere` runs inside the page and tells
 * when the change is stored, so that the reload doesn't come too early.
 */
import { join } from 'node:path';
import { expect, openTalk, test } from './local';

/** Whether a changed document is stored on the device. */
async function liesHere(): Promise<boolean> {
  // Stands inside the function because only the function's own source is sent to the page, where
  // outer constants don't exist.
  const name = 'quorvex-files';
  // Opening a database that doesn't exist would create it empty, and the transaction below would
  // then fail for want of its store.
  if (!(await indexedDB.databases()).some((there) => there.name === name)) return false;
  return new Promise((answer) => {
    const opening = indexedDB.open(name);
    opening.onsuccess = () => {
      const keys = opening.result.transaction('kv').objectStore('kv').getAllKeys();
      keys.onsuccess = () => answer(keys.result.some((key) => String(key).includes('changed document')));
      // Closing waits for the running transaction, so the keys still arrive. A connection left
      // open could block a later upgrade or deletion.
      opening.result.close();
    };
  });
}

test('a contract comes by chat, is changed and goes back', async ({ line, signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya', { url: line.url }), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);

  await hers.getByRole('button', { name: 'Прикрепить файл' }).click();
  // Waits for the event before the click that causes it, or it could be missed.
  const choosing = anya.waitForEvent('filechooser');
  await anya.getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: 'Файл' }).click();
  await (await choosing).setFiles(join(import.meta.dirname, '../www/app/office/docx/contract.docx'));
  await hers.getByRole('button', { name: 'Отправить' }).click();

  await his.getByRole('button', { name: 'contract.docx' }).click();
  const paper = ilya.getByRole('textbox', { name: 'Документ' });
  // From the end of this item, Enter starts a further one, and so the new text is later looked for
  // as a list item.
  await paper.getByText('Третий пункт').click();
  await ilya.keyboard.press('End');
  await ilya.keyboard.press('Enter');
  await ilya.keyboard.type('Пункт Ильи');
  // The phone unloads the page, and the changed document is still there afterwards.
  await expect.poll(() => ilya.evaluate(liesHere)).toBe(true);
  // Once a page has a listener for dialogs, they must be answered, or a question before unloading
  // would hold up the reload.
  ilya.on('dialog', (question) => void question.accept());
  await ilya.reload();
  await expect(paper.getByText('Пункт Ильи')).toBeVisible();
  await ilya.getByRole('textbox', { name: 'Имя файла' }).fill('Договор с правками');
  await ilya.getByRole('button', { name: 'Отправить' }).last().click();

  await hers.getByRole('button', { name: 'contract.docx' }).click();
  const changed = anya.getByRole('textbox', { name: 'Документ' });
  await expect(changed).toBeVisible();
  await anya.getByRole('button', { name: 'Закрыть' }).click();
  // A file opened offline loads when the connection is back.
  await expect(hers.getByRole('button', { name: 'Договор с правками.docx' })).toBeVisible();
  await line.cut();
  await hers.getByRole('button', { name: 'Договор с правками.docx' }).click();
  await expect(anya.getByRole('heading', { name: 'Не удалось загрузить файл' })).toBeVisible();
  await line.open();
  // Nobody presses anything after the line is back, so the document has to load by itself.
  await expect(changed.getByRole('listitem').filter({ hasText: 'Пункт Ильи' })).toBeVisible();
  await expect(changed.getByRole('heading', { name: 'Договор № 17' })).toBeVisible();
  await anya.getByRole('button', { name: 'Закрыть' }).click();

  await hers.getByRole('button', { name: 'Прикрепить файл' }).click();
  await anya.getByRole('button', { name: 'Документ' }).click();
  await anya.getByRole('button', { name: 'Документ Word' }).click();
  await anya.keyboard.type('Акт');
  // Saving a new document sends it to the chat, under the default name that the other person then
  // sees.
  await anya.keyboard.press('Control+s');
  await expect(his.getByRole('button', { name: 'Документ.docx' })).toBeVisible();
});
