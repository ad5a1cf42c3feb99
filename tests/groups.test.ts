import { expect, openTalk, talk, test } from './local';

test('whoever runs a channel changes how it looks and who reads it', async ({ signIn }) => {
  const [ilya, anya] = [await signIn('ilya', { viewport: { width: 1280, height: 800 } }), await signIn('anya')];
  const hers = await openTalk(anya, 'Вечерний город');
  const his = await openTalk(ilya, 'Вечерний город');
  await his.getByRole('heading').getByRole('button').click();
  const about = ilya.getByRole('region', { name: 'Вечерний город' }).last();
  await about.getByRole('button', { name: 'Настройки' }).last().click();
  const edit = ilya.getByRole('dialog', { name: 'Редактирование' });
  await edit.getByLabel('Название').fill('Ночной город');
  await edit.getByRole('button', { name: 'Сохранить', exact: true }).click();
  await expect(ilya.getByRole('heading', { name: 'Ночной город' }).last()).toBeVisible();
  await expect(talk(anya, 'Ночной город')).toBeVisible();

  await ilya.getByRole('tab', { name: 'Подписчики' }).click();
  await ilya.getByRole('tabpanel', { name: 'Подписчики' }).getByRole('button', { name: 'Аня Ветрова' }).click();
  await ilya.getByRole('button', { name: 'Заблокировать' }).click();
  await ilya.getByRole('dialog', { name: 'Заблокировать?' }).getByRole('button', { name: 'Заблокировать' }).click();
  await expect(anya.getByText('Чат недоступен')).toBeVisible();
  await expect(hers).toBeHidden();
  await expect(anya.getByRole('button', { name: 'Ночной город' })).toBeHidden();
});

test('a tag leads to everything that carries it, and a search to what was said long ago', async ({ signIn }) => {
  const anya = await signIn('anya');
  const city = await openTalk(anya, 'Вечерний город');
  await city.getByRole('link', { name: '#город' }).last().click();
  const tag = anya.getByRole('region', { name: '#город' });
  await expect(tag.getByRole('status')).toHaveText('5 результатов');
  await tag.getByRole('tab', { name: 'Каналы' }).click();
  await tag.getByRole('button', { name: /фонарщики/i }).click();
  await expect(talk(anya, 'Вечерний город').last().getByText('Как фонарщики считали шаги')).toBeInViewport();

  await talk(anya, 'Вечерний город').last().getByRole('button', { name: 'Ещё' }).click();
  await anya.getByRole('button', { name: 'Поиск по чату' }).click();
  await anya.getByPlaceholder('Поиск сообщений').fill('бариста');
  await anya
    .getByRole('search')
    .getByRole('button', { name: /Бариста/ })
    .click();
  await expect(talk(anya, 'Вечерний город').last().getByText('Бариста Миша')).toBeInViewport();
});
