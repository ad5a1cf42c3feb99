/*
 * Tests the limits on flooding groups, the separate pace of gathered messages, and the cap on
 * accounts for one address. The first test saves small limits of its own, while the others read
 * the current settings and scale their loops to them.
 */
import { expect, test } from 'vitest';
import type { Chat } from '#common/types';
import { roleFields } from '../duty/roles';
import { setting } from '../duty/settings';
import { groupOf, newcomer, service, useService } from '../testing';

useService();

test('whoever floods a group falls silent, then is out; its owner and the staff may write as fast as they like', async () => {
  const [ilya, anna, boris] = [await newcomer(), await newcomer(), await newcomer()];
  service.db.change('users', service.db.get('users', ilya.me.id)!, roleFields('admin'));
  const safety = { captcha_enabled: 0, reg_per_ip: 5, spam_burst: 3, spam_repeat: 100, spam_ban_strikes: 2 };
  for (const wrong of [{ spam_burst: 0 }, { spam_ban_strikes: 0 }])
    expect((await ilya.ask('POST', '/api/admin/security', { ...safety, ...wrong })).status).toBe(400);
  await ilya.post('/api/admin/security', safety);

  const group = async (title: string) => {
    const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title, is_public: true, username: `flood_${title}` });
    await boris.post(`/api/chats/${id}/join`);
    return id;
  };
  // Sends one message after another, so that each is counted before the next.
  const flood = async (who: typeof anna, id: number) => {
    const answers: number[] = [];
    for (let i = 0; i < 4; i++) answers.push((await who.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: `${i}` })).status);
    return answers;
  };
  const [first, second] = [await group('one'), await group('two')];
  expect(await flood(anna, first)).toEqual([200, 200, 200, 200]);
  // With `spam_burst` at 3, the third message still goes through but brings the first strike, so
  // the fourth meets the silence.
  expect(await flood(boris, first)).toEqual([200, 200, 200, 403]);
  // The silence holds in the first group only, hence a second one. Counting started afresh after
  // the strike; the third message here brings strike two, which is a ban, and the ended session
  // answers 401.
  expect(await flood(boris, second)).toEqual([200, 200, 200, 401]);
});

test('many messages that are forwarded or have waited for the connection are no flooding, and have a pace of their own', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const burst = setting(service, 'spam_burst');
  const { id } = await groupOf(anna, boris, vera);
  const notes = await boris.chatWith(boris);
  const ids: number[] = [];
  // Written to his own notes, because the flood limit applies only to groups.
  for (let at = 0; at < burst * 3; at++) ids.push((await boris.say(notes.id, `${at}`)).id as number);
  await boris.post('/api/messages/forward', { ids, chat_ids: [id] });
  // A typed message still passes, as the forwarded ones weren't counted towards flooding.
  await boris.say(id, 'Вот, нашёл');

  const send = (at: number) => vera.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: `${at}`, waited: true });
  // Each message takes 1/burst of a unit, so these use about four of the five units.
  for (let at = 0; at < burst * 4; at++) expect((await send(at)).status).toBe(200);
  let refused = await send(0);
  // About one unit is left, plus what refills at a tenth of a unit per second, so two more units'
  // worth of tries should run it out.
  for (let at = 1; at < burst * 2 && refused.status === 200; at++) refused = await send(at);
  expect(refused).toMatchObject({ status: 429, body: { code: 'too_fast' } });
  await vera.say(id, 'Я снова на связи');
});

test('accounts count for the address where they were made, also those that nobody has used yet', async () => {
  const most = setting(service, 'reg_per_ip');
  for (let i = 0; i < most; i++) await newcomer();
  const ip = '203.0.113.9';
  const join = () => service.events.tell('signing up', { address: ip, body: {} });
  join();
  // Moves the existing accounts to this address, which brings the count to the limit; the first
  // `join` passed because none was there.
  service.db.run`UPDATE addresses SET ip = ${ip}`;
  expect(join).toThrow('слишком много аккаунтов');
});
