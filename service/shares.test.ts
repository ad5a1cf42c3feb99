/*
 * Checks that a member who sends without pause is stopped before others or the disk suffer. flood
 * repeats a request until it is refused with 429, and the test then measures what got through:
 * reaction frames to another member, and growth of the database.
 */
import { expect, test } from 'vitest';
import type { Message } from '#common/types';
import { groupOf, newcomer, type Person, service, useService } from './testing';

useService();

/** Sends requests as fast as possible until one is refused for being too many. Returns how many were accepted. */
async function flood(who: Person, request: (at: number) => ReturnType<Person['ask']>): Promise<number> {
  // The bound keeps a missing limit from looping forever: after 2000 accepted requests the helper
  // throws.
  for (let at = 0; at < 2000; at++) {
    const { status, body } = await request(at);
    if (status === 429) {
      expect(body).toMatchObject({ code: 'too_fast', retry_at: expect.any(Number) });
      return at;
    }
    expect(status).toBe(200);
  }
  throw new Error(`${who.me.username} is never stopped`);
}

test('nobody floods others with notices or the disk with data, whatever they send, and the others go on', async () => {
  const [anna, boris, vera] = [await newcomer(), await (await newcomer()).listen(), await newcomer()];
  const chat = await groupOf(anna, boris, vera);
  const { id } = await boris.say(chat.id, 'Кто едет?');

  const emoji = ['👍', '❤️'];
  // The emoji alternate, so that each request really changes the reaction.
  const went = await flood(anna, (at) => anna.ask('POST', `/api/messages/${id}/react`, { emoji: emoji[at % 2] }));
  // The limit mustn't get in the way of ordinary use either.
  expect(went).toBeGreaterThanOrEqual(40);
  expect(boris.frames.filter(({ t }) => t === 'reactions').length).toBeLessThanOrEqual(100);
  // Other members can write, and the flooder can still write to themselves.
  await vera.say(chat.id, 'Я еду');
  await boris.hear<Message>('message', ({ text }) => text === 'Я еду');

  // Size of the whole database in bytes, indexes included.
  const size = () => service.db.number`SELECT page_count * page_size FROM pragma_page_count, pragma_page_size`;
  const before = size();
  const notes = await anna.chatWith(anna);
  await flood(anna, (at) => anna.ask('POST', `/api/chats/${notes.id}/messages`, { type: 'text', text: `${at} ${'я'.repeat(3900)}` }));
  // 3900 Cyrillic letters take about 7.8 KB in UTF-8, so 8 MiB leaves room for roughly a thousand
  // such messages.
  expect(size() - before).toBeLessThan(8 << 20);
});
