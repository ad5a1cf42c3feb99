/*
 * Follows a friendship from registration to a privacy setting, with the newcomer and Anya on
 * separate pages. Each step by one person is checked on the page of the other, which isn't
 * reloaded, so the changes have to arrive while it is open. Later steps need the earlier ones: the
 * request needs the account, and the presence shown in the lists needs the friendship.
 */
import type { Page } from '@playwright/test';
import { earnNothing, expect, test } from './local';

const open = (page: Page, tab: string) => page.getByRole('navigation').getByRole('button', { name: tab }).click();
/**
 * Names match by substring, so "Заявки" finds the tab also when it reads "Заявки 4".
 */
const part = (page: Page, name: string) => page.getByRole('tab', { name }).click();
const person = (page: Page, name: string) => page.locator('.item', { hasText: name });

test('a newcomer finds somebody, who agrees to be friends and then hides when they are there', async ({ service, signIn, visit }) => {
  const [anya, raya] = await Promise.all([signIn('anya'), visit()]);
  await raya.getByRole('button', { name: 'Зарегистрироваться' }).click();
  await raya.getByLabel('Логин').fill('raisa');
  await raya.getByLabel('Пароль').fill('Синий-чайник-7');
  await raya.getByLabel('Электронная почта').fill('raisa@mail.example');
  await raya.getByRole('button', { name: 'Создать аккаунт' }).click();
  // The code exists only once the service has printed it. The group in the pattern picks out its
  // six digits.
  await raya.getByLabel('Код').fill(await service.printed(/Code for raisa@mail\.example: (\d{6})/));
  await raya.getByLabel('Имя').fill('Раиса Лунина');
  await raya.getByRole('radio', { name: 'Женский' }).click();
  await raya.getByRole('button', { name: 'Подтвердить' }).click();
  await earnNothing(raya);

  await open(raya, 'Друзья');
  await expect(raya.getByText('У вас пока нет друзей')).toBeVisible();
  // The lower-case surname has to find "Ветрова", so the search must ignore case.
  await raya.getByRole('searchbox').fill('ветрова');
  await expect(raya.getByText('Найдено: 1')).toBeVisible();

  // A new request appears while Anya has the list open.
  await open(anya, 'Друзья');
  await part(anya, 'Заявки');
  // Seeing Vera proves that the list has loaded. Without this, the next check would pass on a list
  // that is still empty.
  await expect(person(anya, 'Вера Жданова')).toBeVisible();
  await expect(person(anya, 'Раиса Лунина')).toBeHidden();
  await raya.getByRole('button', { name: 'Добавить' }).click();
  await expect(raya.getByRole('button', { name: 'Заявка отправлена' })).toBeDisabled();
  // The number includes Raisa's request, so accepting it must bring 4 down to 3.
  await expect(anya.getByRole('tab', { name: 'Заявки 4' })).toBeVisible();
  await person(anya, 'Раиса Лунина').getByRole('button', { name: 'Принять' }).click();
  await expect(anya.getByText('Раиса Лунина теперь ваш друг 🎉')).toBeVisible();
  await expect(anya.getByRole('tab', { name: 'Заявки 3' })).toBeVisible();

  // The list behind the profile has the new name, too.
  await part(anya, 'Друзья');
  await person(anya, 'Раиса Лунина').getByText('в сети').click();
  await anya.getByRole('region', { name: 'Раиса Лунина' }).getByRole('button', { name: 'Ещё' }).first().click();
  await anya.getByRole('button', { name: 'Добавить в контакты' }).click();
  await anya.getByLabel('Как подписать').fill('Рая с курсов');
  await anya.getByRole('button', { name: 'Сохранить' }).click();
  await anya.getByRole('region', { name: 'Рая с курсов' }).getByRole('button', { name: 'Назад' }).click();
  await expect(person(anya, 'Рая с курсов')).toContainText('в сети');

  await part(raya, 'Друзья');
  // Presence has to be visible first, or the last check wouldn't show that the setting is what hid
  // it.
  await expect(person(raya, 'Аня Ветрова')).toContainText('в сети');
  await open(anya, 'Настройки');
  await anya.getByRole('button', { name: 'Конфиденциальность' }).click();
  await anya.getByRole('button', { name: 'Время захода' }).click();
  await anya.getByRole('radio', { name: 'Никто' }).click();
  await expect(person(raya, 'Аня Ветрова')).toContainText('был(а) недавно');
});
