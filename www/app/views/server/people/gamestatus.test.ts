import { beforeEach, expect, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $ } from '#kit/html';
import { freshApp, press, shown, toasted } from '#kit/testing';
import { openActivity } from './activityeditor';
import { setDetectsGames } from './gamestatus';

const AUTO = 'POST /api/me/activity/auto';

beforeEach(() => {
  freshApp('<main class="tabs"></main>');
  state.me = { id: 1, name: 'Аня' };
});

test('a game is told once, and its end too; who wants no detection tells no more', async () => {
  const setGameDetect = vi.fn();
  window.QuorvexNative = { setGameDetect };
  // Waits for the next report, answers it and returns the name that was sent; an empty name means
  // that the game has ended.
  const told = async () => {
    const request = await service.next(AUTO);
    request.answer({ activity: null });
    return request.body?.name;
  };
  window.__vqGame!('Го');
  // The same name again equals the stored game, so no second request goes out.
  window.__vqGame!('Го');
  expect(await told()).toBe('Го');
  window.__vqGame!();
  expect(await told()).toBe('');
  // No game is running here, so switching off sends nothing; at the second switch below, «Шахматы»
  // is running and an empty name is sent.
  setDetectsGames(false);
  window.__vqGame!('Шахматы');
  expect(await told()).toBe('Шахматы');
  setDetectsGames(false);
  expect(await told()).toBe('');
  // The four reports are «Го», its end, «Шахматы» and its end.
  expect([service.count(AUTO), localStorage.vq_game_detect, setGameDetect.mock.calls]).toEqual([4, '0', [[false], [false]]]);
  localStorage.removeItem('vq_game_detect');
  window.QuorvexNative = undefined;
});

test('the user’s own status follows what others are told, and nobody else’s', () => {
  bus.emit('ws:user:activity', { user_id: 2, activity: { kind: 'listen', name: 'Море' } });
  expect(state.me?.activity).toBeUndefined();
  bus.emit('ws:user:activity', { user_id: 1, activity: { kind: 'play', name: 'Го' } });
  expect(state.me?.activity?.name).toBe('Го');
});

test('a detected game is no start for one’s own status', async () => {
  void openActivity();
  (await service.next('GET /api/me/activity')).answer({ activity: { kind: 'listen', name: 'Го', auto: true } });
  const name = await shown(() => $<HTMLInputElement>('.sheet [name="name"]'));
  expect([name.value, $('.sheet [aria-checked="true"]')?.dataset.value]).toEqual(['', 'play']);
  await press('💬 Свой текст');
  // Choosing a game moves the kind from 'custom' back to 'play', as the saved body shows.
  await press('Dota 2');
  await press('Сохранить');
  const saved = await service.next('POST /api/me/activity');
  expect(saved.body).toEqual({ kind: 'play', name: 'Dota 2', hours: 0 });
  saved.answer({ error: 'Не вышло' }, 500);
  await shown(() => $('.sheet .hint.error'));
  await press('Сохранить');
  (await service.next('POST /api/me/activity')).answer({ activity: { kind: 'play', name: 'Dota 2' } });
  await toasted('Статус: 🎮 Играет в Dota 2');
});
