/*
 * Taps twice on closing an open topic before the service answers, then answers the two requests
 * one by one.
 */
import { expect, test } from 'vitest';
import { service } from '#core/standin';
import { closeTopic, isTopic } from './topics';

test('of two quick taps on closing a topic the last one holds, and waits for the first', async () => {
  const topic = { id: 5, title: 'Снасти', closed: false };
  const taps = [closeTopic(topic), closeTopic(topic)];
  // The second tap starts from the wished state, closed, and so turns it back to open.
  expect(isTopic(topic, 'closed')).toBe(false);
  const first = await service.next('PATCH /api/topics/5');
  // The second request isn't open until the first is answered.
  expect([first.body, service.open]).toEqual([{ closed: true }, []]);
  first.answer({ ...topic, closed: true });
  const last = await service.next('PATCH /api/topics/5');
  expect(last.body).toEqual({ closed: false });
  last.answer(topic);
  expect(await Promise.all(taps)).toMatchObject([{ closed: true }, { closed: false }]);
});
