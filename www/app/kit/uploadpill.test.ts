/*
 * Runs the pill against the real list of uploads, with chat 1 open at first. Texts are polled
 * because the pill is painted later than the list changes, and every upload is ended after each
 * test since the list is shared.
 */
import { afterEach, expect, test } from 'vitest';
import { endUpload, noteProgress, trackUpload, uploadJobs } from '#core/net/uploadjobs';
import { state } from '#core/state';
import { $ } from './html';
import './uploadpill';

afterEach(() => {
  for (const temp of uploadJobs.keys()) endUpload(temp);
  state.openChat = null;
});

const text = (): string | undefined => $('.upload-pill b')?.parentElement?.textContent ?? undefined;

test('the pill sums up the uploads of conversations that are not on screen', async () => {
  state.openChat = 1;
  trackUpload(1, -1, 'Здесь.jpg', 10);
  const first = trackUpload(2, -2, 'Отпуск.mp4', 10e6);
  await expect.poll(text).toBe('Отправка «Отпуск.mp4»');
  trackUpload(3, -3, 'Билеты.pdf', 10e6);
  // With equal sizes, 0.999 and 0 average 0.4995, shown as 50%. Alone, 0.999 shows as 99%, not yet
  // as finished.
  noteProgress(-2, 0.999);
  await expect.poll(text).toBe('Отправка 2 файлов50%');
  endUpload(-3);
  await expect.poll(text).toBe('Отправка «Отпуск.mp4»99%');

  $('.upload-pill [title="Отменить"]')!.click();
  expect(first.signal.aborted).toBe(true);
  state.openChat = 2;
  endUpload(-1);
  $('.upload-pill [title="Отменить"]')!.click();
  expect($('.sheet'), 'nothing is left to choose from').toBeNull();
  trackUpload(1, -1, 'Здесь.jpg', 10);
  await expect.poll(text, { timeout: 2000 }).toBe('Отправка «Здесь.jpg»');
  endUpload(-1);
  await expect.poll(text).toBeUndefined();
});
