/*
 * Changes who may see a channel as one user, and watches the channel vanish and return in the list
 * of another, who never reloads. The steps build on each other: a denial for everybody, a
 * permission for a role on top of it, the deletion of that role, and the return to the rights of
 * the category. Each expectation depends on what the steps before it have saved.
 */
import type { Locator, Page } from '@playwright/test';
import { expect, test } from './local';

const TAVERN = 'Таверна «Северный ветер»';

async function openTavern(page: Page): Promise<Locator> {
  await page.locator('#tab-chats').getByRole('button', { name: TAVERN }).click();
  return page.locator('.srv');
}

const topPage = (page: Page, title: string): Locator => page.getByRole('region', { name: title, exact: true });

test('a channel comes and goes with the rights to it: of everybody, of a role, of its category', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  const [server, his] = await Promise.all([anya, ilya].map(openTavern));
  const seen = his.getByRole('button', { name: /^поиск-игроков/ });
  await expect(seen).toBeVisible();
  // Locators are looked up anew at each use, so `rights` and `see` can be made once although the
  // page of rights opens and closes several times.
  const rights = topPage(anya, 'Права: поиск-игроков');
  const see = (choice: string) => rights.getByRole('group', { name: 'Видеть канал' }).getByRole('button', { name: choice });
  const openRights = async () => {
    await server.locator('.srv-row', { hasText: 'поиск-игроков' }).getByRole('button', { name: 'Настройки канала' }).click();
    await anya.getByRole('dialog', { name: 'Настройки канала' }).getByRole('button', { name: 'Права канала' }).click();
  };
  const save = async () => {
    await rights.getByRole('button', { name: 'Сохранить' }).click();
    // Waiting until the page is closed keeps the next step from starting before the rights are
    // saved.
    await expect(rights).toBeHidden();
  };

  await openRights();
  // No role or member has been picked, so this applies to everybody.
  await see('Запретить').click();
  await save();
  await expect(seen).toBeHidden();

  await openRights();
  await expect(see('Запретить')).toHaveAttribute('aria-pressed', 'true');
  await rights.getByRole('button', { name: 'Роль или участник' }).click();
  await anya.getByRole('dialog', { name: 'Кому настроить права' }).getByRole('button', { name: 'Завсегдатай' }).click();
  await see('Разрешить').click();
  await save();
  // The denial for everybody still stands, but the permission for a role that Ilya has outweighs
  // it.
  await expect(seen).toBeVisible();

  // Deleting a role takes its rights away.
  await server.getByRole('button', { name: TAVERN }).click();
  await anya.getByRole('dialog').getByRole('button', { name: /^Роли/ }).click();
  const roles = topPage(anya, 'Роли');
  await roles.getByRole('button', { name: 'Завсегдатай' }).click();
  await anya.getByRole('dialog', { name: 'Роль' }).getByRole('button', { name: 'Удалить роль' }).click();
  await anya.getByRole('button', { name: 'Удалить', exact: true }).click();
  await expect(roles.getByText('Завсегдатай')).toBeHidden();
  // With the role gone, its permission goes too, and the denial for everybody takes effect again.
  await expect(seen).toBeHidden();
  await roles.getByRole('button', { name: 'Назад' }).click();

  await openRights();
  await rights.getByRole('button', { name: 'Как в категории' }).click();
  await anya.getByRole('button', { name: 'Синхронизировать' }).click();
  await expect(rights).toBeHidden();
  // Taking over the rights of the category drops the channel's own denial.
  await expect(seen).toBeVisible();
});
