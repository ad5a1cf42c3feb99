/*
 * Checks blocks, silences and reports from the side of the people they concern: the status of
 * their requests, the frames they hear and the rows that remain. Where a friendship, a role or an
 * imported message is only the starting point, the tests write it straight to the database instead
 * of going through requests.
 */
import { expect, test } from 'vitest';
import type { Chat, ChatMember, FriendLists, Message, Post, ServerFrames, User } from '#common/types';
import { newcomer, type Person, service, useService } from '../testing';

useService();

/**
 * The public name is made from the id of the first member, which keeps it different from group to
 * group. `members` therefore can't be empty.
 */
const group = (owner: Person, members: Person[]): Promise<Chat> =>
  owner.post<Chat>('/api/chats', {
    type: 'group',
    title: 'Маяк',
    is_public: true,
    username: `light_${members[0].me.id}`,
    members: members.map(({ me }) => me.id),
  });

test('a block shows in the list of blocks, ends a friendship and hides who is there', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  // Waits for a frame about Anna with the wanted state, and passes over frames about others or
  // with the opposite state.
  const sees = (online: boolean) =>
    boris.hear('presence', (told: ServerFrames['presence']) => told.user_id === anna.me.id && told.online === online);
  service.db.add('friends', { asked_by: boris.me.id, user_id: anna.me.id, accepted: true });
  await anna.post(`/api/blocks/${boris.me.id}`);
  expect(await anna.get<User[]>('/api/blocks')).toEqual([expect.objectContaining({ id: boris.me.id, username: boris.me.username })]);
  expect((await boris.get<FriendLists>('/api/friends')).friends).toEqual([]);
  // Anna is still connected. The block makes her look offline to Boris and hides when she was last
  // there; lifting it shows her online again without a new connection.
  expect(await sees(false)).toMatchObject({ last_seen: null });
  await anna.ask('DELETE', `/api/blocks/${boris.me.id}`);
  await sees(true);
  expect(await anna.get('/api/blocks')).toEqual([]);
});

