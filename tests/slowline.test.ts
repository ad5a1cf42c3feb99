/*
 * Checks that the latest action wins when requests or answers are late. `line.hold` stops a
 * matching request: `came` tells that it has arrived there, and `release` lets it go on. The tests
 * hold the first action, perform later ones, release, and then look at what remains, often on a
 * second device that does not use the slow line. Waits for answers are set up before the release,
 * since an answer that came earlier would be missed.
 */
import type { Page } from '@playwright/test';
import { choose, expect, type Fixtures, openSettings, openTalk, talk, test, write } from './local';

/** Waits for the answer to a request with this text. Which change wins shows only after all answers. */
const taken = (page: Page, path: string, text: string) =>
  page.waitForResponse((answer) => answer.url().includes(path) && answer.request().postDataJSON()?.text === text);

/**
 * The row shows the latest message of the conversation, so the second device reveals what has
 * reached the service without opening the conversation.
 */
const rowOf = (page: Page) => page.locator('#tab-chats .chat-item', { hasText: 'Илья Кравцов' }).first();

/** A message that somebody has changed twice on a slow line, which holds up the first change. `row` shows it on their other device. */
async function editedTwice({ line, signIn }: Pick<Fixtures, 'line' | 'signIn'>) {
  // Only the first page goes through the line that can be held. The second reaches the service in
  // the usual way.
  const [slow, other] = await Promise.all([signIn('anya', { url: line.url }), signIn('anya')]);
  const row = rowOf(other);
  const chat = await openTalk(slow, 'Илья Кравцов');
  await write(chat, 'Встретимся в шесть');
  await expect(row).toContainText('Встретимся в шесть');
  // Set after the message has arrived and before the first edit, so that this edit is the request
  // that gets caught.
  const edit = line.hold('PATCH /api/messages/');
  // The second edit finds the message by the text of the first, which works only because an edit
  // shows before its answer comes.
  for (const [before, after] of [
    ['Встретимся в шесть', 'Встретимся в семь'],
    ['Встретимся в семь', 'Встретимся в восемь'],
  ]) {
    await choose(chat, before, 'Изменить');
    await write(chat, after);
    await expect(chat.getByRole('group').getByText(after), 'it shows at once').toBeVisible();
  }
  // The callers may release the line or leave the page only after the first edit has really been
  // sent.
  await edit.came;
  return { slow, row, edit };
}

test('on a slow line the last of two edits stays', async ({ line, signIn }) => {
  const { slow, row, edit } = await editedTwice({ line, signIn });
  // While the first edit is held, neither change has reached the other device.
  await expect(row).toContainText('Встретимся в шесть');
  const both = Promise.all(['Встретимся в семь', 'Встретимся в восемь'].map((text) => taken(slow, '/api/messages/', text)));
  edit.release();
  await both;
  await expect(row).toContainText('Встретимся в восемь');
});

test('what was changed last goes out with the page, although the change before is still on its way', async ({ line, signIn }) => {
  const { slow, row, edit } = await editedTwice({ line, signIn });
  // Leaving the page must send the second edit although the first is still held. The later change
  // thus reaches the service first, and the earlier one must not replace it when it is released.
  await slow.goto('about:blank');
  await expect(row).toContainText('Встретимся в восемь');
  edit.release();
  await expect(row).toContainText('Встретимся в восемь');
});

test('of two devices that vote in a poll, the last one counts on both, however late the answers', async ({ service, signIn }) => {
  const [slow, other] = await Promise.all([signIn('anya'), signIn('anya')]);
  const headers = { Authorization: `Bearer ${await service.tokenOf('ilya')}`, 'Content-Type': 'application/json' };
  // Talks to the service without a page: with a body it sends a POST, without one a GET. `T` is
  // the caller's statement about the answer and is not checked at run time.
  const ask = async <T>(path: string, body?: object): Promise<T> =>
    (await fetch(`http://${service.host}${path}`, { method: body ? 'POST' : 'GET', headers, body: body && JSON.stringify(body) })).json();
  const chats = await ask<{ id: number; title: string }[]>('/api/chats');
  // In his list of conversations, this one bears the name of the other person.
  const { id } = chats.find(({ title }) => title === 'Аня Ветрова')!;
  await ask(`/api/chats/${id}/messages`, { type: 'poll', media: { question: 'Чай?', options: ['Зелёный', 'Чёрный'] } });
  const [first, second] = [await openTalk(slow, 'Илья Кравцов'), await openTalk(other, 'Илья Кравцов')];
  let answer = () => {};
  // A promise runs its function at once, so `answer` is already the real one before the first vote
  // is cast.
  const held = new Promise<void>((go) => (answer = go));
  await slow.route('**/vote', async (route) => {
    // The vote itself reaches the service without delay, and just the answer waits. That is why
    // the other device can show it while this one has heard nothing.
    const response = await route.fetch();
    await held;
    await route.fulfill({ response });
  });
  await first.getByRole('button', { name: 'Зелёный' }).click();
  await expect(second.getByRole('button', { name: 'Зелёный 100%' })).toBeVisible();
  await second.getByRole('button', { name: 'Чёрный' }).click();
  await expect(second.getByRole('button', { name: 'Чёрный 100%' })).toBeVisible();
  // The late answer still tells of the first vote. Both devices belong to one account, so the
  // second vote has replaced it, and the old result must not return.
  answer();
  for (const chat of [first, second]) await expect(chat.getByRole('button', { name: 'Чёрный 100%' })).toBeVisible();
});

