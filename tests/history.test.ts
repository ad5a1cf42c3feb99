import type { Locator } from '@playwright/test';
import { expect, openTalk, talk, test, write } from './local';

async function toBegin(chat: Locator): Promise<void> {
  await chat.getByText('Пора!').hover();
  await expect(async () => {
    await chat.page().mouse.wheel(0, -4000);
    await expect(chat.getByText('создал группу')).toBeInViewport({ timeout: 100 });
  }).toPass();
}

/**
 * The texts of a conversation with their times. Messages with buttons, as polls, are left out, since they differ between people.
 */
const texts = (chat: Locator): Promise<string[]> =>
  chat
    .getByText(/\S\d\d:\d\d$/)
    .filter({ hasNot: chat.page().getByRole('button') })
    .allTextContents();

test('a search leads into the old history, and from there on to the newest message', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya', { viewport: { width: 1280, height: 800 } }), signIn('ilya')]);
  const his = await openTalk(ilya, 'Поход на Ладогу');
  const row = anya.getByRole('button', { name: 'Поход на Ладогу' }).first();
  await expect(row.getByText('3', { exact: true })).toBeVisible();

  await anya.getByRole('searchbox').fill('НА ТОМ САМОМ');
  await anya.getByRole('button', { name: 'Осталась на том самом камне' }).click();
  const hers = talk(anya, 'Поход на Ладогу');
  const old = hers.getByText('Осталась на том самом камне');
  await expect(old).toBeInViewport();

  // New messages neither scroll the page nor count as read while Anya reads older ones.
  await write(his, 'Камень на месте');
  await write(his, 'Кружка тоже');
  const toEnd = hers.getByRole('button', { name: 'Вниз' });
  await expect(toEnd).toContainText('2');
  await expect(old).toBeInViewport();
  await expect(hers.getByText('Кружка тоже')).toBeHidden();
  await anya.getByRole('searchbox').clear();
  await expect(row.getByText('5', { exact: true })).toBeVisible();

  await toEnd.click();
  await expect(hers.getByText('Кружка тоже')).toBeInViewport();
  await expect(row.getByText('5', { exact: true })).toBeHidden();
  await write(his, 'Пора!');
  await expect(hers.getByText('Пора!')).toBeInViewport();

  // Both scroll up to the first message, by different pages, and neither misses any.
  await Promise.all([toBegin(hers), toBegin(his)]);
  expect(await texts(hers)).toEqual(await texts(his));
});
