/*
 * Runs searches through the HTTP interface, as newly made people who write to each other and then
 * look for what they wrote. The tests cover paging, the scopes of a tag search, and which messages
 * may or may not turn up. Expected lists are in order, newest first, so they check the sorting
 * along with the hits. Later steps within a test build on the messages of earlier ones.
 */
import { expect, test } from 'vitest';
import type { Chat, FoundMessage, Message } from '#common/types';
import { newcomer, type Person, service, useService } from '../testing';

useService();

test('a search in a chat goes on behind the newest fifty', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  // The numbers 0 to 51 are written. The first page holds 51 down to 2, so going on before `Маяк
  // 2` leaves just 1 and 0. The query is in lower case to show that case doesn't matter.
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
  // `%23` is the `#`, and the capital letter must be folded before the tag is compared.
  const find = async (who: Person, query: string) =>
    who.get<{ items: FoundMessage[]; next: number | null }>(`/api/hashtags/search?tag=%23Море&${query}`);
  const texts = async (who: Person, query: string) => (await find(who, query)).items.map(({ text }) => text);
  await anna.say(own, 'Едем? #море');
  await boris.say(open, 'Шторм #МОРЕ');
  // This tag begins with the one searched for, but a search wants the whole tag, so it must not
  // appear in any list below.
  await boris.say(open, 'Не то #моренький');
  expect(await texts(anna, `scope=chat&chat_id=${own}`)).toEqual(['Едем? #море']);
  expect(await texts(anna, 'scope=chats')).toEqual(['Едем? #море']);
  // Boris is in the direct chat and owns the channel, so he finds both. Anna isn't in the channel
  // and only reaches it through the scope `channels`.
  expect(await texts(boris, 'scope=chats')).toEqual(['Шторм #МОРЕ', 'Едем? #море']);
  expect(await texts(anna, 'scope=channels')).toEqual(['Шторм #МОРЕ']);

  // Together with the message from above, the chat now has 31 hits: a full page of 30, and the
  // oldest one behind it.
  for (let n = 0; n < 30; n++) await anna.say(own, `${n} #море`);
  const { items, next } = await find(anna, 'scope=chats');
  expect([items.length, (await find(anna, `scope=chats&before=${next}`)).items.map(({ text }) => text)]).toEqual([30, ['Едем? #море']]);
});

test('what somebody hides takes no place among the hits; files, polls and emoji are found; a hit names its topic', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  // A hit is shown by its topic if it has one, else by its text, and by its type if the text is
  // empty. That is why a file without words appears as `file`.
  const find = async (query: string, more = '') =>
    (await anna.get<FoundMessage[]>(`/api/search/messages?q=${encodeURIComponent(query)}${more}`)).map(
      ({ text, type, topic }) => topic ?? (text || type),
    );
  const { id: open } = await anna.chatWith(boris);
  const { id: closed } = await anna.chatWith(vera);
  await anna.say(open, 'Ключ под ковриком');
  // Fifty newer hits would fill the whole page if the locked chat were only filtered out after the
  // limit.
  for (let n = 0; n < 50; n++) await vera.say(closed, `Ключ ${n}`);
  await anna.post('/api/chatlock/pin', { pin: '1234' });
  await anna.post('/api/chatlock/chat', { chat_id: closed, locked: true });
  expect(await find('ключ')).toEqual(['Ключ под ковриком']);
  // With `locked`, the same fifty push the older message from the open chat off the page.
  expect((await find('ключ', '&locked=1')).length).toBe(50);
  // Hiding is stronger than locking: `locked=1` doesn't bring a hidden chat back.
  await anna.post('/api/chatlock/chat', { chat_id: closed, hidden: true });
  expect(await find('ключ', '&locked=1')).toEqual(['Ключ под ковриком']);

  const sends = (type: string, media: object, more = {}) => anna.post(`/api/chats/${open}/messages`, { type, media, ...more });
  const body = { method: 'PUT', headers: { Authorization: `Bearer ${anna.token}` }, body: 'Доски' };
  const { url } = await (await fetch(`${service.url}/api/upload?name=${encodeURIComponent('Смета дачи.txt')}`, body)).json();
  await sends('file', { url });
  // The same file for a price. It must not be found by its name, or `Дорого` would stand beside
  // `file` in the answer to `смета`.
  await sends('file', { url }, { price: 5, text: 'Дорого' });
  const { id: poll } = await anna.post<Message>(`/api/chats/${open}/messages`, {
    type: 'poll',
    media: { question: 'Куда едем?', options: ['Суздаль', 'Плёс'] },
  });
  await anna.say(open, 'Урра👍🏽!');
  await anna.say(open, 'emoji');
  expect(await find('смета')).toEqual(['file']);
  // One word is from the poll's question, the other from an option, where `плес` also has to match
  // `Плёс`.
  expect([await find('едем'), await find('плес')]).toEqual([['poll'], ['poll']]);
  // A thumb with a skin tone is found by the plain one, also when a word stands beside it. The
  // word `emoji` finds only the message that really has it, not others that contain an emoji.
  expect([await find('👍'), await find('урра 👍'), await find('👎'), await find('emoji')]).toEqual([
    ['Урра👍🏽!'],
    ['Урра👍🏽!'],
    [],
    ['emoji'],
  ]);
  await anna.post('/api/messages/delete', { ids: [poll], for_all: true });
  // Deleting the message takes it out of the word index as well.
  expect(await find('плес')).toEqual([]);

  const { id: group } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Дача', is_public: false, members: [] });
  await anna.post(`/api/chats/${group}/forum`, { enabled: true });
  const topic = await anna.post<{ id: number }>(`/api/chats/${group}/topics`, { title: 'Баня' });
  await anna.post(`/api/chats/${group}/messages`, { type: 'text', text: 'Веники замочить', topic_id: topic.id });
  // The hit comes from a forum, so `find` shows the title of its topic instead of the text.
  expect(await find('веники')).toEqual(['Баня']);
});
