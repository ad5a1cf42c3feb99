/*
 * Covers what the attachment menu offers beyond plain files: photos seen once or paid for, a game,
 * and a giveaway. Each test signs two people in, acts in one window and expects the effect in the
 * other without a reload. `attach` picks the entry of the menu, and `choosePhoto` wraps whatever
 * steps lead to the file dialog, so both kinds of photo share it.
 */
import { join } from 'node:path';
import type { Locator } from '@playwright/test';
import { expect, openTalk, test, write } from './local';

/** Chooses what to send from the attachment menu. */
async function attach(chat: Locator, what: string): Promise<void> {
  await chat.getByRole('button', { name: 'Прикрепить файл' }).click();
  await chat.page().getByRole('dialog', { name: 'Отправить' }).getByRole('button', { name: what, exact: true }).click();
}

/** Chooses a photo in the file dialog that `action` opens. */
async function choosePhoto(chat: Locator, action: () => Promise<void>): Promise<void> {
  // The listener must exist before `action` runs, because the dialog may open during its last
  // click.
  const choosing = chat.page().waitForEvent('filechooser');
  await action();
  await (await choosing).setFiles(join(import.meta.dirname, '../service/messages/seed/lake.jpg'));
  // The button to remove everything shows that the photo is in the composer, so a caller may write
  // the caption next.
  await expect(chat.getByRole('button', { name: 'Убрать все' })).toBeVisible();
}

test('a photo opens once, another one for money', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);

  await choosePhoto(hers, () => attach(hers, 'Один просмотр'));
  await write(hers, 'Только тебе');
  await expect(hers.getByText('Не просмотрено')).toBeVisible();
  await his.getByRole('button', { name: 'Фото на один просмотр' }).click();
  const layer = ilya.getByRole('dialog', { name: 'Фото на один просмотр' });
  await expect(layer.getByRole('img', { name: 'Фото на один просмотр' })).toBeVisible();
  await layer.getByRole('button', { name: 'Закрыть' }).click();
  await expect(layer).toBeHidden();
  // One look uses the photo up: its button goes on his side, and the note that it is unseen goes
  // on hers.
  await expect(his.getByRole('button', { name: 'Фото на один просмотр' })).toBeHidden();
  await expect(hers.getByText('Не просмотрено')).toBeHidden();

  await choosePhoto(hers, async () => {
    await attach(hers, 'Платная публикация');
    // Both boxes are measured while the field is still empty.
    const name = await anya.getByText('Цена, ₽', { exact: true }).boundingBox();
    const field = await anya.getByLabel('Цена, ₽').boundingBox();
    // The name must end above the middle of the field. A name from 100 to 116 passes over a field
    // from 110 to 150, whose middle is 130.
    expect(name!.y + name!.height, 'the name of a field stands above its value').toBeLessThan(field!.y + field!.height / 2);
    // The price is typed with a point, and the buyer sees it with a comma.
    await anya.getByLabel('Цена, ₽').fill('49.5');
    await anya.getByRole('button', { name: 'Далее' }).click();
  });
  await write(hers, 'Наше озеро');
  await his.getByRole('button', { name: 'Открыть за 49,5' }).click();
  await expect(his.getByRole('button', { name: 'Фото', exact: true }).last()).toBeVisible();
  await expect(his.getByRole('button', { name: 'Открыть за' })).toBeHidden();
});

test('two people play until one has won, and play again', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  await attach(hers, 'Игры');
  await anya.getByRole('button', { name: 'Крестики-нолики' }).click();
  // The moves have to alternate, starting with her. Her fifth move completes the row 1, 2, 3 while
  // he holds just 4 and 5.
  for (const [chat, cell] of [
    [hers, 1],
    [his, 4],
    [hers, 2],
    [his, 5],
    [hers, 3],
  ] as const)
    await chat.getByRole('button', { name: `Пусто, клетка ${cell}` }).click();
  await expect(hers.getByText('Вы победили! 🏆')).toBeVisible();
  await expect(his.getByText('Победа: Аня Ветрова')).toBeVisible();
  await his.getByRole('button', { name: 'Ещё партию' }).click();
  // He asked for the new game, and the first move in it is not hers.
  await expect(hers.getByText('Ход соперника')).toBeVisible();
});

test("a channel's giveaway is joined with one tap", async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Вечерний город'), openTalk(ilya, 'Вечерний город')]);
  await attach(his, 'Розыгрыш');
  await ilya.getByLabel('Своя сумма, ₽').fill('12.5');
  await ilya.getByLabel('Название (необязательно)').fill('Фонари <и огни>');
  // The button shows the total: three winners at 12.5 each make 37.5. The test leaves the number
  // of winners as the form offers it.
  await ilya.getByRole('button', { name: 'Запустить · 37,5' }).click();
  await expect(hers.getByText('3 победителя получат 12,5 рубля')).toBeVisible();
  // The last such button belongs to the giveaway just started.
  await hers.getByRole('button', { name: 'Участвовать' }).last().click();
  await expect(anya.getByText('Вы в игре! Участников: 1')).toBeVisible();
  await expect(hers.getByRole('button', { name: 'Вы участвуете ✓' }).last()).toBeDisabled();
});
