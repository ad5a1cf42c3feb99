import { expect, test } from 'vitest';
import type { Chat, FoundMessage, Message } from '../../www/app/core/types';
import { newcomer, type Person, useService } from '../testing';

useService();

test('a search in a chat goes on behind the newest fifty', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  for (let n = 0; n < 52; n++) await anna.say(id, `Маяк ${n}`);
  const find = (more = '') => anna.get<Message[]>(`/api/chats/${id}/search?q=маяк${more}`);
  const newest = await find();
  expect([newest.length, (await find(`&before=${newest.at(-1)?.id}`)).map(({ text }) => text)]).toEqual([50, ['Маяк 1', 'Маяк 0']]);
});

test('a tag is found in this chat, in the own chats and in public channels, page by page', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: own } = await anna.chatWith(boris);
  const channel = { type: 'channel', title: 'Маяк', is_public: true, username: 'tagged_light', members: [] };
  const { id: open } = await boris.post<Chat>('/api/chats', channel);
  const find = async (who: Person, query: string) =>
    who.get<{ items: FoundMessage[]; next: number | null }>(`/api/hashtags/search?tag=%23Море&${query}`);
  const texts = async (who: Person, query: string) => (await find(who, query)).items.map(({ text }) => text);
  await anna.say(own, 'Едем? #море');
  await boris.say(open, 'Шторм #МОРЕ');
  await boris.say(open, 'Не то #моренький');
  expect(await texts(anna, `scope=chat&chat_id=${own}`)).toEqual(['Едем? #море']);
  expect(await texts(anna, 'scope=chats')).toEqual(['Едем? #море']);
  expect(await texts(boris, 'scope=chats')).toEqual(['Шторм #МОРЕ', 'Едем? #море']);
  expect(await texts(anna, 'scope=channels')).toEqual(['Шторм #МОРЕ']);

  for (let n = 0; n < 30; n++) await anna.say(own, `${n} #море`);
  const { items, next } = await find(anna, 'scope=chats');
  expect([items.length, (await find(anna, `scope=chats&before=${next}`)).items.map(({ text }) => text)]).toEqual([30, ['Едем? #море']]);
});
