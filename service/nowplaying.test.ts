/*
 * Checks that the now-playing route accepts a title, takes an empty body as silence, and refuses a
 * title that isn't text.
 */
import { expect, test } from 'vitest';
import { newcomer, useService } from './testing';

useService();

test('what somebody listens to is taken, taken back, and checked', async () => {
  const anna = await newcomer();
  const tell = async (body: object) => (await anna.ask('POST', '/api/me/now-playing', body)).status;
  expect(await tell({ title: 'Орбита', artist: '', track_id: null })).toBe(200);
  expect(await tell({})).toBe(200);
  expect(await tell({ title: ['Орбита'] })).toBe(400);
});
