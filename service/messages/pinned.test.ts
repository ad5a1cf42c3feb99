import { expect, test } from 'vitest';
import type { Chat, Message } from '#common/types';
import { newcomer, useService } from '../testing';

useService();

test('each topic of a forum has a pinned message of its own, until it is deleted', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Дача', is_public: false, members: [boris.me.id] });
  const general = await anna.say(id, 'Ключ у соседа');
  await anna.post(`/api/chats/${id}/forum`, { enabled: true });
  const pin = async (title: string) => {
    const topic = await anna.post<{ id: number }>(`/api/chats/${id}/topics`, { title });
    const message = await anna.say(id, title, { topic_id: topic.id });
    await anna.post(`/api/chats/${id}/pin`, { message_id: message.id });
    return { topic: topic.id, message: message.id };
  };
  await anna.post(`/api/chats/${id}/pin`, { message_id: general.id });
  const [bath, beds] = [await pin('Баня'), await pin('Грядки')];
  const pins = ({ pinned_message, topic_pins }: Chat) => [pinned_message?.id, ...(topic_pins ?? []).map((message) => message.id)];
  expect(pins(await boris.chat(id))).toEqual([general.id, bath.message, beds.message]);
  await anna.post(`/api/chats/${id}/pin`, { message_id: null, topic_id: bath.topic });
  await boris.hear<Chat>('chat', (chat) => chat.topic_pins?.length === 1 && pins(chat).join() === `${general.id},${beds.message}`);
  await anna.post('/api/messages/delete', { ids: [beds.message], for_all: true });
  await boris.hear<Chat>('chat', (chat) => chat.topic_pins?.length === 0);
  expect(pins(await boris.chat(id))).toEqual([general.id]);
});

test('an answer quotes nothing that its reader has deleted, or may not see', async () => {
  const [anna, boris, vera] = [await newcomer(), await (await newcomer()).listen(), await (await newcomer()).listen()];
  const members = [boris.me.id, vera.me.id];
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Подарок', is_public: false, members });
  const secret = await anna.say(id, 'Борису нужен самокат');
  await boris.post('/api/messages/delete', { ids: [secret.id], for_all: false });
  const answer = await anna.say(id, 'Красный!', { reply_to: secret.id });
  const quoted = async (who: typeof boris) => (await who.hear<Message>('message', (message) => message.id === answer.id)).reply_to;
  expect(await quoted(vera)).toMatchObject({ text: 'Борису нужен самокат' });
  expect(await quoted(boris)).toEqual({ id: secret.id, sender_name: anna.me.name, deleted: true });
  expect((await boris.get<Message[]>(`/api/chats/${id}/messages`)).at(-1)?.reply_to).toMatchObject({ deleted: true });
});
