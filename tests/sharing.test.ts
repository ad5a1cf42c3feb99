/*
 * Checks a group call between two pages: a shared screen that began before the second person
 * joined, then the camera, then a microphone that is open only while a button is held. Pictures
 * are judged by whether the video advances and by its proportions, and sound by the name of the
 * speaker's tile.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, openTalk, talk, test } from './local';

/**
 * The name must match in full, because a tile's name grows with its state: it may go on to say
 * that the person shows their screen or has the microphone off.
 */
const tile = (page: Page, name: string): Locator => page.locator('.gcall').getByRole('group', { name, exact: true });
const control = (page: Page, name: string): Locator => page.locator('.gcall').getByRole('button', { name, exact: true });

/** The aspect ratio of a video that plays, or 0 when it stands still. */
const moves = (shown: Locator): Promise<number> =>
  shown.locator('video').evaluate(async (film: HTMLVideoElement) => {
    // The position is read twice, 300 ms apart. A video that has not started gives 0, which fits
    // no expected ratio, so the polls below simply try again.
    const before = film.currentTime;
    await new Promise((done) => setTimeout(done, 300));
    return film.currentTime > before ? film.videoWidth / film.videoHeight : 0;
  });

test('whoever comes later sees the shown screen, then the camera; who holds no key to talk is not heard', async ({ signIn }) => {
  const hers = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  await hers.getByRole('button', { name: 'Создать' }).click();
  await hers.getByRole('dialog', { name: 'Создать' }).getByRole('button', { name: 'Новая группа' }).click();
  await hers.getByRole('checkbox', { name: 'Илья Кравцов' }).click();
  await hers.getByRole('button', { name: 'Далее (1)' }).click();
  await hers.getByLabel('Название группы').fill('Репетиция');
  await hers.getByRole('button', { name: 'Создать группу' }).click();
  await talk(hers, 'Репетиция').getByRole('button', { name: 'Видеозвонок' }).click();
  await control(hers, 'Экран').click();
  await expect(hers.getByText('Вы показываете экран')).toBeVisible();
  const his = await signIn('ilya');
  await (await openTalk(his, 'Репетиция')).getByRole('button', { name: 'Войти', exact: true }).click();
  // The ratio tells the two sources apart: about 1.78 for the screen and about 1.33 for the
  // camera.
  await expect.poll(() => moves(tile(his, 'Аня Ветрова, показывает экран')), { timeout: 45_000 }).toBeCloseTo(16 / 9);
  await control(hers, 'В эфире').click();
  await expect.poll(() => moves(tile(his, 'Аня Ветрова'))).toBeCloseTo(4 / 3);

  const heard = tile(hers, 'Илья Кравцов');
  const muted = tile(hers, 'Илья Кравцов, микрофон выключен');
  await expect(heard).toBeVisible();
  await control(his, 'Звук').click();
  await his.getByRole('switch', { name: 'Режим рации' }).click();
  await his.getByRole('button', { name: 'Закрыть' }).click();
  await expect(muted).toBeVisible();
  // `mouse.down` presses wherever the pointer is, so the pointer must be on the button first.
  await control(his, 'Держите').hover();
  await his.mouse.down();
  await expect(heard).toBeVisible();
  // The mouse leaves the button before it is released.
  await his.mouse.move(10, 10);
  await his.mouse.up();
  await expect(muted).toBeVisible();
});
