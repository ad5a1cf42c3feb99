/*
 * Hands chats over through the same requests that clients make, then checks who can still do what.
 * The tests cover a sold server with many kinds of helpers, a group given away, and a sold channel
 * with paid posts. Selling goes through buy, which plays both sides, and the database is read
 * directly only for ranks and roles.
 */
import { expect, test } from 'vitest';
import type { Bot } from '#common/records/bots';
import type { Overwrites, ServerChannel } from '#common/records/server';
import type { Chat, Message } from '#common/types';
import { groupOf, newcomer, PASSWORD, type Person, service, useService } from '../testing';

useService();

/** Sells a chat to the buyer. */
async function buy(id: number, seller: Person, buyer: Person): Promise<void> {
  // The answer names the talk between the two, not the chat being sold. The offer is the last
  // message there.
  const { chat_id } = await seller.post<{ chat_id: number }>(`/api/chats/${id}/ownership`, { user_id: buyer.me.id, price: 10, hours: 24 });
  const card = (await buyer.get<Message<'chat_sale'>[]>(`/api/chats/${chat_id}/messages`)).at(-1);
  // Both values are added when the card is shown to somebody, so they have to come from the
  // buyer's own view of the message.
  await buyer.post(`/api/chat-sales/${card?.media?.sale_id}/accept`, { mark: card?.media?.mark });
}

test('nobody but the buyer keeps a server that was sold, or can ruin it', async () => {
  const [seller, buyer, admin, keeper, trusted, member] = await Promise.all(Array.from({ length: 6 }, newcomer));
  const { chat } = await seller.post<{ chat: Chat }>('/api/servers', { title: 'Маяк', template: 'empty', is_public: false });
  const { id } = chat;
  // Each of them gets power in another way: the first by administrator's rights, the second by a
  // role, the third by an exception in one channel, and the last by what everybody may do. The
  // sale has to end all four.
  const everybody = [admin, keeper, trusted, member];
  await seller.post(`/api/chats/${id}/members`, { user_ids: everybody.map(({ me }) => me.id) });
  await seller.post(`/api/chats/${id}/admins/${admin.me.id}`, { admin: true, rights: { change_info: 1, add_admins: 1 }, title: 'Друг' });
  const makeRole = async (name: string, perms: object) =>
    (await seller.post<{ id: number }>(`/api/chats/${id}/roles`, { name, color: '#ff8a1f', perms })).id;
  // The first role gives power over others and must be lost with the sale. The second only allows
  // mentions, so its holder keeps it.
  const [strong, plain] = [
    await makeRole('Смотритель', { delete_messages: 1, ban_members: 1 }),
    await makeRole('Юнга', { mention_all: 1 }),
  ];
  await seller.post(`/api/chats/${id}/members/${keeper.me.id}/roles`, { role_ids: [strong, plain] });
  const channel = await seller.post<ServerChannel>(`/api/servers/${id}/channels`, { title: 'открытый' });
  const allow = { allow: ['delete_messages', 'send_messages'], deny: [] };
  const overwrites: Overwrites = { everyone: { allow: [], deny: [] }, roles: {}, users: { [trusted.me.id]: allow } };
  await seller.ask('PATCH', `/api/servers/${id}/channels/${channel.id}`, { overwrites });
  await seller.post(`/api/servers/${id}/everyone`, { perms: { kick_members: 1 } });
  const bot = await seller.post<Bot>('/api/mybots', { name: 'Сторож', username: 'watchman_bot' });
  // The bot isn't among those who try to do harm below. The check that the owner's is the only
  // rank left covers it.
  await seller.post(`/api/chats/${id}/bots`, { bot_id: bot.id, admin: true, rights: { delete_messages: 1 } });
  const said = await seller.say(id, 'Важное', { topic_id: channel.id });

  await buy(id, seller, buyer);
  const ruin: [method: string, path: string, body?: object][] = [
    ['PATCH', `/api/chats/${id}`, { title: 'Пусто' }],
    ['DELETE', `/api/topics/${channel.id}`],
    ['DELETE', `/api/chats/${id}/members/${member.me.id}`],
    ['POST', `/api/chats/${id}/admins/${member.me.id}`, { admin: true }],
    ['GET', `/api/chats/${id}/invites`],
  ];
  for (const who of [seller, ...everybody]) {
    for (const [method, path, body] of ruin) expect((await who.ask(method, path, body)).status, `${method} ${path}`).toBe(403);
    // The seller is left out because the message is the seller's own, so deleting it would prove
    // nothing about rank.
    if (who !== seller) expect(await who.post('/api/messages/delete', { ids: [said.id], for_all: true })).toMatchObject({ denied: 1 });
    // They lose their power but not their place, so writing must still work.
    await who.say(id, 'Я ещё здесь', { topic_id: channel.id });
  }
  const ranks = service.db.values<string>`SELECT role FROM members WHERE chat_id = ${id} AND role <> 'member'`;
  expect(ranks).toEqual(['owner']);
  expect(service.db.get('members', id, keeper.me.id)?.role_ids, 'what is only a badge stays').toEqual([plain]);
  // Backwards, because the order matters once the requests succeed: the member has to be made an
  // administrator before being removed.
  for (const [method, path, body] of ruin.toReversed()) expect((await buyer.ask(method, path, body)).status, `${method} ${path}`).toBe(200);
});

