import { afterEach, expect, test } from 'vitest';
import { state } from '#core/state';
import { done, jobs, progress, track } from '#core/uploads';
import { $ } from './html';
import './uploadpill';

afterEach(() => {
  for (const temp of jobs.keys()) done(temp);
  state.openChat = null;
});

const text = (): string | undefined => $('.upload-pill b')?.parentElement?.textContent ?? undefined;

test('the pill sums up the uploads of conversations that are not on screen', async () => {
  state.openChat = 1;
  track(1, -1, 'Здесь.jpg', 10);
  const first = track(2, -2, 'Отпуск.mp4', 10e6);
  await expect.poll(text).toBe('Отправка «Отпуск.mp4»0%');
  track(3, -3, 'Билеты.pdf', 10e6);
  progress(-2, 0.999);
  await expect.poll(text).toBe('Отправка 2 файлов50%');
  done(-3);
  await expect.poll(text).toBe('Отправка «Отпуск.mp4»99%');

  $('.upload-pill [title="Отменить"]')!.click();
  expect(first.signal.aborted).toBe(true);
  state.openChat = 2;
  done(-1);
  $('.upload-pill [title="Отменить"]')!.click();
  expect($('.sheet'), 'nothing is left to choose from').toBeNull();
  track(1, -1, 'Здесь.jpg', 10);
  await expect.poll(text, { timeout: 2000 }).toBe('Отправка «Здесь.jpg»0%');
  done(-1);
  await expect.poll(text).toBeUndefined();
});