test('a silenced member writes nothing, leaves and comes back in vain, and hears when it is over', async () => {
  const [owner, admin, boris] = [await newcomer(), await newcomer(), await (await newcomer()).listen()];
  const { id } = await group(owner, [admin, boris]);
  service.db.run`UPDATE members SET role = 'admin' WHERE chat_id = ${id} AND user_id = ${admin.me.id}`;
  // Gives just the status, so that refused and successful attempts can be compared in the same
  // way.
  const mute = async (who: Person, whom: Person, minutes: number, reason = '') =>
    (await who.ask('POST', `/api/chats/${id}/mute/${whom.me.id}`, { minutes, reason })).status;
  const says = async () => (await boris.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Я' })).status;

  expect(await mute(boris, owner, 60)).toBe(403);
  // An admin may silence a member but not the owner, and a plain member may silence nobody here.
  expect(await mute(admin, owner, 60)).toBe(403);
  expect(await mute(admin, boris, 60, 'Шум')).toBe(200);
  const told = await boris.hear('chat', (chat: Chat) => !!chat.silenced_until);
  // One minute less than the 60 asked for leaves room for the time that passes until this check.
  expect(told.silenced_until).toBeGreaterThan(Date.now() + 59 * 60_000);
  await boris.hear('message', ({ text }: Message) => !!text?.includes('на 1 час') && text.includes('Шум'));
  expect(await says()).toBe(403);
  expect(await owner.get<ChatMember[]>(`/api/chats/${id}/members`)).toContainEqual(
    expect.objectContaining({ id: boris.me.id, muted_until: expect.any(Number) }),
  );
  // Leaving ends the membership, but the silence has to outlast it: Boris rejoins and still gets
  // 403.
  await boris.ask('DELETE', `/api/chats/${id}`);
  await boris.post(`/api/chats/${id}/join`);
  expect(await says()).toBe(403);
  // A negative number of minutes lifts the silence early, and `silenced_until` goes back to null.
  expect(await mute(admin, boris, -1)).toBe(200);
  expect(await says()).toBe(200);
  expect(await boris.chat(id)).toMatchObject({ silenced_until: null });
});

test('a report keeps how its target looked, once for each person, and only of what they can see', async () => {
  const [anna, boris, stranger] = [await newcomer(), await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  const said = await boris.say(id, 'Дёшево, только сегодня');
  // The comment has spaces around it; the rows below expect it without them.
  const report = async (who: Person, kind: string, target: number | null, reason = 'spam') =>
    (await who.ask('POST', '/api/reports', { kind, id: target, reason, comment: ' Пишет всем ' })).status;

  // The three refusals differ: 404 for a message the stranger can't see, 400 for reporting one's
  // own message, and 400 for a reason that isn't known.
  expect(await report(stranger, 'message', said.id)).toBe(404);
  expect(await report(boris, 'message', said.id)).toBe(400);
  expect(await report(anna, 'message', said.id, 'boring')).toBe(400);
  expect(await report(anna, 'message', said.id)).toBe(200);
  // A second report of the same message by the same person replaces the reason, so one row with
  // "fraud" remains. The report about Boris himself is a row of its own.
  expect(await report(anna, 'message', said.id, 'fraud')).toBe(200);
  expect(await report(anna, 'user', boris.me.id)).toBe(200);
  // The text changes after the report, and the snapshot still has to show the words that were
  // reported.
  await boris.ask('PATCH', `/api/messages/${said.id}`, { text: 'Привет' });
  expect(service.db.all`SELECT kind, about_id, reason, comment, snapshot FROM reports WHERE user_id = ${anna.me.id}`).toEqual([
    {
      kind: 'message',
      about_id: boris.me.id,
      reason: 'fraud',
      comment: 'Пишет всем',
      snapshot: expect.objectContaining({ text: said.text }),
    },
    {
      kind: 'user',
      about_id: boris.me.id,
      reason: 'spam',
      comment: 'Пишет всем',
      snapshot: expect.objectContaining({ name: boris.me.name }),
    },
  ]);
});

test('a report says whose words were passed on or brought along with a history', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await anna.chatWith(boris);
  const news = await boris.post<Chat>('/api/chats', { type: 'channel', title: 'Вести', is_public: true, username: 'report_news' });
  const post = await boris.say(news.id, 'Срочно');
  await boris.post(`/api/messages/${post.id}/forward`, { chat_ids: [id] });
  const reposted = await boris.post<Post>(`/api/messages/${post.id}/repost`, { text: '' });
  const { id: brought } = await boris.say(id, 'Старое');
  const { db } = service;
  const { id: import_id } = db.add('imports', {
    token: 'a',
    user_id: boris.me.id,
    upload: '',
    root: '',
    found: {},
    state: 'done',
    own: [],
  } as never);
  const { id: author_id } = db.add('import_authors', { import_id, key: 'v', name: 'Вера' });
  // These two fields turn an ordinary message of Boris into one that came with an import and was
  // written by "Вера".
  db.change('messages', db.get('messages', brought)!, { import_id, author_id });
  const passed = db.number`SELECT id FROM messages WHERE chat_id = ${id} AND text = 'Срочно'`;
  for (const [kind, about] of [
    ['message', passed],
    ['post', reposted.id],
    ['message', brought],
  ])
    await anna.post('/api/reports', { kind, id: about, reason: 'spam' });
  // Each report is about Boris, who passed the words on or brought them along, while `from` in the
  // snapshot names whose words they were.
  expect(db.all`SELECT about_id, snapshot FROM reports WHERE user_id = ${anna.me.id} ORDER BY id`).toMatchObject([
    { about_id: boris.me.id, snapshot: { from: 'Вести', text: 'Срочно' } },
    { about_id: boris.me.id, snapshot: { from: 'Вести' } },
    { about_id: boris.me.id, snapshot: { from: 'Вера', imported: true } },
  ]);
});
