import { expect, test, vi } from 'vitest';
import { bus } from '#core/bus';
import { service } from '#core/standin';
import { state } from '#core/state';
import { $, $$, h, html } from '#kit/html';
import { openVerify } from './page';

/**
 * `vi.mock` is moved above the imports, so the values it uses have to be hoisted too.
 */
const { picked, sent } = vi.hoisted(() => ({ picked: new File([], 'me.jpg'), sent: { url: '/uploads/me.jpg' } }));
vi.mock('#kit/files', () => ({ pickFiles: async () => [picked], shrinkPicture: async (file: File) => file }));
vi.mock('#core/net/upload', () => ({ upload: async () => sent }));

const toasted = (text: string) => vi.waitUntil(() => $$('.toast').some((toast) => toast.textContent === text));

test('a picture belongs to the code that is written on it; what was typed stays beside it', async () => {
  document.body.append(h(html`<div id="app"></div>`));
  state.me = { id: 1, name: 'Аня Мария Ветрова' };
  // Not awaited, because the page first needs the answer below.
  void openVerify();
  (await service.next('GET /api/verify')).answer({ status: 'none', code: 'VQ-1' });
  const first = await vi.waitUntil(() => $<HTMLInputElement>('[name="first_name"]'));
  // The first word of the name fills one field, the rest the other.
  expect([first.value, $<HTMLInputElement>('[name="last_name"]')!.value]).toEqual(['Аня', 'Мария Ветрова']);
  first.value = 'Анна';
  $('[data-act="photo"]')!.click();
  await vi.waitUntil(() => $('.verify-photo img'));
  // Adding the photo must not put the old name back.
  expect($<HTMLInputElement>('[name="first_name"]')!.value).toBe('Анна');
  $('[data-act="send"]')!.click();
  // The photo is there, so the missing date is the next complaint.
  await toasted('Укажите дату рождения');

  // The notice makes the open page ask again, and the answer brings another code.
  bus.emit('ws:notify', { kind: 'verify', status: 'rejected', reason: 'Темно' });
  (await service.next('GET /api/verify')).answer({ status: 'rejected', code: 'VQ-2', reason: 'Темно' });
  await vi.waitUntil(() => $('.verify-alert')?.textContent === 'Прошлая заявка отклонена: Темно. Исправьте и отправьте снова.');
  $('[data-act="send"]')!.click();
  // The photo showed the old code and no longer counts. The date is still missing too, so the
  // photo is checked first.
  await toasted('Сделайте фото с кодом');
});
