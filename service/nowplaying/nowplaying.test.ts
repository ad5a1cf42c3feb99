/*
 * Checks what the now-playing route accepts, and that each device of a person can end just its own
 * playing.
 */
import { expect, test } from 'vitest';
import type { UserMusic } from '#common/types';
import { openSession } from '../auth/sessions';
import { newcomer, Person, service, useService } from '../testing';

useService();

test('what somebody listens to is taken, taken back, and checked', async () => {
  const anna = await newcomer();
  const tell = async (body: object) => (await anna.ask('POST', '/api/me/now-playing', body)).status;
  expect(await tell({ title: 'Орбита', artist: '', track_id: null })).toBe(200);
  expect(await tell({})).toBe(200);
  expect(await tell({ title: ['Орбита'] })).toBe(400);
});

test('a device speaks for itself alone, and falls silent when it goes', async () => {
  const phone = await (await newcomer()).listen();
  // A second session of the same user, so two devices share one `now_playing` row.
  const laptop = new Person(phone.me, openSession(service.db, phone.me.id, 'Ноутбук'));
  const playing = async () => (await phone.get<UserMusic>(`/api/users/${phone.me.id}/music`)).now_playing?.title;
  await laptop.listen();
  await laptop.post('/api/me/now-playing', { title: 'Орбита', artist: '' });
  // Without a title this means silence, but the row belongs to the laptop's session and stays.
  await phone.post('/api/me/now-playing');
  expect(await playing()).toBe('Орбита');
  // The phone is still online, so the title goes away only once the laptop's row is deleted. That
  // happens some time after it leaves, hence the polling.
  laptop.leave();
  await expect.poll(playing, { timeout: 10_000 }).toBe(undefined);
});