test('whoever is made the owner while they leave takes the chat from nobody', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id, title } = await groupOf(anna, boris);
  await anna.post(`/api/chats/${id}/ownership`, { user_id: boris.me.id, confirm: title });
  // Boris is the owner by now, so he can't simply leave. Anna has become an administrator, which
  // isn't enough to delete the group for all.
  expect((await boris.ask('DELETE', `/api/chats/${id}`, { for_all: false })).status).toBe(409);
  expect((await anna.ask('DELETE', `/api/chats/${id}`, { for_all: true })).status).toBe(403);
  // Neither refused request may have removed anybody on the way.
  expect((await anna.chat(id)).members_count).toBe(2);
  expect((await boris.ask('DELETE', `/api/chats/${id}`, { for_all: true })).status).toBe(200);
});

test('a former administrator of a paid channel pays like everybody, whoever sold it', async () => {
  const [seller, buyer, admin] = await Promise.all(Array.from({ length: 3 }, newcomer));
  const make = { type: 'channel', title: 'Свет', is_public: true, username: 'svet_channel' };
  const { id } = await seller.post<Chat>('/api/chats', make);
  await admin.post(`/api/chats/${id}/join`);
  // The rank is given before the channel gets its price, so this person reads the paid posts
  // without ever having paid.
  await seller.post(`/api/chats/${id}/admins/${admin.me.id}`, { admin: true });
  await seller.post(`/api/chats/${id}/subprice`, { price: 100 });
  await seller.say(id, 'Урок');
  // A reader who hasn't paid may get an error or a list without the post. Both count as not
  // reading.
  const reads = async (who: Person) => {
    const { body } = await who.ask<Message[]>('GET', `/api/chats/${id}/messages`);
    return Array.isArray(body) && body.some(({ text }) => text === 'Урок');
  };
  expect(await reads(admin)).toBe(true);
  await seller.post(`/api/chats/${id}/admins/${admin.me.id}`, { admin: false });
  // Losing the rank must close the posts even though this person had joined while they were free.
  expect(await reads(admin)).toBe(false);
  await buy(id, seller, buyer);
  // The sale turns it round: the former owner now has to pay, and the new one reads as owner.
  expect([await reads(seller), await reads(buyer)]).toEqual([false, true]);
  expect((await seller.ask('DELETE', '/api/me', { password: PASSWORD })).status).toBe(200);
  expect(await reads(buyer), 'what was bought stays when its seller is gone').toBe(true);
});
