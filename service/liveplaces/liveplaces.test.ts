/*
 * Follows live locations through the service's own requests while a second person listens for the
 * edits. The first test covers sharing, moving, forwarding, stopping and expiry; the second checks
 * that a block ends running locations and a call at once. An ended location is recognised by
 * status 410 on the next move.
 */
import { expect, test } from 'vitest';
import type { LocationMedia, Message } from '#common/types';
import { groupOf, newcomer, service, useService } from '../testing';

useService();

test('a live place moves for as long as it runs, by the hand of whoever shares it', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id: chat } = await anna.chatWith(boris);
  // Returns the whole answer with its status, since some of these attempts are meant to be
  // refused.
  const share = (more: object) =>
    anna.ask<Message<'location'>>('POST', `/api/chats/${chat}/messages`, { type: 'location', media: { lat: 59.9, lng: 30.3, ...more } });
  const running = async () => (await anna.get<{ list: { id: number }[] }>('/api/me/live-locations')).list.map(({ id }) => id);

  // 5 isn't one of the allowed periods, so nothing is posted.
  expect((await share({ live_period: 5 })).status).toBe(400);
  const { id, media } = (await share({ live_period: 900, accuracy: 14.6 })).body;
  // The accuracy of 14.6 is rounded to 15 before it is stored.
  expect(media).toMatchObject({ live: true, period: 900, accuracy: 15 });
  expect(await running()).toEqual([id]);

  const step = { lat: 59.91, lng: 30.31, accuracy: 8 };
  // Boris can read the message but hasn't sent it, so he gets 403 even with a valid point.
  expect((await boris.ask('POST', `/api/messages/${id}/location`, step)).status).toBe(403);
  expect((await anna.ask('POST', `/api/messages/${id}/location`, { lat: 200, lng: 0 })).status).toBe(400);
  await anna.post(`/api/messages/${id}/location`, step);
  // The point and its accuracy are new, while `until` is still the one from the sharing: a move
  // doesn't buy more time.
  expect((await boris.hear<Message>('message_edit')).media).toMatchObject({ ...step, until: media?.until });

  const [copy] = await boris.post<Message<'location'>[]>(`/api/messages/${id}/forward`, { chat_ids: [chat] });
  expect(copy.media, 'a copy stays where it is').toEqual(step);

  await anna.post(`/api/messages/${id}/location/stop`);
  expect((await boris.hear<Message>('message_edit')).media).toMatchObject({ stopped: true });
  expect((await anna.ask('POST', `/api/messages/${id}/location`, step)).status).toBe(410);
  const later = (await share({ live_period: 900 })).body.id as number;
  // Puts the end one millisecond into the past instead of waiting out the shortest period of 15
  // minutes.
  service.db.run`UPDATE live_places SET until = ${Date.now() - 1} WHERE message_id = ${later}`;
  expect((await anna.ask('POST', `/api/messages/${later}/location`, step)).status).toBe(410);
  // The stopped location has lost its row, and the expired one is dropped when the list is read.
  expect(await running()).toEqual([]);
  expect((await share({})).body.media as LocationMedia).not.toHaveProperty('live');
});

test('a block ends at once what goes on between the two', async () => {
  // Both have to listen: Anna waits for the accepted call, Boris for the edit and the end of the
  // call.
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const { id: chat } = await anna.chatWith(boris);
  const place = { type: 'location', media: { lat: 59.9, lng: 30.3, live_period: 900 } };
  const { id } = await anna.post<Message>(`/api/chats/${chat}/messages`, place);
  anna.send('call:start', { call_id: 'a', to: boris.me.id });
  await boris.hear('call:incoming');
  boris.send('call:accept', { call_id: 'a' });
  await anna.hear('call:accepted');
  // The group gives the two a second common chat, so the block has to reach further than their
  // private one.
  const common = await groupOf(anna, boris);
  const inGroup = await anna.post<Message>(`/api/chats/${common.id}/messages`, place);
  await anna.post(`/api/blocks/${boris.me.id}`);
  expect((await anna.ask('POST', `/api/messages/${inGroup.id}/location`, { lat: 60, lng: 30 })).status, 'in a group of both').toBe(410);
  // Boris learns of the stop through the usual edit of the message, which he still receives
  // although he has just been blocked.
  expect(await boris.hear<Message>('message_edit')).toMatchObject({ id, media: { stopped: true } });
  expect(await boris.hear('call:end')).toMatchObject({ call_id: 'a' });
  expect((await anna.ask('POST', `/api/messages/${id}/location`, { lat: 60, lng: 30 })).status).toBe(410);
});
