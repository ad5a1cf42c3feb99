import { readFile } from 'node:fs/promises';
import { writeZip } from '#common/zip/write';
import { expect, openSettings, openTalk, test } from './local';

const seed = async (path: string) => new Uint8Array(await readFile(`service/${path}`));

/** An export from the desktop application of another messenger, packed as a ZIP. */
async function exported(): Promise<Buffer> {
  const names = { 1: 'Анюта', 2: 'Илья К.' };
  const line = (id: number, who: 1 | 2, text: string, more: object = {}) => ({
    id,
    type: 'message',
    date_unixtime: String(Date.UTC(2021, 6, 3, 9, id) / 1000),
    from: names[who],
    from_id: `user${who}`,
    text,
    ...more,
  });
  const messages = [
    line(1, 2, 'Смотри, какое озеро'),
    line(2, 2, '', { photo: 'photos/lake.jpg', width: 1200, height: 800 }),
    line(3, 1, 'Вот бы туда на выходные', { reply_to_message_id: 1 }),
    line(4, 1, '', { file: 'voice_messages/hum.ogg', media_type: 'voice_message', mime_type: 'audio/ogg', duration_seconds: 4 }),
    line(5, 2, '', { file: '(File not included. Change data exporting settings to download.)', media_type: 'video_file' }),
  ];
  const history = { name: names[2], type: 'personal_chat', id: 2, messages };
  const files: [string, string | Uint8Array<ArrayBuffer>][] = [
    ['Export/result.json', JSON.stringify(history)],
    ['Export/photos/lake.jpg', await seed('messages/seed/lake.jpg')],
    ['Export/voice_messages/hum.ogg', await seed('music/seed/bus.ogg')],
  ];
  return Buffer.from(await (await writeZip(files, 'application/zip')).arrayBuffer());
}

test('a history comes along into the chat with the person it was shared with', async ({ signIn }) => {
  const [anya, ilya] = [await signIn('anya'), await signIn('ilya', { viewport: { width: 1280, height: 800 } })];
  await openSettings(anya, 'Импорт чатов');
  const chosen = anya.waitForEvent('filechooser');
  await anya.getByRole('button', { name: 'Выбрать файл экспорта' }).click();
  await (await chosen).setFiles({ name: 'Илья.zip', mimeType: 'application/zip', buffer: await exported() });

  await expect(anya.getByText('Нет в экспорте: 1 файл.')).toBeVisible();
  const run = anya.getByRole('button', { name: 'Отправить запрос' });
  await run.click();
  await expect(anya.getByText('Выберите собеседника')).toBeVisible();
  await anya.getByRole('button', { name: 'Выбрать собеседника' }).click();
  await anya
    .getByRole('dialog')
    .getByRole('button', { name: /Илья Кравцов/ })
    .click();
  await expect(anya.getByText('Ему придёт запрос на перенос истории')).toBeVisible();
  await run.click();
  await expect(anya.getByText('Запрос отправлен')).toBeVisible();
  await anya.getByRole('button', { name: 'Открыть чат' }).click();
  await expect(anya.getByText('Ждём, пока собеседник подтвердит.')).toBeVisible();

  const his = await openTalk(ilya, 'Аня Ветрова');
  await his.getByRole('button', { name: 'Подтвердить' }).click();
  await ilya.getByRole('dialog').getByRole('button', { name: 'Подтвердить' }).click();
  await expect(his.getByText('История перенесена')).toBeVisible();
  await expect(anya.getByText('переписка из Telegram теперь в вашем чате')).toBeVisible();

  // Imported messages are found by search and stand at their time.
  await ilya.getByRole('searchbox').first().fill('озеро');
  await ilya.getByRole('button', { name: /Смотри, какое озеро/ }).click();
  await expect(his.getByText('3 июля 2021')).toBeVisible();
  await expect(his.getByText('Видео — нет в экспорте')).toBeVisible();
  await his.getByRole('button', { name: 'Фото' }).first().click();
  await expect(ilya.getByRole('dialog').locator('img').first()).toBeVisible();
});
