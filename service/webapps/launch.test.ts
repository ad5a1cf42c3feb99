/*
 * Signs launch data for one bot, recomputes the signature independently from the token, and then
 * reads the data back. The same data must fail for another bot, after any change and once they are
 * too old.
 */
import { createHmac } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import type { Bot } from '../../www/app/views/bots/types';
import { newcomer, service, useService } from '../testing';
import { launchData, visitorOf } from './launch';

useService();
afterEach(() => void vi.useRealTimers());

test('a bot knows by its token who has opened its page', async () => {
  const anna = await newcomer();
  const made = (username: string) => anna.post<Bot>('/api/mybots', { name: 'Афиша', username });
  const [poster, other] = [await made('poster_bot'), await made('other_bot')];
  const rowOf = ({ id }: Bot) => service.db.get('users', id)!;
  const person = service.db.get('users', anna.me.id)!;
  // The "=" and "&" in the value show that it survives the encoding; the empty start_param must
  // vanish from the result.
  const data = launchData(service, rowOf(poster), person, { query_id: 'q=1&x', start_param: '' });

  // As bots' libraries do it, in any language.
  const fields = new URLSearchParams(data);
  const { hash, ...rest } = Object.fromEntries(fields);
  const lines = Object.keys(rest)
    .sort()
    .map((name) => `${name}=${rest[name]}`);
  // The constant is the key and the token the message; swapping them gives another signature.
  const key = createHmac('sha256', 'WebAppData').update(poster.token).digest();
  expect(hash).toBe(createHmac('sha256', key).update(lines.join('\n')).digest('hex'));
  expect(rest).toEqual({ query_id: 'q=1&x', user: expect.any(String), auth_date: expect.stringMatching(/^\d{10}$/) });

  expect(visitorOf(service, rowOf(poster), data)).toMatchObject({ id: anna.me.id, username: anna.me.username });
  expect(visitorOf(service, rowOf(other), data)).toBeUndefined();
  // No data, empty data, a later time, another person and an added field.
  for (const forged of [undefined, '', data.replace('auth_date=1', 'auth_date=2'), data.replace(String(anna.me.id), '1'), `${data}&more=1`])
    expect(visitorOf(service, rowOf(poster), forged)).toBeUndefined();
  // 25 hours is one more than the 86400 seconds allowed. Only Date is faked, so real timers keep
  // running.
  vi.useFakeTimers({ now: Date.now() + 25 * 3_600_000, toFake: ['Date'] });
  expect(visitorOf(service, rowOf(poster), data)).toBeUndefined();
});
