/*
 * Checks votes for chats and bots through the HTTP routes, and reaches into the service's database
 * where a case needs time to pass or a role to change. A test makes fresh people, lets them vote,
 * buy or choose looks, and compares the answers with the frames that a listening person hears. To
 * end a subscription or bought votes, it sets the timer's `at` to 0 and calls
 * `service.timers.begin()`. Steps build on the slots, balance and level left by earlier ones, so
 * their order matters.
 */
import { expect, test } from 'vitest';
import type { BoostStatus, MyBoost } from '#common/records/boosts';
import type { Chat } from '#common/types';
import { groupOf, newcomer, type Person, service, useService } from '../testing';

useService();

const status = (who: Person, id: number) => who.get<BoostStatus>(`/api/boosts/chat/${id}`);
const vote = (who: Person, id: number, method = 'POST') => who.ask<{ level: number }>(method, `/api/boosts/chat/${id}`);
const mine = (who: Person) => who.get<{ list: MyBoost[]; slots: number }>('/api/boosts/mine');

test('one vote is free, three are with the subscription, and one is left when it ends', async () => {
  const anna = await (await newcomer()).listen();
  const [{ id: first }, { id: second }] = [await groupOf(anna), await groupOf(anna)];
  expect(await vote(anna, first)).toMatchObject({ status: 200, body: { level: 1 } });
  expect(await anna.hear('chat', ({ level }: Chat) => level === 1)).toMatchObject({ id: first });
  // One slot and one used vote: 1 >= 1 refuses, and without the subscription the text names
  // Premium.
  expect((await vote(anna, second)).body.error).toContain('Premium');

  await anna.post('/api/premium/buy', { plan: 'm1' });
  // The second vote is sent twice, as after a lost answer.
  for (const key of ['a', 'b', 'b']) expect((await anna.ask('POST', `/api/boosts/chat/${second}`, { key })).status).toBe(200);
  // The repeated key 'b' counted once, so 1 + 2 = 3 slots are taken. The refusal now has the other
  // text, because Premium is already there.
  expect((await vote(anna, second)).body.error).not.toContain('Premium');
  // Two votes reach only the first threshold of `LEVELS`, 1, so the level is 1 and the next one
  // needs 5.
  expect(await status(anna, second)).toMatchObject({ votes: 2, my_votes: 2, used: 3, slots: 3, level: 1, prev: 1, next: 5 });
  expect(await mine(anna)).toMatchObject({
    slots: 3,
    list: [
      { id: first, votes: 1 },
      { id: second, votes: 2 },
    ],
  });

  // Both rows must change: the term has to lie in the past, and the timer has to be due when the
  // timers begin.
  service.db.run`UPDATE premium SET until = 1`;
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'premium ends'`;
  service.timers.begin();
  await anna.hear('premium', ({ until }: { until: number }) => until === 1);
  // The oldest free vote stays, which is the one for the first group. Both votes for the second
  // are gone, hence the 404 below.
  expect(await mine(anna)).toMatchObject({ slots: 1, list: [{ id: first }] });
  expect((await vote(anna, second, 'DELETE')).status).toBe(404);
  await anna.ask('DELETE', `/api/chats/${first}`, { for_all: true });
  expect((await vote(anna, second)).status, 'a chat that is gone gives its votes back').toBe(200);
});

test('bought votes are paid once, raise the level for a time, and bring looks that everybody sees', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id } = await groupOf(anna, boris);
  const look = (who: Person, value: object) => who.ask('POST', `/api/chats/${id}/look`, value);
  expect((await look(anna, { frame: 'frame_gold' })).status).toBe(403);

  const buy = (votes: number, key: string) => boris.ask<{ level: number }>('POST', `/api/boosts/chat/${id}/buy`, { count: votes, key });
  // The same key is sent twice. 30 votes reach the thresholds 1, 5, 15 and 30, which makes level
  // 4, and a second purchase would show in the balance below.
  for (const _ of [1, 2]) expect((await buy(30, 'a')).body).toEqual({ level: 4 });
  expect(await boris.get('/api/wallet')).toMatchObject({ balance: 880 });
  expect((await buy(1000, 'b')).status).toBe(402);
  expect((await buy(0, 'c')).status).toBe(400);
  expect(await status(boris, id)).toMatchObject({ my_votes: 30, my_paid: 30, used: 0 });
  expect((await mine(boris)).list).toMatchObject([{ id, votes: 30, bought: true, until: expect.any(Number) }]);
  // Taking back looks only for votes that weren't bought, and Boris has none.
  expect((await vote(boris, id, 'DELETE')).status, 'bought votes stay').toBe(404);

  // The level is enough for a frame, but Boris has no right to change the group. Anna has the
  // right, but level 4 is too low for a wallpaper.
  expect((await look(boris, { frame: 'frame_gold' })).status).toBe(403);
  expect((await look(anna, { wallpaper: 'ocean' })).status).toBe(403);
  expect((await look(anna, { frame: 'red;background:url(//evil.example)' })).status).toBe(400);
  expect((await look(anna, { frame: 'frame_gold' })).status).toBe(200);
  expect(await boris.hear('chat', ({ frame }: Chat) => !!frame)).toMatchObject({ id, frame: 'frame_gold' });

  const staff = (is_admin: boolean) => service.db.run`UPDATE users SET is_admin = ${is_admin} WHERE id = ${anna.me.id}`;
  staff(true);
  expect((await look(anna, { wallpaper: 'ocean' })).status).toBe(200);
  staff(false);
  // The level allows this frame by itself. The staff's mark stays because the wallpaper is still
  // set, so the wallpaper keeps showing below its level.
  await look(anna, { frame: 'frame_ice' });
  expect(await boris.chat(id), 'a gift of the staff outlives another choice').toMatchObject({ frame: 'frame_ice', wallpaper: 'ocean' });
  // Without the staff's mark the frame depends on votes again, so it can vanish when they end.
  service.db.run`UPDATE chats SET look_given = NULL, frame = 'frame_gold' WHERE id = ${id}`;

  // Frames heard earlier are dropped, so that the match below comes from the end of the votes.
  boris.frames.length = 0;
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'votes end'`;
  service.timers.begin();
  expect(await boris.hear('chat', ({ level }: Chat) => level === 0)).toMatchObject({ id, frame: null });
  // No look is sent again: the frame stayed in the chat's row, hidden at level 0, and returns with
  // level 4.
  await buy(30, 'd');
  expect(await boris.chat(id)).toMatchObject({ level: 4, frame: 'frame_gold' });
});

test('a bot of level three wears the frame that its owner has chosen', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  // The seed gives this bot 17 votes from outside and one from a person. 18 votes pass 1, 5 and
  // 15, which is level 3.
  const id = service.db.number`SELECT id FROM users WHERE username = 'cricket_bot'`;
  const look = (who: Person) => who.ask('POST', `/api/bots/${id}/look`, { frame: 'frame_ice' });
  expect((await look(anna)).status).toBe(403);
  service.db.run`UPDATE users SET owner_id = ${anna.me.id} WHERE id = ${id}`;
  expect((await look(anna)).status).toBe(200);
  expect(await boris.get(`/api/users/${id}`)).toMatchObject({ frame: 'frame_ice', bot_level: 3 });
  service.db.run`UPDATE users SET gone = 1 WHERE id = ${id}`;
  expect((await boris.ask('POST', `/api/boosts/bot/${id}/buy`, { count: 1 })).status, 'nobody sees votes for a deleted bot').toBe(404);
});
