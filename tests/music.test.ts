/*
 * Three browser journeys play and upload generated one-minute WAV files and check the results
 * through the accessible names on the page. The first sends two songs into a conversation and
 * follows playback from the chat to the small bar, the full player and back. The second lets one
 * user upload a track that another finds, plays across tabs and loses the connection over. The
 * third reloads the page while an upload hangs. They share tone() for the bytes; file names carry
 * artist and title, and later steps rely on the texts that earlier steps produced.
 */
import { expect, openSettings, openTalk, test } from './local';

/** A WAV file with a minute of a quiet tone. */
function tone(): Buffer {
  // With one channel of 8-bit samples, a second takes 8000 bytes, so length is 480000 bytes and
  // the whole file, with its 44-byte header, 480044.
  const rate = 8000;
  const length = rate * 60;
  // Samples of 8 bits are unsigned, so 128 is the middle of the wave and means silence.
  const wave = Buffer.alloc(44 + length, 128);
  wave.write('RIFF');
  // The RIFF size leaves out the first eight bytes: 480044 - 8 = 480036, which is 36 + length.
  wave.writeUInt32LE(36 + length, 4);
  wave.write('WAVEfmt ', 8);
  wave.writeUInt32LE(16, 16);
  wave.writeUInt16LE(1, 20);
  wave.writeUInt16LE(1, 22);
  wave.writeUInt32LE(rate, 24);
  // Bytes per second equal the sample rate here, since a frame of one channel takes a single byte.
  wave.writeUInt32LE(rate, 28);
  wave.writeUInt16LE(1, 32);
  wave.writeUInt16LE(8, 34);
  wave.write('data', 36);
  wave.writeUInt32LE(length, 40);
  // The values stay between 120 and 136, which keeps the tone quiet. A period is about 25 samples,
  // so it sounds at roughly 318 Hz.
  for (let i = 0; i < length; i++) wave[44 + i] = 128 + Math.round(8 * Math.sin(i / 4));
  return wave;
}

test('music of a conversation plays on when it is left', async ({ signIn }) => {
  const page = await signIn('anya', { viewport: { width: 390, height: 844 } });
  const chat = await openTalk(page, 'Избранное');
  // The wait starts before the clicks and is awaited after them; otherwise the chooser could open
  // before anybody listens.
  const chosen = page.waitForEvent('filechooser');
  await chat.getByRole('button', { name: 'Прикрепить файл' }).click();
  await page.getByRole('button', { name: 'Музыка' }).click();
  const song = (name: string) => ({ name, mimeType: 'audio/wav', buffer: tone() });
  await (await chosen).setFiles([song('Полина Верес - Тёплый асфальт.wav'), song('Пригород - Электричка.wav')]);

  await expect(chat.getByRole('button', { name: 'Воспроизвести' })).toHaveCount(2);
  await chat.getByRole('button', { name: 'Воспроизвести' }).first().click();
  // The pattern takes any position within the first ten seconds, and also proves that the length
  // was read from the file as a full minute.
  await expect(chat.getByText(/0:0\d \/ 1:00/)).toBeVisible();
  await chat.getByRole('button', { name: 'Назад', exact: true }).first().click();

  const bar = page.getByRole('region', { name: 'Плеер' });
  await expect(bar.getByRole('button', { name: 'Пауза' })).toBeVisible();
  // The title is read from the bar, so the check below compares the two players with each other
  // and not with a fixed name.
  const before = await bar.locator('b, .name').first().textContent();
  await bar.getByRole('button', { name: 'Открыть плеер' }).click();
  const full = page.getByRole('dialog', { name: 'Плеер' });
  await expect(full.getByRole('heading', { name: before! })).toBeVisible();
  // The slider takes a fraction of the track: 0.5 of 60 seconds is 0:30. The next check allows up
  // to 0:39, because playback may run on meanwhile.
  await full.getByRole('slider').fill('0.5');
  await expect(full.getByText(/^0:3\d$/)).toBeVisible();
  await full.getByRole('button', { name: 'Повтор' }).click();
  await expect(page.getByText('Повтор трека')).toBeVisible();
  await full.getByRole('button', { name: 'Очередь', exact: true }).click();
  await expect(full.getByRole('complementary', { name: 'Очередь' })).toContainText('Далее в очереди');
  await full.getByRole('button', { name: 'Закрыть очередь' }).click();
  await full.getByRole('button', { name: 'Свернуть' }).click();
  await expect(full).toBeHidden();
  await bar.getByRole('button', { name: 'Закрыть плеер' }).click();
  await expect(bar).toBeHidden();
});

