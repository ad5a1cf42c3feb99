import { expect, openTalk, test } from './local';

/** A minute of a quiet tone. */
function tone(): Buffer {
  const rate = 8000;
  const length = rate * 60;
  const wave = Buffer.alloc(44 + length, 128);
  wave.write('RIFF');
  wave.writeUInt32LE(36 + length, 4);
  wave.write('WAVEfmt ', 8);
  wave.writeUInt32LE(16, 16);
  wave.writeUInt16LE(1, 20);
  wave.writeUInt16LE(1, 22);
  wave.writeUInt32LE(rate, 24);
  wave.writeUInt32LE(rate, 28);
  wave.writeUInt16LE(1, 32);
  wave.writeUInt16LE(8, 34);
  wave.write('data', 36);
  wave.writeUInt32LE(length, 40);
  for (let i = 0; i < length; i++) wave[44 + i] = 128 + Math.round(8 * Math.sin(i / 4));
  return wave;
}

test('music of a conversation plays on when it is left', async ({ signIn }) => {
  const page = await signIn('anya', { viewport: { width: 390, height: 844 } });
  const chat = await openTalk(page, 'Избранное');
  const chosen = page.waitForEvent('filechooser');
  await chat.getByRole('button', { name: 'Прикрепить файл' }).click();
  await page.getByRole('button', { name: 'Музыка' }).click();
  const song = (name: string) => ({ name, mimeType: 'audio/wav', buffer: tone() });
  await (await chosen).setFiles([song('Полина Верес - Тёплый асфальт.wav'), song('Пригород - Электричка.wav')]);

  await expect(chat.getByRole('button', { name: 'Воспроизвести' })).toHaveCount(2);
  await chat.getByRole('button', { name: 'Воспроизвести' }).first().click();
  await expect(chat.getByText(/0:0\d \/ 1:00/)).toBeVisible();
  await chat.getByRole('button', { name: 'Назад', exact: true }).first().click();

  const bar = page.getByRole('region', { name: 'Плеер' });
  await expect(bar.getByRole('button', { name: 'Пауза' })).toBeVisible();
  const before = await bar.locator('b, .name').first().textContent();
  await bar.getByRole('button', { name: 'Открыть плеер' }).click();
  const full = page.getByRole('dialog', { name: 'Плеер' });
  await expect(full.getByRole('heading', { name: before! })).toBeVisible();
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
