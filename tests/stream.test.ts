/*
 * Takes a channel on air with one page as host and another as viewer, and checks both ends of each
 * action: picture, chat, tips, recording and the end of the broadcast. The second test reloads the
 * host's page in the middle and expects the broadcast to go on with the camera as it was left.
 * Steps that depend on media getting through have a longer limit than the rest.
 */
import { openDevices, watchDevices } from './devices';
import { expect, openTalk, test } from './local';

const LONG = { timeout: 40_000 };

test('a channel goes on air: who watches sees, writes and gives, and the recording outlasts it', async ({ signIn }) => {
  test.slow();
  const [host, viewer] = [await signIn('ilya', { viewport: { width: 1280, height: 800 } }), await signIn('anya')];
  // The watch is set up before the broadcast begins, so that devices opened from the first moment
  // are counted.
  for (const page of [host, viewer]) await watchDevices(page);
  await (await openTalk(host, 'Вечерний город')).getByRole('button', { name: 'Прямой эфир' }).click();
  await host.getByRole('dialog', { name: 'Начать прямой эфир?' }).getByRole('button', { name: 'Начать эфир' }).click();
  await expect(host.getByRole('group', { name: 'Вы · ведущий' })).toBeVisible();
  await (await openTalk(viewer, 'Вечерний город')).getByRole('button', { name: 'Смотреть' }).click();
  const film = viewer.getByRole('group', { name: /ведущий/ }).locator('video');
  // A video element reports a width of 0 until it knows the size of its picture, so a width above
  // 0 shows that media has arrived, which visibility alone would not.
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.videoWidth), LONG).toBeGreaterThan(0);
  // Watching must not open a camera or microphone on the viewer's side.
  expect(await openDevices(viewer)).toBe(0);

  await host.getByRole('button', { name: 'Ещё' }).last().click();
  await host.getByRole('button', { name: 'Записать звонок' }).click();
  await expect(viewer.getByRole('log', { name: 'Чат' })).toContainText('🔴 Звонок записывается');
  await viewer.getByPlaceholder('Написать в эфир…').fill('Мурашки');
  await viewer.keyboard.press('Enter');
  await expect(host.getByRole('log', { name: 'Чат' })).toContainText('Аня Ветрова Мурашки');
  await viewer.getByRole('button', { name: 'Чаевые' }).click();
  await viewer.getByRole('button', { name: '100', exact: true }).click();
  await viewer
    .getByRole('dialog', { name: /^Чаевые: / })
    .getByRole('button', { name: 'Отправить' })
    .click();
  await expect(host.getByRole('log', { name: 'Чат' })).toContainText('💸 Аня Ветрова → Илья Кравцов: 100 ₽');

  await host.getByRole('button', { name: 'Завершить' }).click();
  await expect(viewer.getByText('Эфир завершён')).toBeVisible();
  await expect(host.getByText('Запись сохранена в «Избранное» 🎙')).toBeVisible(LONG);
  // This count is read once, without retries, so it comes after the wait for the saved recording,
  // when the host's devices have to be released.
  expect(await openDevices(host)).toBe(0);
  await expect(await openTalk(host, 'Избранное')).toContainText('Запись: Вечерний город');
});

test('a host who loads the page anew reads that they are on air, and goes on as they were', async ({ signIn }) => {
  test.slow();
  const [host, viewer] = [await signIn('ilya'), await signIn('anya')];
  await (await openTalk(host, 'Вечерний город')).getByRole('button', { name: 'Прямой эфир' }).click();
  await host.getByRole('dialog').getByRole('button', { name: 'Начать эфир' }).click();
  await (await openTalk(viewer, 'Вечерний город')).getByRole('button', { name: 'Смотреть' }).click();
  const film = viewer.getByRole('group', { name: /ведущий/ }).locator('video');
  await expect(film).toBeVisible(LONG);
  // The camera goes off before the reload, so that the state to be restored differs from the one a
  // fresh broadcast begins with.
  await host.getByRole('button', { name: 'Камера' }).click();
  await expect(film).toBeHidden();

  await host.reload();
  await host.getByRole('button', { name: 'Вы в эфире Вечерний город' }).click();
  // A missing video also counts as hidden, so the group's name, the button that leads back and the
  // later return of the picture carry the rest of the proof.
  await expect(host.getByRole('group', { name: 'Вы · ведущий' }).locator('video')).toBeHidden();
  await expect(film).toBeHidden();
  // The same viewer page sees the picture again without joining anew, which shows that the
  // reloaded host really sends to the running broadcast.
  await host.getByRole('button', { name: 'Камера' }).click();
  await expect(film).toBeVisible(LONG);
  await host.getByRole('button', { name: 'Завершить' }).click();
  await expect(viewer.getByText('Эфир завершён')).toBeVisible();
});
