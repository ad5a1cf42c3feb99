/*
 * Takes secret chats through their whole life: texts and files, reading them after a reload, a
 * slow line, a lost answer, and a move to a new device. Each test first opens the ordinary chat
 * with Ilya, since `whisper` starts the secret one from its menu. Ilya then opens it from his own
 * list. Where `line` is used, only Anya's page goes through it, so her traffic can be delayed or
 * cut while Ilya's side works on.
 */
import { readFile } from 'node:fs/promises';
import type { Locator, Page } from '@playwright/test';
import { choose, expect, openSettings, openTalk, showChats, talk, test, write } from './local';

async function attach(chat: Locator, kind: 'Галерея' | 'Файл', name: string, mimeType: string, buffer: Buffer): Promise<void> {
  await chat.getByRole('button', { name: 'Прикрепить файл' }).click();
  // The wait starts before the menu is used, so that the file chooser can't open unnoticed.
  const choosing = chat.page().waitForEvent('filechooser');
  const menu = chat.page().getByRole('dialog', { name: 'Отправить' });
  await expect(menu.getByRole('button', { name: 'Документ' }), 'what would go out in the open').toBeHidden();
  await menu.getByRole('button', { name: kind }).click();
  await (await choosing).setFiles({ name, mimeType, buffer });
}

/** Starts a secret chat with Ilya and sends a message. */
async function whisper(page: Page, words: string): Promise<Locator> {
  await talk(page, 'Илья Кравцов').getByRole('button', { name: 'Ещё' }).click();
  await page.getByRole('button', { name: 'Начать секретный чат' }).click();
  await page.getByRole('button', { name: 'Начать', exact: true }).click();
  // The ordinary chat and the secret one bear the same name, so the label has to tell them apart.
  const secret = talk(page, 'Илья Кравцов').filter({ hasText: 'секретный чат' });
  const field = secret.getByPlaceholder('Секретное сообщение');
  // While Ilya's device makes its key, sending fails and the text returns to the field.
  await field.fill(words);
  // Each round presses the button only if the text is still in the field; an empty field means
  // that the message is already on its way. The short timeouts let a failed round end soon and the
  // next one begin. The field must also be empty at the end, because a failed attempt puts the
  // text back.
  await expect(async () => {
    if (await field.inputValue()) await secret.getByRole('button', { name: 'Отправить' }).click({ timeout: 1000 });
    await expect(secret.getByRole('group').getByText(words)).toBeVisible({ timeout: 2000 });
    await expect(field).toHaveValue('', { timeout: 1000 });
  }).toPass();
  return secret;
}

/**
 * The width is 0 until the picture has loaded, so callers have to poll for it.
 */
const widthOf = (picture: Locator): Promise<number> => picture.evaluate((img: HTMLImageElement) => img.naturalWidth);

