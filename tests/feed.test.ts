/*
 * Checks the feed from publishing to deleting, and above all what survives a closed dialog, a
 * reload or a lost connection. Two signed-in people show that posts, likes and comments reach the
 * other page. The later tests break off a request or cut the line at a chosen moment, then look
 * whether drafts come back and whether what was sent exists exactly once.
 */
import { join } from 'node:path';
import { expect, test } from './local';

const post = 'Первый снег. Варежки в кармане прошлогоднего пальто';

test('two people read, like and talk about what one of them publishes', async ({ signIn }) => {
  const [anya, ilya] = await Promise.all([signIn('anya'), signIn('ilya')]);
  for (const page of [anya, ilya]) await page.getByRole('button', { name: 'Главная' }).click();
  // These only describe how to find the post, so they can be made before it exists and are looked
  // up anew at each use.
  const [hers, his] = [anya, ilya].map((page) => page.getByRole('article').filter({ hasText: post }));

  // While Ilya reads further down, a new post only shows a notice.
  await expect(ilya.getByRole('article').first()).toBeVisible();
  // A turn of the wheel has no effect before the feed is long enough to scroll, so moving and
  // scrolling are repeated until the top is out of sight. The short limit inside keeps the rounds
  // quick.
  await expect(async () => {
    await ilya.mouse.move(200, 500);
    await ilya.mouse.wheel(0, 900);
    await expect(ilya.getByText('Что у вас нового?')).not.toBeInViewport({ timeout: 500 });
  }).toPass();

  await anya.getByRole('button', { name: 'Что у вас нового?' }).click();
  const composer = anya.getByRole('dialog', { name: 'Новый пост' });
  await composer.getByLabel('Текст поста').fill(post);
  const choosing = anya.waitForEvent('filechooser');
  await composer.getByRole('button', { name: 'Фото и видео' }).click();
  await (await choosing).setFiles(join(import.meta.dirname, '../service/messages/seed/lake.jpg'));
  // An unfinished post stays when the composer is closed or the page reloads.
  await expect(composer.getByRole('button', { name: 'Убрать' })).toBeVisible();
  await composer.getByRole('button', { name: 'Закрыть' }).click();
  await expect(composer).toHaveCount(0);
  // The draft has to outlast both: the dialog was closed first, and now the page goes as well.
  // Text and picture are checked separately after it.
  await anya.reload();
  await anya.getByRole('button', { name: 'Главная' }).click();
  await anya.getByRole('button', { name: 'Новый пост' }).click();
  await expect(composer.getByLabel('Текст поста')).toHaveValue(post);
  await expect(composer.getByRole('button', { name: 'Убрать' })).toBeVisible();
  await composer.getByRole('button', { name: 'Опубликовать' }).click();
  await expect(hers.getByText('только что')).toBeVisible();

  // The notice has to bring the reader from further down up to the new post.
  await ilya.getByRole('button', { name: 'Новые публикации' }).click();
  await expect(his).toBeInViewport();
  const picture = his.getByRole('button', { name: 'Открыть фото' }).locator('img');
  // An img element can be visible without its file. Its natural width stays 0 until the picture
  // has really loaded.
  await expect.poll(() => picture.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0);
  await his.getByRole('button', { name: 'Нравится' }).click();
  await expect(anya.getByText('нравится ваш пост')).toBeVisible();
  await his.getByRole('button', { name: 'Комментарии' }).click();
  const talk = ilya.getByRole('dialog', { name: 'Комментарии' });
  await talk.getByPlaceholder('Комментарий…').fill('Одна моя?');
  await talk.getByRole('button', { name: 'Отправить' }).click();
  await expect(talk.getByText('Одна моя?')).toBeVisible();
  await talk.getByRole('button', { name: 'Закрыть' }).click();
  // The count is part of the button's name, so this also shows that the card noticed the comment
  // written in the dialog.
  await expect(his.getByRole('button', { name: 'Комментарии: 1' })).toBeVisible();

  await anya.getByRole('button', { name: 'Главная' }).click();
  await expect(hers.getByRole('button', { name: 'Нравится: 1' })).toBeVisible();
  await hers.getByRole('button', { name: 'Ещё' }).click();
  await anya.getByRole('button', { name: 'Удалить пост' }).click();
  await anya.getByRole('button', { name: 'Удалить', exact: true }).click();
  await expect(hers).toBeHidden();
});

