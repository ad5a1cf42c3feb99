import type { Page } from '@playwright/test';
import { expect, openTalk, test } from './local';

/** The current picture. Its neighbours are loaded beside it. */
const SHOWN = 'div:not([inert]) > img';

type Point = [x: number, y: number];

/** Moves one or more fingers over the window in some steps. */
async function drag(page: Page, ...ways: [from: Point, to: Point][]): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove', part: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: ways.map(([[x, y], [toX, toY]], id) => ({ id, x: x + part * (toX - x), y: y + part * (toY - y) })),
    });
  await touch('touchStart', 0);
  for (const part of [0.2, 0.4, 0.6, 0.8, 1]) await touch('touchMove', part);
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

/** Sends both taps at once, since a busy machine could make two single taps of them. */
async function doubleTap(page: Page, [x, y]: Point): Promise<void> {
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchEnd') =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchStart' ? [{ x, y }] : [] });
  await Promise.all([touch('touchStart'), touch('touchEnd'), touch('touchStart'), touch('touchEnd')]);
}

test('fingers page, zoom and close the pictures of a chat', async ({ signIn }) => {
  const anya = await signIn('anya', { hasTouch: true, isMobile: true });
  const chat = await openTalk(anya, 'Марина Соколова');
  await chat.getByRole('button', { name: 'Фото 2 из 3' }).tap();
  const viewer = anya.getByRole('dialog', { name: 'Просмотр' });
  const width = async () => (await viewer.locator(SHOWN).boundingBox())!.width;
  await expect(viewer.getByText('2 из 3')).toBeVisible();

  await drag(anya, [
    [300, 400],
    [200, 430],
  ]);
  await expect(viewer.getByText('3 из 3')).toBeVisible();
  await drag(anya, [
    [300, 400],
    [100, 400],
  ]);
  await drag(anya, [
    [200, 300],
    [200, 419],
  ]);
  await expect(viewer.getByText('3 из 3')).toBeVisible();

  // Two fingers zoom, and one moves the zoomed picture. Neither changes the picture or closes the viewer.
  await drag(
    anya,
    [
      [150, 400],
      [50, 300],
    ],
    [
      [250, 500],
      [350, 600],
    ],
  );
  await expect.poll(width).toBeCloseTo(390 * 3, 0);
  await drag(anya, [
    [200, 300],
    [200, 500],
  ]);
  await drag(anya, [
    [300, 400],
    [100, 400],
  ]);
  await expect(viewer.getByText('3 из 3')).toBeVisible();

  // Browsers report a double tap as a double click as well, which must not zoom twice.
  for (const size of [390, 390 * 2.5, 390]) {
    await doubleTap(anya, [200, 400]);
    await expect.poll(width).toBeCloseTo(size, 0);
  }
  await anya.touchscreen.tap(200, 400);
  await expect(viewer.getByText('3 из 3')).toBeHidden();

  await drag(anya, [
    [200, 300],
    [200, 450],
  ]);
  await expect(viewer).toBeHidden();
  await expect(chat).toBeVisible();
});

test('keys and the mouse lead through pictures and a video, and back to where one was', async ({ signIn }) => {
  const anya = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  const chat = await openTalk(anya, 'Марина Соколова');
  const first = chat.getByRole('button', { name: 'Фото 1 из 3' });
  await first.click();
  const viewer = anya.getByRole('dialog', { name: 'Просмотр' });
  await expect(viewer.getByText('1 из 3')).toBeVisible();
  // A tall picture is fitted into the window.
  await expect.poll(() => viewer.locator(SHOWN).boundingBox()).toEqual({ x: 0, y: 0, width: 1280, height: 800 });
  await anya.keyboard.press('ArrowRight');
  await viewer.getByRole('button', { name: 'Следующее' }).click();
  await anya.keyboard.press('ArrowRight');
  await expect(viewer.getByText('3 из 3')).toBeVisible();

  // Dragging a zoomed picture and releasing the mouse outside it doesn't count as a click there.
  await anya.mouse.dblclick(640, 400);
  await anya.mouse.down();
  await anya.mouse.move(100, 790, { steps: 4 });
  await anya.mouse.up();
  await expect(viewer.locator(SHOWN)).toBeVisible();
  await anya.keyboard.press('Escape');
  await expect(viewer).toBeHidden();
  await expect(first).toBeFocused();

  await chat
    .getByRole('button', { name: /^Видео(?!звонок)/ })
    .first()
    .click();
  const video = viewer.locator('video');
  const time = () => video.evaluate((element: HTMLVideoElement) => element.currentTime);
  await expect.poll(time).toBeGreaterThan(0);
  await anya.keyboard.press('k');
  await anya.keyboard.press('ArrowRight');
  await expect.poll(time).toBeGreaterThan(5);
  await viewer.getByRole('slider', { name: 'Перемотка' }).click({ position: { x: 0, y: 20 } });
  await expect.poll(time).toBe(0);
});