test('on a slow line a text that was sent stays nowhere as a draft', async ({ line, service, signIn }) => {
  const [slow, other] = await Promise.all([signIn('anya', { url: line.url }), signIn('anya')]);
  const row = rowOf(other);
  const chat = await openTalk(slow, 'Илья Кравцов');
  const draft = line.hold('PUT /api/drafts/');
  await chat.getByRole('textbox').fill('Возьми зонт');
  // The draft is on its way and held when the message is sent, so saving the text and clearing it
  // overlap.
  await draft.came;
  await chat.getByRole('button', { name: 'Отправить' }).click();
  await expect(row).toContainText('Вы: Возьми зонт');
  // The empty text is the request that clears the draft. Both answers are awaited, because the
  // older draft could otherwise still arrive after the check.
  const both = Promise.all(['Возьми зонт', ''].map((text) => taken(slow, '/api/drafts/', text)));
  draft.release();
  await both;
  const headers = { Authorization: `Bearer ${await service.tokenOf('anya')}` };
  const drafts = await fetch(`http://${service.host}/api/drafts`, { headers });
  // Asks the service itself, since the row alone could hide a draft that was kept there.
  expect(await drafts.text()).not.toContain('Возьми зонт');
  await expect(row).toContainText('Вы: Возьми зонт');
});

test('on a slow line a switch stays as it was left', async ({ line, signIn }) => {
  const page = await signIn('anya', { url: line.url });
  await openSettings(page, 'Конфиденциальность');
  const closed = page.getByRole('switch', { name: 'Закрытый профиль' });
  const first = line.hold('PATCH /api/me');
  await closed.click();
  await first.came;
  // The held click turned the switch on, and these three turn it off, on and off again. The page
  // must follow each click while the first request is still waiting.
  for (const on of [false, true, false]) {
    await closed.click();
    await expect(closed).toBeChecked({ checked: on });
  }
  const last = page.waitForResponse((answer) => !!answer.request().postData()?.includes('"closed":false'));
  first.release();
  await last;
  // After the reload, the switch shows what was saved and not what the page remembered.
  await page.reload();
  await openSettings(page, 'Конфиденциальность');
  await expect(closed).not.toBeChecked();
});

test('early in a visit, the last of two quick taps counts', async ({ line, signIn }) => {
  // On a busy machine, the module may load ahead before the test can tap anything.
  const part = line.hold('GET /web/assets/open-');
  const page = await signIn('anya', { url: line.url, viewport: { width: 1280, height: 800 } });
  const rows = page.locator('#tab-chats .chat-item');
  await rows.filter({ hasText: 'Соня Лисицына' }).first().click();
  // The second tap has to come while the module for the first one is still loading, or there would
  // be no race.
  await part.came;
  await rows.filter({ hasText: 'Илья Кравцов' }).first().click();
  part.release();
  await expect(talk(page, 'Илья Кравцов')).toBeVisible();
  await expect(talk(page, 'Соня Лисицына')).toBeHidden();

  await openSettings(page);
  const rules = line.hold('GET /web/assets/privacy-');
  // Besides the moment of loading, this gives the full address of the module, which the import
  // below needs.
  const coming = page.waitForResponse(/assets\/privacy-/);
  await page.getByRole('button', { name: 'Конфиденциальность' }).click();
  await rules.came;
  await page.getByRole('button', { name: 'Уведомления и звуки' }).click();
  await expect(talk(page, 'Уведомления и звуки')).toBeVisible();
  rules.release();
  // The module is loaded now, so a page that had waited for it would have opened.
  await page.evaluate((part) => import(part), (await coming).url());
  await expect(talk(page, 'Конфиденциальность')).toBeHidden();
});