test('the posts of the last visit are there without a network, and new ones as soon as there is one', async ({ signIn, line }) => {
  // The page is reloaded without a connection below, which only a service worker can answer, so
  // this context must allow one.
  const page = await signIn('anya', { url: line.url, serviceWorkers: 'allow' });
  const ilya = await signIn('ilya');
  const first = page.getByRole('article').first();
  await page.getByRole('button', { name: 'Главная' }).click();
  await expect(first).toContainText('Вагон тихий');
  // Resolves once a worker is active. Cutting the line earlier could leave the reload with nothing
  // to load from.
  await page.evaluate(() => navigator.serviceWorker.ready);
  await line.cut();
  await page.reload();
  await expect(first).toContainText('Вагон тихий');

  // The second person isn't connected through `line`, so this post reaches the service while the
  // first page is still cut off.
  await ilya.getByRole('button', { name: 'Главная' }).click();
  await ilya.getByRole('button', { name: 'Новый пост' }).click();
  await ilya.getByLabel('Текст поста').fill('Свет включили');
  await ilya.getByRole('button', { name: 'Опубликовать' }).click();
  await line.open();
  // There is no reload after the line opens, so the feed has to fetch the new post itself.
  await expect(first).toContainText('Свет включили');
});

test('a post that a reload breaks off is published once, with its picture, and apart from the next one', async ({ signIn }) => {
  const page = await signIn('anya');
  const text = 'Лёд на реке встал за ночь';
  const composer = page.getByRole('dialog', { name: 'Новый пост' });
  const field = composer.getByLabel('Текст поста');
  const compose = async () => {
    await page.getByRole('button', { name: 'Главная' }).click();
    await page.getByRole('button', { name: 'Новый пост' }).click();
  };
  await compose();
  await field.fill(text);
  const choosing = page.waitForEvent('filechooser');
  await composer.getByRole('button', { name: 'Фото и видео' }).click();
  await (await choosing).setFiles(join(import.meta.dirname, '../service/messages/seed/lake.jpg'));
  await expect(composer.getByRole('button', { name: 'Убрать' })).toBeVisible();
  let arrived = () => {};
  // A promise runs its function at once, so `arrived` is already the real one when the route below
  // uses it.
  const published = new Promise<void>((go) => (arrived = go));
  // Passes the request on to the service but never hands the answer to the page. The post is thus
  // stored while the page still takes it to be on its way. This happens once, so a second attempt
  // gets through.
  await page.route('**/api/posts', (route) => route.fetch().then(arrived), { times: 1 });
  await composer.getByRole('button', { name: 'Опубликовать' }).click();
  await published;
  await composer.getByRole('button', { name: 'Закрыть' }).click();
  await compose();
  // The post on its way must not come back as a draft, so the next one starts empty.
  await expect(field).toHaveValue('');
  await field.fill('Коньки наточены');
  await page.reload();
  // After the reload the page has to finish the broken-off post without being asked.
  await expect(page.getByText('Пост опубликован')).toBeVisible();
  await compose();
  await expect(field).toHaveValue('Коньки наточены');
  // The picture went with the first post, so the second draft mustn't have inherited it.
  await expect(composer.getByRole('button', { name: 'Убрать' })).toHaveCount(0);
  await composer.getByRole('button', { name: 'Опубликовать' }).click();
  await expect(composer).toHaveCount(0);
  await page.reload();
  const post = page.getByRole('article').filter({ hasText: text });
  // The service got this post before the reload and perhaps again after it. Two articles would
  // mean that the repetition counted as a new post.
  await expect(post).toHaveCount(1);
  await expect(post.getByRole('button', { name: 'Открыть фото' })).toHaveCount(1);
  await expect(post).not.toContainText('Коньки');
  await expect(page.getByRole('article').filter({ hasText: 'Коньки наточены' })).toHaveCount(1);
});

test('comments outlive the page: one that is begun, and those on their way', async ({ signIn, line }) => {
  const page = await signIn('anya', { url: line.url });
  const talk = page.getByRole('dialog', { name: 'Комментарии' });
  const field = talk.getByPlaceholder('Комментарий…');
  const open = async () => {
    await page.getByRole('button', { name: 'Главная' }).click();
    const card = page.getByRole('article').filter({ hasText: 'Вагон тихий' });
    await card.getByRole('button', { name: 'Комментарии' }).click();
  };
  await open();
  // Set before anything is sent, so it can't miss the first comment.
  const held = line.hold('POST /api/posts/');
  for (const text of ['Чай дали?', 'С лимоном?']) {
    await field.fill(text);
    await talk.getByRole('button', { name: 'Отправить' }).click();
  }
  // Only now is a comment known to be under way, so the reload below breaks off a request and not
  // just a click.
  await held.came;
  // Typed but not sent, so it has to return to the field, while the two that were sent belong in
  // the list.
  await field.fill('И подстак');
  await page.reload();
  await open();
  await expect(field).toHaveValue('И подстак');
  // Exactly one: none would mean that the reload lost the comment, two that it was sent twice.
  await expect(talk.getByText('Чай дали?')).toHaveCount(1);
  await expect(talk.getByText('С лимоном?')).toHaveCount(1);
});
