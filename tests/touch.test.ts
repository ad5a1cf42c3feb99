/*
 * Plays touch gestures and slow mouse presses, where the outcome depends on the path, on time and
 * on what changes under the pointer. Playwright's tap covers short touches; for drags and long
 * presses, a helper sends raw touch events through the browser's DevTools protocol and leaves the
 * finger down until told otherwise. The mouse test splits a click into down and up, and lets a
 * message arrive in between.
 */
import type { Locator } from '@playwright/test';
import { expect, openTalk, talk, test, write } from './local';

type Type = 'touchStart' | 'touchMove' | 'touchEnd';

/** Puts a finger on an element, near its left edge, and returns functions to move and lift it. */
async function finger(target: Locator, fromEdge = 40) {
  // A message's row is replaced when somebody reacts to it.
  let box = { x: 0, y: 0, width: 0, height: 0 };
  // While the row is being replaced, there may be no box to measure, so the measuring is repeated
  // until there is one.
  await expect(async () => {
    box = (await target.boundingBox())!;
    expect(box).toBeTruthy();
  }).toPass();
  // An element 300 wide is touched 40 from its left edge, and one 60 wide at its middle, 30, so
  // the finger never starts outside a narrow button.
  const at = { x: box.x + Math.min(box.width / 2, fromEdge), y: box.y + box.height / 2 };
  const devtools = await target.page().context().newCDPSession(target.page());
  // The protocol wants an empty list of points when the touch ends. The other events send the one
  // shared point, which move changes as it goes.
  const touch = (type: Type) => devtools.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [at] });
  await touch('touchStart');
  return {
    async move(x: number, y = 0) {
      // The way is cut into five events: move(-90) sends five steps of -18 each. The page thus
      // sees a drag and not a single jump.
      for (let i = 0; i < 5; i++) {
        at.x += x / 5;
        at.y += y / 5;
        await touch('touchMove');
      }
    },
    leave: () => touch('touchEnd'),
  };
}

test('fingers reply, react, pick messages and go back', async ({ signIn }) => {
  const anya = await signIn('anya', { hasTouch: true, isMobile: true });
  const chat = await openTalk(anya, 'Илья Кравцов');
  const message = chat.getByText('У метро, где продают пышки').first();
  const unbar = chat.getByRole('button', { name: 'Закрыть' });
  await expect(message).toBeInViewport();

  const scroll = await finger(message);
  // The finger first goes mainly downwards, so the gesture counts as scrolling, and the same -90
  // that makes a reply below must do nothing here.
  await scroll.move(-8, 60);
  await scroll.move(-90);
  await scroll.leave();
  await expect(unbar).toBeHidden();
  const swipe = await finger(message);
  await swipe.move(-90);
  await swipe.leave();
  await unbar.tap();

  await expect(async () => {
    // On a busy machine, the second tap may come too late for a double tap.
    await message.tap();
    await message.tap();
    // The short limit ends a failed attempt early, so that the block around it can tap again.
    await expect(chat.getByRole('button', { name: '❤️ 1', pressed: true })).toBeVisible({ timeout: 2000 });
  }).toPass();

  const press = await finger(message);
  const pick = anya.getByRole('button', { name: 'Выбрать' });
  // The menu has to appear while the finger is still down, because the press is lifted only
  // afterwards.
  await expect(pick).toBeVisible();
  await press.leave();
  await pick.tap();
  await chat.getByText('В силе?').tap();
  // The message that was pressed counts as picked already, so one more tap makes two.
  await expect(chat.getByText('Выбрано: 2')).toBeVisible();
  await chat.getByRole('button', { name: 'Отмена' }).tap();

  const speak = await finger(chat.getByRole('button', { name: 'Записать голосовое' }));
  await expect(chat.getByRole('timer')).toHaveText(/0:01/);
  await speak.move(0, -95);
  await speak.leave();
  // Sliding up before lifting keeps the recording going: the timer must pass from 0:01 to 0:02
  // with no finger on the screen.
  await expect(chat.getByRole('timer')).toHaveText(/0:02/);
  await chat.getByRole('button', { name: 'Отправить' }).tap();
  await expect(chat.getByRole('button', { name: 'Воспроизвести' })).toBeVisible();

  await chat.getByRole('textbox').fill('Позже');
  const hold = await finger(chat.getByRole('button', { name: 'Отправить' }));
  const ways = anya.getByRole('dialog', { name: 'Отправка' });
  await expect(ways.getByRole('button', { name: 'Выбрать дату и время' })).toBeInViewport();
  // Lifting the finger must not press anything in the menu that has opened under it.
  await hold.leave();
  await ways.getByRole('button', { name: 'Закрыть' }).tap();

  // Going back starts close to the left edge, 10 instead of the usual 40, and moves to the right.
  const back = await finger(chat, 10);
  await back.move(200);
  await back.leave();
  await expect(chat).toBeHidden();
});

test('who presses something while a message comes gets what they pressed', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [hers, his] = await Promise.all([openTalk(anya, 'Илья Кравцов'), openTalk(ilya, 'Аня Ветрова')]);
  await write(hers, 'В семь?');
  await his.getByText('В семь?').dblclick();
  const heart = hers.getByRole('button', { name: '❤️ 1' }).last();
  await heart.hover();
  // The button stays pressed while the new message pushes the talk along. The release must still
  // count for the heart, even if it has moved from under the pointer.
  await anya.mouse.down();
  await write(his, 'Уже выхожу');
  await expect(hers.getByText('Уже выхожу')).toBeVisible();
  await anya.mouse.up();
  await expect(hers.getByRole('button', { name: '❤️ 2', pressed: true })).toBeVisible();

  // Another chat moves to the top of the list, and all others move down.
  const sonya = await openTalk(await signIn('sonya'), 'Аня Ветрова');
  await hers.getByRole('button', { name: 'Назад', exact: true }).click();
  // A row's name includes its last message, which is why «Привет!» finds a row below as well as a
  // person's name does.
  const row = (name: string) => anya.locator('#tab-chats').getByRole('button', { name }).first();
  await row('Марина Соколова').hover();
  await anya.mouse.down();
  await write(sonya, 'Привет!');
  await expect(row('Привет!')).toBeVisible();
  await anya.mouse.up();
  // The row that was under the pointer at the press decides, not the one that has slid there by
  // the release.
  await expect(talk(anya, 'Марина Соколова')).toBeVisible();
});
