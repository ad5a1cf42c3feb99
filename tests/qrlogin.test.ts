import { answerUnasked, expect, showChats, test } from './local';

test('a phone signs a computer in by the code on its screen', async ({ signIn, visit, service }) => {
  const phone = await signIn('anya');
  const computer = await visit({ viewport: { width: 1280, height: 800 } });
  await computer.getByRole('button', { name: 'Войти по QR-коду' }).click();
  const code = computer.getByText(/^[A-Z2-9]{5}-[A-Z2-9]{5}$/);
  const link = `${service.url}#qr=${await code.textContent()}`;

  await phone.goto('about:blank');
  await phone.goto(link);
  const name = 'Войти на другом устройстве?';
  const question = phone.getByRole('dialog', { name });
  const look = () => answerUnasked(phone, 'Посмотреть запрос на вход?', 'Посмотреть');
  // A link may be a trap, so its page learns nothing before somebody agrees to look.
  await expect(phone.getByRole('dialog', { name: 'Посмотреть запрос на вход?' })).toBeVisible();
  await expect(computer.locator('.qr-status')).toBeEmpty();
  await look();
  await expect(computer.getByText('Аня Ветрова: подтвердите вход на телефоне…')).toBeVisible();
  await expect(question).toBeVisible();
  // The dialog was opened by another page while the user was typing, so it ignores keys at first.
  for (const key of ['Space', 'Enter', 'Space']) await phone.keyboard.press(key);
  await answerUnasked(phone, name, 'Отмена');
  await expect(code).not.toHaveText(link.slice(-11));

  await phone.goto('about:blank');
  await phone.goto(`${service.url}#qr=${await code.textContent()}`);
  await look();
  await expect(question.getByText(/Веб · Chrome/)).toBeVisible();
  await answerUnasked(phone, name, 'Войти');
  await expect(phone.getByText(/^Вход выполнен: Веб/)).toBeVisible();
  await showChats(computer, 'Соня Лисицына');
});