test('two people whisper, with a picture, and the service never sees a readable word', async ({ service, signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya', { viewport: { width: 1280, height: 800 } })]);
  const open = await openTalk(anya, 'Илья Кравцов');
  await write(open, 'Перейдём в секретный?');
  // This proves that `holds` can find a text at all. Without it, the answers of false further down
  // would mean nothing.
  await expect.poll(() => service.holds('Перейдём в секретный?'), 'what is written in the open lies there').toBe(true);
  const hers = await whisper(anya, 'Клад под старой ивой');
  await ilya.getByRole('button', { name: '🔒 Секретное сообщение' }).click();
  const his = talk(ilya, 'Аня Ветрова').filter({ hasText: 'секретный чат' });
  await expect(his.getByText('Клад под старой ивой')).toBeVisible();
  await choose(his, 'Клад под старой ивой', 'Ответить');
  await write(his, 'Беру лопату');
  await expect(hers.getByRole('button', { name: 'Клад под старой ивой' })).toBeVisible();

  const pictures = (chat: Locator) => chat.locator('.media-box img').last();
  await attach(hers, 'Галерея', 'карта.png', 'image/png', await readFile('www/assets/pwa/icon-512.png'));
  await write(hers, 'Вот карта');
  await expect(his.getByText('Вот карта')).toBeVisible();
  await expect.poll(() => widthOf(pictures(his))).toBe(512);
  await attach(his, 'Файл', 'шаги.txt', 'text/plain', Buffer.from('Сорок шагов на север'));
  await his.getByRole('button', { name: 'Отправить' }).click();
  const loading = anya.waitForEvent('download');
  await hers.getByRole('button', { name: 'шаги.txt' }).click();
  await anya.getByRole('button', { name: 'Скачать' }).click();
  expect(await readFile(await (await loading).path(), 'utf8')).toBe('Сорок шагов на север');
  // Names and contents of files are searched for as well as texts. Each result is compared
  // together with its words, so a failure tells which of them were readable.
  for (const words of ['под старой ивой', 'лопату', 'Вот карта', 'карта.png', 'шаги.txt', 'Сорок шагов'])
    expect([words, service.holds(words)]).toEqual([words, false]);

  // After a restart, both devices can still read all messages, their own included.
  for (const [page, chat] of [[anya, hers] as const, [ilya, his] as const]) {
    // `hers` and `his` stay usable after the reload, because a locator looks for its element again
    // at each use.
    await page.reload();
    await showChats(page);
    await page.getByRole('button', { name: '🔒 Секретное сообщение' }).click();
    for (const words of ['Беру лопату', 'Вот карта', 'шаги.txt']) await expect(chat.getByText(words)).toBeVisible();
    await expect.poll(() => widthOf(pictures(chat))).toBe(512);
  }
});

test('on a slow line secret texts arrive in the order in which they were written', async ({ line, signIn }) => {
  // Only Anya's requests pass through the line; Ilya's page talks to the service directly.
  const [slow, ilya] = await Promise.all([signIn('anya', { url: line.url }), signIn('ilya')]);
  await openTalk(slow, 'Илья Кравцов');
  const hers = await whisper(slow, 'Считаю');
  await ilya.getByRole('button', { name: '🔒 Секретное сообщение' }).click();
  const his = talk(ilya, 'Аня Ветрова').filter({ hasText: 'секретный чат' });
  await expect(his.getByText('Считаю')).toBeVisible();

  const id = await slow.locator('.chat-item', { has: slow.locator('.secret') }).getAttribute('data-id');
  // The hold has to be in place before the first text is written, or that text would slip through.
  // It names the secret chat by its id, so requests of other chats aren't delayed.
  const first = line.hold(`POST /api/chats/${id}/messages`);
  for (const words of ['Раз', 'Два', 'Три']) await write(hers, words);
  // All three texts are written by now, while the first request is still held. If the later ones
  // didn't wait for it, they would arrive before it.
  await first.came;
  first.release();
  // The pattern runs over the text of the whole list, so it checks the order and not just that all
  // three are there.
  await expect(his.locator('.msg-list')).toContainText(/Раз.*Два.*Три/);
});

test('a secret text whose answer is lost arrives once, and stays out of the field', async ({ line, signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya', { url: line.url }), signIn('ilya')]);
  await openTalk(anya, 'Илья Кравцов');
  const hers = await whisper(anya, 'Первое');
  await ilya.getByRole('button', { name: '🔒 Секретное сообщение' }).click();
  const his = talk(ilya, 'Аня Ветрова').filter({ hasText: 'секретный чат' });
  // Once the first message is marked as read, its own exchange is over, and the loss that follows
  // hits only the next one.
  await expect(hers.getByLabel('Прочитано')).toBeVisible();

  // From here on, what Anya sends still arrives, but her page doesn't get the answers. It can't
  // know whether the message was stored.
  line.deafen();
  await write(hers, 'Клад выкопан');
  await expect(his.getByText('Клад выкопан')).toBeVisible();
  await line.cut();
  await line.open();
  // A further message shows that the chat works again after the cut, and gives a lost or repeated
  // text the time to show itself before the count.
  await write(hers, 'Закапываю обратно');
  await expect(his.getByText('Закапываю обратно')).toBeVisible();
  // Sending the unanswered message again must not make a second copy on either side.
  for (const chat of [hers, his]) await expect(chat.getByRole('group').getByText('Клад выкопан')).toHaveCount(1);
  await expect(hers.getByPlaceholder('Секретное сообщение')).toHaveValue('');
  await expect(hers.locator('.msg-list')).toContainText(/Клад выкопан.*Закапываю обратно/);
});

test('a new device takes the secret chats over with the password, and both people read that the keys are new', async ({
  service,
  signIn,
}) => {
  const [old, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  await openTalk(old, 'Илья Кравцов');
  const hers = await whisper(old, 'С прежнего');
  await ilya.getByRole('button', { name: '🔒 Секретное сообщение' }).click();
  const his = talk(ilya, 'Аня Ветрова').filter({ hasText: 'секретный чат' });
  await expect(his.getByText('С прежнего')).toBeVisible();
  await write(his, 'Читаю');
  await expect(hers.getByText('Читаю')).toBeVisible();

  // This is a second sign-in to Anya's account. Her first page stays open, so that it can be seen
  // to learn of the change.
  const fresh = await signIn('anya');
  await openSettings(fresh, 'Безопасность', 'Двухэтапная проверка');
  await fresh.getByRole('button', { name: 'Это устройство для секретных чатов' }).click();
  const question = fresh.getByRole('dialog', { name: 'Секретные чаты на этом устройстве' });
  await question.getByLabel('Пароль').fill('наугад');
  await question.getByRole('button', { name: 'Использовать здесь' }).click();
  // A wrong password leaves the dialog open, and the next attempt fills in the same field.
  await expect(fresh.getByText('Неверный пароль')).toBeVisible();
  await question.getByLabel('Пароль').fill(await service.passwordOf('anya'));
  await question.getByRole('button', { name: 'Использовать здесь' }).click();
  await expect(question).toBeHidden();
  for (const chat of [hers, his]) await expect(chat.getByText('Аня Ветрова сменила устройство')).toBeVisible();
  // This is written before the new device has opened the chat, so it has to find its way there
  // without any message from that device.
  await write(his, 'Уже туда');

  await fresh.goto(`${service.url}#tab=chats`);
  await showChats(fresh);
  await fresh.locator('.chat-item', { has: fresh.locator('.secret') }).click();
  const here = talk(fresh, 'Илья Кравцов').filter({ hasText: 'секретный чат' });
  await expect(here.getByText('Уже туда')).toBeVisible();
  await write(here, 'С нового');
  await expect(his.getByText('С нового')).toBeVisible();
  // The mark is looked for on Ilya's own message, the first that he wrote after the change.
  await expect(his.getByRole('group', { name: 'Вы' }).filter({ hasText: 'Уже туда' })).toContainText('Ключи шифрования новые');
});