test('music that one brings is found by another, and plays on through tabs and a lost connection', async ({ signIn }) => {
  const [anya, ilya] = [await signIn('anya'), await signIn('ilya')];
  for (const page of [anya, ilya]) {
    await page.getByRole('button', { name: 'Настройки' }).click();
    await page.getByRole('button', { name: 'Музыка' }).click();
  }
  const music = anya.getByRole('region', { name: 'Музыка' });
  const chosen = anya.waitForEvent('filechooser');
  await music.getByRole('button', { name: 'Загрузить' }).first().click();
  const song = (name: string) => ({ name, mimeType: 'audio/wav', buffer: tone() });
  // The second file holds the same sound bytes and differs just in name and MIME type, so its
  // refusal rests on these. The question still counts two tracks, while one is added.
  await (await chosen).setFiles([song('Хор Лифтёров - Синяя.wav'), { ...song('письмо.txt'), mimeType: 'text/plain' }]);
  const question = anya.getByRole('dialog', { name: 'Загрузить 2 трека?' });
  // Ilya looks for this track in the catalogue later, so it is shown to everybody here.
  await question.getByRole('switch', { name: 'Показать всем' }).click();
  await question.getByRole('button', { name: 'Загрузить' }).click();
  await expect(anya.getByText('это не звуковой файл')).toBeVisible();
  await expect(anya.getByText('Добавлено: 1 🎵')).toBeVisible();

  await music.getByRole('tab', { name: 'Плейлисты' }).click();
  await music.getByRole('button', { name: 'Новый плейлист' }).click();
  await anya.getByLabel('Название').fill('Лифт');
  await anya.getByRole('button', { name: 'Готово', exact: true }).click();
  await expect(music.getByRole('button', { name: 'Лифт' })).toContainText('0 треков');
  await music.getByRole('tab', { name: 'Моя музыка' }).click();
  const row = music.locator('.track').filter({ hasText: 'Синяя' });
  await row.getByRole('button', { name: 'Ещё' }).click();
  await anya.getByRole('button', { name: 'Добавить в плейлист' }).click();
  await anya.getByRole('dialog', { name: 'В плейлист' }).getByRole('button', { name: 'Лифт' }).click();
  // An exact match is needed, as the earlier notice "Добавлено: 1 🎵" contains the same word.
  await expect(anya.getByText('Добавлено', { exact: true })).toBeVisible();

  // Ilya finds the track in the catalogue.
  const found = ilya.getByRole('region', { name: 'Музыка' });
  await found.getByRole('button', { name: 'Поиск' }).click();
  // The query has a small first letter and "е" where the file name has "Лифтёров", so the search
  // has to treat both spellings alike.
  await found.getByRole('searchbox').fill('лифтеров');
  await expect(found.getByText('Найдено по «лифтеров»')).toBeVisible();
  await found.getByRole('button', { name: 'Добавить в мою музыку' }).click();
  await expect(ilya.getByText('Добавлено в вашу музыку 🎵')).toBeVisible();
  await found.getByRole('button', { name: 'Закрыть поиск' }).click();
  await found.getByRole('tab', { name: 'Моя музыка' }).click();
  await found.getByRole('button', { name: /^Синяя/ }).click();
  await expect(found.getByRole('button', { name: /^Синяя/ })).toHaveAttribute('aria-current', 'true');

  await found.getByRole('button', { name: 'Назад' }).click();
  await ilya.getByRole('button', { name: 'Чаты' }).click();
  const bar = ilya.getByRole('region', { name: 'Плеер' });
  await expect(bar).toContainText('Синяя');
  // The player must not cover buttons of the page beneath it.
  await openSettings(ilya, 'Vantiro Premium');
  // A trial click checks that the button could receive the pointer, but doesn't press it. It fails
  // if the player lies on top.
  await ilya.getByRole('button', { name: 'Подключить за' }).click({ trial: true });
  await ilya.context().setOffline(true);
  // The press is repeated until the message follows within a second, as one attempt may come too
  // early to show it.
  await expect(async () => {
    await bar.getByRole('button', { name: 'Следующий' }).click();
    await expect(ilya.getByText('Нет соединения с сервером')).toBeVisible({ timeout: 1000 });
  }).toPass();
  await expect(bar.getByRole('button', { name: 'Воспроизвести' })).toBeVisible();
  await ilya.context().setOffline(false);
  // Nobody presses play after the connection returns: the track has to go on by itself.
  await expect(bar.getByRole('button', { name: 'Пауза' })).toBeVisible();
});

test('music that is on its way when the page is loaded anew arrives, once', async ({ signIn }) => {
  const page = await signIn('anya');
  // Reloading closes the settings, so the way to the list is kept as a function and taken twice.
  const openMusic = async () => {
    await openSettings(page, 'Музыка');
    const music = page.getByRole('region', { name: 'Музыка' });
    await music.getByRole('tab', { name: 'Моя музыка' }).click();
    return music;
  };
  const music = await openMusic();
  // The handler neither continues nor answers the request, so the upload stays on its way until
  // the reload.
  await page.route('**/api/upload**', () => {});
  const chosen = page.waitForEvent('filechooser');
  await music.getByRole('button', { name: 'Загрузить' }).first().click();
  await (await chosen).setFiles({ name: 'Хор Лифтёров - Зелёная.wav', mimeType: 'audio/wav', buffer: tone() });
  const asked = page.waitForRequest('**/api/upload**');
  await page.getByRole('dialog', { name: 'Загрузить 1 трек?' }).getByRole('button', { name: 'Загрузить' }).click();
  // Reloading before the request has left would test something else: an upload that never began.
  await asked;
  // The block has to go before the reload, or the repeated upload would hang as well.
  await page.unroute('**/api/upload**');
  await page.reload();
  await expect(page.getByText('Добавлено: 1 🎵')).toBeVisible();
  // A count of exactly one fails both when the track is lost and when the repeated upload adds it
  // twice.
  await expect((await openMusic()).locator('.track').filter({ hasText: 'Зелёная' })).toHaveCount(1);
});
