/*
 * Steps back through the browser's history and checks that a step closes just the innermost
 * screen, on a phone and in a wide window. The steps are made by `history.back()` in the page, and
 * what is visible afterwards shows which screen was closed. Two tests need the history in a known
 * state: one puts a blank page before the application, the other waits until the link's hash has
 * gone from the address.
 */
import { IPHONE } from './devices';
import { expect, openSettings, openTalk, showChats, talk, test } from './local';

test('on an iPhone the browser goes back one step inside, and out of the list at once', async ({ signIn, service }) => {
  const anya = await signIn('anya', IPHONE);
  // The blank page lies before the application in the history, so the last step back leads to a
  // place that the test can recognize.
  await anya.goto('about:blank');
  await anya.goto(service.url);
  await showChats(anya);
  // The timer lets `evaluate` return first; a navigation during the call could destroy its context
  // and make it fail.
  const back = () => anya.evaluate(() => void setTimeout(() => history.back()));
  const menu = anya.getByRole('dialog', { name: 'Создать' });
  const ilya = talk(anya, 'Илья Кравцов');

  await openTalk(anya, 'Илья Кравцов');
  await ilya.getByText('У метро').first().click({ button: 'right' });
  const actions = anya.getByRole('dialog', { name: 'Действия с сообщением' });
  await expect(actions).toBeVisible();
  await back();
  await expect(actions).toBeHidden();
  await expect(ilya).toBeVisible();
  await back();
  await expect(ilya).toBeHidden();

  // Screens that were closed by hand leave nothing in the history, also after a reload.
  await openTalk(anya, 'Илья Кравцов');
  await ilya.getByRole('button', { name: 'Назад', exact: true }).click();
  await expect(ilya).toBeHidden();
  await anya.getByRole('button', { name: 'Создать' }).click();
  await expect(menu).toBeVisible();
  await anya.reload();
  await showChats(anya);
  await openTalk(anya, 'Илья Кравцов');
  await back();
  await expect(ilya).toBeHidden();
  await back();
  await expect.poll(() => anya.url()).toBe('about:blank');
});

test('on a computer, too, the browser goes back one step inside; Enter opens what is looked for', async ({ signIn }) => {
  const anya = await signIn('anya', { viewport: { width: 1280, height: 800 } });
  const back = () => anya.evaluate(() => void setTimeout(() => history.back()));
  const music = anya.getByRole('region', { name: 'Музыка' });
  await openSettings(anya, 'Музыка');
  await music.getByRole('button', { name: 'Поиск' }).click();
  await expect(music.getByRole('searchbox')).toBeFocused();
  await back();
  await expect(music.getByRole('searchbox')).toBeHidden();
  // Closing the search must hand the focus back to the button that opened it, or keyboard users
  // would lose their place.
  await expect(music.getByRole('button', { name: 'Поиск' })).toBeFocused();
  await back();
  await expect(music).toBeHidden();
  await expect(anya.getByRole('heading', { name: 'Настройки' })).toBeVisible();

  // Enter is pressed before the results are there.
  await anya.keyboard.press('Control+k');
  // Enters the word in one go without key presses, so that Enter follows at once.
  await anya.keyboard.insertText('илья');
  await anya.keyboard.press('Enter');
  await expect(talk(anya, 'Илья Кравцов')).toBeVisible();
  await back();
  await expect(talk(anya, 'Илья Кравцов')).toBeHidden();
});

test('a link that is opened in the page of the running application leads there, and a step back returns', async ({ signIn }) => {
  const anya = await signIn('anya', IPHONE);
  const [ilya, gleb] = [talk(anya, 'Илья Кравцов'), talk(anya, 'Глеб Новиков')];
  await openTalk(anya, 'Илья Кравцов');
  await expect(ilya).toBeVisible();
  await anya.evaluate(() => {
    location.hash = '#@gleb';
  });
  await expect(gleb).toBeVisible();
  // The hash has to be gone before the step back, which should lead to the earlier chat and not to
  // a leftover address.
  await expect.poll(() => new URL(anya.url()).hash).toBe('');
  await anya.evaluate(() => void setTimeout(() => history.back()));
  await expect(gleb).toBeHidden();
  await expect(ilya).toBeVisible();
});
