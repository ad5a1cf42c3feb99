/*
 * Checks in two windows that what one person does to a photo or to the chat's theme reaches the
 * other. The photo is cropped and turned before it is sent, and its shape is then read from the
 * image the receiver has loaded. The theme is chosen on one side and looked up in the menu on the
 * other.
 */
import { expect, openTalk, test } from './local';

test('a photo arrives as it was cut, in a chat whose colours both share', async ({ signIn }) => {
  const [anya, ilya] = [await signIn('anya'), await signIn('ilya')];
  const [chat, there] = [await openTalk(anya, 'Илья Кравцов'), await openTalk(ilya, 'Аня Ветрова')];

  await chat.getByRole('button', { name: 'Прикрепить файл' }).click();
  const chooser = anya.waitForEvent('filechooser');
  await anya.getByRole('button', { name: 'Галерея' }).click();
  await (await chooser).setFiles('service/messages/seed/lake.jpg');
  await chat.getByRole('button', { name: 'Обрезать lake.jpg' }).click();
  await anya.getByRole('button', { name: 'Вертикальный 9:16' }).click();
  const cropper = anya.getByRole('dialog', { name: 'Обрезка фото' });
  // Turning comes after the choice of 9:16, and the result must still be upright.
  await cropper.getByRole('button', { name: 'Повернуть' }).click();
  await cropper.getByRole('button', { name: 'Готово' }).click();
  await expect(cropper).toBeHidden();
  await chat.getByRole('button', { name: 'Отправить' }).click();

  const photo = there.getByRole('button', { name: 'Фото' }).last();
  const shape = () =>
    photo
      .locator('img')
      .last()
      .evaluate(({ naturalWidth, naturalHeight }: HTMLImageElement) => naturalWidth / naturalHeight);
  // 9 / 16 is 0.5625, and two digits allow a difference below 0.005. An image that has not loaded
  // measures 0 by 0, which gives NaN and keeps the poll going.
  await expect.poll(shape).toBeCloseTo(9 / 16, 2);

  await chat.getByRole('button', { name: 'Ещё' }).click();
  await anya.getByRole('button', { name: 'Тема чата' }).click();
  await anya.getByRole('button', { name: 'Океан' }).click();
  await there.getByRole('button', { name: 'Ещё' }).click();
  await expect(ilya.getByRole('button', { name: 'Тема чата Океан' })).toBeVisible();
});
