import type { Locator, Page } from '@playwright/test';
import { answerUnasked, expect, openTalk, test } from './local';

const settings = (page: Page) => page.getByRole('navigation').getByRole('button', { name: 'Настройки' });

/** The balance in the settings. */
async function balance(page: Page): Promise<number> {
  await settings(page).click();
  const row = page.getByRole('button', { name: /^Кошелёк/ });
  await expect(row).toContainText('₽');
  return Number((await row.textContent())!.replace(/\D/g, ''));
}

const attach = async (chat: Locator, what: string) => {
  await chat.getByRole('button', { name: 'Прикрепить' }).click();
  await chat.page().getByRole('button', { name: what, exact: true }).click();
};

test('money and a gift arrive once, though the answer is lost and the service is killed', async ({ service, signIn, line }) => {
  const wide = { viewport: { width: 1280, height: 800 } };
  const [anya, ilya] = await Promise.all([signIn('anya', { ...wide, url: line.url }), signIn('ilya', wide)]);
  const [hers, his] = [await balance(anya), await balance(ilya)];
  for (const page of [anya, ilya]) await page.getByRole('navigation').getByRole('button', { name: 'Чаты' }).click();
  const chat = await openTalk(anya, 'Илья Кравцов');
  const answer = await openTalk(ilya, 'Аня Ветрова');

  await attach(chat, 'Перевод');
  const sheet = anya.getByRole('dialog', { name: 'Перевод' });
  await sheet.getByRole('button', { name: '500' }).click();
  await sheet.getByLabel('Комментарий').fill('За билеты');
  const send = sheet.getByRole('button', { name: 'Перевести' });
  line.deafen();
  await send.click();
  await expect(answer.getByText('За билеты')).toHaveCount(1);
  await expect(send).toBeDisabled();
  await line.cut();
  await service.stop();
  await expect(anya.getByText('Нет соединения с сервером').last()).toBeVisible();

  // A payment that was given up and begun again is made once.
  await sheet.getByRole('button', { name: 'Закрыть' }).click();
  await expect(sheet).toHaveCount(0);
  await attach(chat, 'Перевод');
  await sheet.getByRole('button', { name: '500' }).click();
  await send.click();
  await expect(anya.getByText('Ещё не известно, прошла ли предыдущая операция')).toBeVisible();
  await service.start();
  await line.open();
  const outcome = anya.getByRole('dialog', { name: 'Операция выполнена' });
  await expect(outcome).toBeVisible();
  // The dialog ignores keys for a moment after it has opened.
  await anya.keyboard.press('Escape');
  await expect(anya.getByText('Отправлено 500')).toBeVisible();
  await sheet.getByRole('button', { name: 'Закрыть' }).click();
  await expect(chat.getByText('За билеты')).toHaveCount(1);

  await attach(chat, 'Подарок');
  await anya.getByRole('button', { name: /Роза/ }).click();
  await anya.getByLabel('Подпись').fill('Просто так');
  await anya.getByRole('button', { name: 'Подарить за 25' }).click();
  await expect(answer.getByText('Просто так')).toBeVisible();
  await expect(answer.getByText('Подарок для вас').last()).toBeVisible();
  await expect(answer.getByText('За билеты')).toHaveCount(1);

  // Leaving right after confirming doesn't undo the payment. Its result shows at the next start.
  await attach(chat, 'Подарок');
  await anya.getByRole('button', { name: /Роза/ }).click();
  await anya.getByLabel('Подпись').fill('На бегу');
  line.deafen();
  await anya.getByRole('button', { name: 'Подарить за 25' }).click();
  await anya.goto('about:blank');
  await expect(answer.getByText('На бегу')).toHaveCount(1);
  await line.cut();
  await line.open();
  await anya.goto(line.url);
  await answerUnasked(anya, 'Операция выполнена', 'Хорошо');

  expect(await balance(anya)).toBe(hers - 550);
  expect(await balance(ilya)).toBe(his + 500);
});
