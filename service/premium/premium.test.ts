/*
 * Buys, gives and ends subscriptions through the API, and checks what they change for the buyer
 * and for others. Balances show whether a payment was taken, and socket events whether people were
 * told. Time isn't waited for: a helper moves the end of a subscription into the past and lets the
 * service's own timer finish it.
 */
import { expect, test } from 'vitest';
import type { PremiumInfo } from '#common/records/premium';
import type { Chat, Me, Message, UploadResult, UserProfile } from '#common/types';
import { newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

/**
 * The shortest month, so the check holds on whatever day the test runs.
 */
const MONTH = 28 * 86_400_000;
const info = (who: Person) => who.get<PremiumInfo>('/api/premium');
const buy = (who: Person, order: object) => who.ask<{ until: number }>('POST', '/api/premium/buy', order);

/** Ends a subscription as if its time were over. */
async function end(who: Person): Promise<void> {
  // Both rows have to change: the timer's listener gives up while the subscription still has time
  // left.
  service.db.run`UPDATE premium SET until = 1 WHERE user_id = ${who.me.id}`;
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'premium ends' AND key = ${String(who.me.id)}`;
  service.timers.begin();
  // The person must be listening already. The filter passes over the event of the purchase, whose
  // end lies in the future.
  await who.hear('premium', ({ until }: { until: number }) => until === 1);
}

test('a term is paid once however often it is asked for, and the next one is added to it', async () => {
  const anna = await (await newcomer()).listen();
  expect(await info(anna)).toMatchObject({ active: false, balance: 1000 });
  const [first, twin] = [await buy(anna, { plan: 'm1', key: 'a' }), await buy(anna, { plan: 'm1', key: 'a' })];
  expect(twin.body).toEqual(first.body);
  expect(await anna.hear('premium')).toEqual({ until: first.body.until });
  const { body } = await buy(anna, { plan: 'm1', key: 'b' });
  expect(body.until - first.body.until).toBeGreaterThanOrEqual(MONTH);
  // From 1000 to 602 is two payments of 199; the request with the repeated key cost nothing.
  expect(await info(anna)).toMatchObject({ active: true, until: body.until, balance: 602 });
  // The 602 left don't cover a year.
  expect((await buy(anna, { plan: 'm12', key: 'c' })).status).toBe(402);
  expect((await buy(anna, { plan: 'm2' })).status).toBe(400);
});

test('a friend gets the subscription with a message, and nobody who has blocked the giver', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const gift = { plan: 'm3', gift_to: boris.me.id, message: ' С днём рождения ' };
  await boris.post(`/api/blocks/${anna.me.id}`);
  expect((await buy(anna, gift)).status).toBe(403);
  // The refused gift must leave the giver's money alone.
  expect((await info(anna)).balance).toBe(1000);

  await boris.ask('DELETE', `/api/blocks/${anna.me.id}`);
  expect((await buy(anna, gift)).status).toBe(200);
  expect(await boris.hear<Message>('message')).toMatchObject({ type: 'gift', text: 'С днём рождения', media: { gift: 'premium' } });
  expect(await info(boris)).toMatchObject({ active: true, balance: 1000 });
  // The giver paid 499 and got no subscription, while the friend's balance stayed whole.
  expect(await info(anna)).toMatchObject({ active: false, balance: 501 });
  // The 501 left would pay for another gift of 499, so these are refused for the recipient:
  // oneself, and a user who doesn't exist.
  for (const gift_to of [anna.me.id, 10_000]) expect((await buy(anna, { ...gift, gift_to })).status).toBeGreaterThanOrEqual(400);
});

test('everybody sees the looks of a subscriber, until the subscription ends, and again with the next one', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  // Gives the two a chat in common, whose peer Boris hears about further below.
  await anna.say((await anna.chatWith(boris)).id, 'Привет');
  const headers = { Authorization: `Bearer ${anna.token}`, 'Content-Type': 'video/mp4' };
  const file = await fetch(`${service.url}/api/upload?name=avatar_video.mp4`, { method: 'PUT', body: sampleOf('video/mp4'), headers });
  const { url } = (await file.json()) as UploadResult;
  const change = (look: object) => anna.ask<Me>('PATCH', '/api/me', look);
  // The value is fine; what is missing is the subscription. The same theme is accepted after the
  // purchase.
  expect((await change({ profile_theme: 'ocean' })).status).toBe(403);
  await buy(anna, { plan: 'm1' });

  const looks = { avatar_video: url, profile_theme: 'ocean', emoji_status: '🚀' };
  for (const [look, value] of Object.entries(looks)) expect((await change({ [look]: value })).status).toBe(200);
  expect((await change({ cover_video: 'https://elsewhere.example/film.mp4' })).status).toBe(400);
  // Every object inherits this name, so a careless lookup among the themes would let it through.
  expect((await change({ profile_theme: 'constructor' })).status).toBe(400);
  await anna.post('/api/me/name-style', { style: 'neon' });
  const seen = () => boris.get<UserProfile>(`/api/users/${anna.me.id}`);
  expect(await seen()).toMatchObject({ ...looks, name_style: 'neon', premium: true });
  expect(await boris.hear('chat', ({ peer }: Chat) => peer?.name_style === 'neon')).toBeTruthy();

  await end(anna);
  const after = await seen();
  // Looks that only subscribers have are missing altogether, whereas the status is there as null.
  expect([after.premium, after.avatar_video, after.profile_theme, after.name_style, after.emoji_status]).toEqual([
    ...[undefined, undefined, undefined, undefined, null],
  ]);
  expect((await anna.get<Me>('/api/me')).premium_profile, 'it can still be taken off').toMatchObject(looks);
  // Removal works without a subscription, and the next one brings back the other looks without
  // their being set again.
  expect((await change({ avatar_video: null })).status).toBe(200);
  await buy(anna, { plan: 'm1' });
  expect(await seen()).toMatchObject({ ...looks, avatar_video: null, name_style: 'neon' });
});

test('a subscriber has more reactions, pinned chats and folders, and keeps the folders afterwards', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const message = await boris.say((await boris.chatWith(anna)).id, 'Привет');
  const react = async (emoji: string) =>
    (await anna.post<Pick<Message, 'reactions'>>(`/api/messages/${message.id}/react`, { emoji })).reactions?.map((one) => one.emoji);
  await react('👍');
  // Without a subscription a new reaction replaces the old one.
  expect(await react('🔥')).toEqual(['🔥']);

  const chats = await Promise.all(
    [1, 2, 3, 4, 5, 6].map((n) => anna.post<Chat>('/api/chats', { type: 'group', title: `${n}`, is_public: false })),
  );
  const pin = ({ id }: Chat) => anna.ask('POST', `/api/chats/${id}/pin-chat`, { pinned: true });
  for (const chat of chats.slice(0, 5)) expect((await pin(chat)).status).toBe(200);
  // Five pinned chats are the limit here, so the sixth has to wait for the subscription.
  expect((await pin(chats[5])).status).toBe(403);
  const folders = (count: number) =>
    anna.ask('PUT', '/api/me/folders', {
      folders: Array.from({ length: count }, (_, n) => ({ id: `${n}`, name: `${n}`, chats: [], types: [] })),
    });
  expect([(await folders(3)).status, (await folders(4)).status]).toEqual([200, 403]);

  await buy(anna, { plan: 'm1' });
  await react('👍');
  expect(await react('🎉')).toEqual(['🔥', '👍', '🎉']);
  // Three reactions are the most, so a fourth pushes out the oldest, 🔥.
  expect(await react('💯')).toEqual(['👍', '🎉', '💯']);
  expect((await pin(chats[5])).status).toBe(200);
  expect((await folders(5)).status).toBe(200);
  await end(anna);
  // The five folders made before the end can still be saved, but a sixth can't be added.
  expect([(await folders(5)).status, (await folders(6)).status]).toEqual([200, 403]);
});
