/*
 * Checks the privacy rules at two levels: directly through `allows`, and through requests and live
 * frames, where a hidden thing must not come out by another way. Each test makes its own people,
 * changes somebody's settings with `choose` and then looks through the eyes of others. The steps
 * within a test build on each other, since settings, friendships and messages stay in force until
 * a later step changes them.
 */
import { expect, test } from 'vitest';
import type { MyBoost } from '#common/records/boosts';
import type { ServerMembers } from '#common/records/server';
import type { Audience, Chat, Me, Message, PrivacyRule, PrivacySettings, User } from '#common/types';
import { newcomer, type Person, service, useService } from '../testing';
import { allows } from './privacy';

useService();

/**
 * Gives back the whole answer with its status, so that refused settings can be tested too.
 */
const choose = (who: Person, privacy: PrivacySettings | object) => who.ask<Me>('PATCH', '/api/me', { privacy });

/**
 * The second request goes the opposite way and so accepts the first.
 */
const befriend = async (one: Person, other: Person) => {
  await one.post(`/api/friends/${other.me.id}`);
  await other.post(`/api/friends/${one.me.id}`);
};

test('who passes a rule: audiences, exceptions, blocks and a closed profile', async () => {
  const [owner, friend, contact, stranger] = [await newcomer(), await newcomer(), await newcomer(), await newcomer()];
  await befriend(owner, friend);
  await owner.post('/api/contacts', { user_id: contact.me.id, name: 'Знакомый' });
  // Reads the row anew at each call, because `choose` changes it in between. The results stand in
  // the order friend, contact, stranger.
  const passes = (rule: PrivacyRule) => {
    const row = service.db.get('users', owner.me.id)!;
    return [friend, contact, stranger].map(({ me }) => allows(service, row, me.id, rule));
  };

  // Nothing has been chosen yet, so these are the defaults: music is for everybody, the birthday
  // for friends.
  expect([passes('music'), passes('birthday')]).toEqual([
    [true, true, true],
    [true, false, false],
  ]);
  // The friend passes under 'contacts' without being in the owner's contacts: that audience
  // includes friends.
  const cases: [Audience, boolean[]][] = [
    ['all', [true, true, true]],
    ['contacts', [true, true, false]],
    ['friends', [true, false, false]],
    ['nobody', [false, false, false]],
  ];
  for (const [audience, expected] of cases) {
    expect((await choose(owner, { music: audience })).body.privacy).toMatchObject({ music: audience });
    expect([audience, passes('music')]).toEqual([audience, expected]);
  }

  // The exceptions hold against "nobody" and "everybody" alike, and one rule leaves the others alone.
  await choose(owner, { exc: { music: { allow: [stranger.me.id], deny: [friend.me.id] } } });
  // The loop has left music at 'nobody', so the stranger gets in by the exception alone.
  expect(passes('music')).toEqual([false, false, true]);
  await choose(owner, { music: 'all' });
  expect([passes('music'), passes('gifts')]).toEqual([
    [false, true, true],
    [true, true, true],
  ]);
  expect(await owner.get('/api/me/privacy/exceptions')).toMatchObject({
    music: { allow: [{ id: stranger.me.id }], deny: [{ id: friend.me.id }] },
  });

  // Closing narrows gifts to friends even though their own rule still says everybody. Calls aren't
  // among the rules that closing touches.
  await choose(owner, { closed: true });
  expect([passes('gifts'), passes('calls')]).toEqual([
    [true, false, false],
    [true, true, true],
  ]);
  // Calls are open to everybody here, and a block still wins, even over friendship.
  await owner.post(`/api/blocks/${friend.me.id}`);
  expect(passes('calls')).toEqual([false, true, true]);

  // In turn: an unknown audience, an unknown rule, a list that is a string, and a switch that
  // isn't a boolean.
  for (const wrong of [{ music: 'enemies' }, { height: 'all' }, { exc: { music: { allow: 'all' } } }, { closed: 1 }])
    expect([wrong, (await choose(owner, wrong)).status]).toEqual([wrong, 400]);
});

test('pictures, the time of the last visit and forwards: others see what they may, at once', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  await anna.listen();
  const { id } = await anna.chatWith(boris);
  // Written straight into the table, without a request that would announce it.
  service.db.run`UPDATE users SET avatar = '/uploads/face.jpg' WHERE id = ${anna.me.id}`;
  const seen = () => boris.get<User>(`/api/users/${anna.me.id}`);
  expect(await seen()).toMatchObject({ avatar: '/uploads/face.jpg', online: true });

  // Boris isn't a friend, so both rules shut him out. The frames below reach him without his
  // asking for anything.
  await choose(anna, { avatar: 'nobody', last_seen: 'friends' });
  expect(await boris.hear('presence', ({ online }: { online: boolean }) => !online)).toMatchObject({ last_seen: null });
  expect(await boris.hear('chat', ({ peer }: Chat) => !!peer && !peer.avatar)).toMatchObject({ id });
  expect(await seen()).toMatchObject({ avatar: null, online: false, last_seen: null });
  const said = await anna.say(id, 'Привет');
  // One message has two forms: the sender's own copy keeps the picture, and the frame for the
  // other reader lacks it.
  expect([said.sender?.avatar, (await boris.hear<Message>('message')).sender?.avatar]).toEqual(['/uploads/face.jpg', null]);

  const forward = async () => {
    // A chat with himself serves as the target of the forward.
    const { id: notes } = await boris.chatWith(boris);
    const [copy] = await boris.post<Message[]>(`/api/messages/${said.id}/forward`, { chat_ids: [notes] });
    return copy.forward_from;
  };
  expect(await forward()).toEqual({ name: anna.me.name, id: anna.me.id });
  await choose(anna, { forwards: 'nobody' });
  // The name stays, but without the id nothing leads to the profile.
  expect(await forward()).toEqual({ name: anna.me.name });
});

test('whoever takes no messages gets none, but for answers to their own', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id } = await anna.chatWith(boris);
  // Written before the rule is set, so it must not count later as an invitation to answer.
  await anna.say(id, 'Было давно');
  const write = async () => (await boris.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Можно?' })).status;
  const told = (restricted: boolean) => boris.hear('chat', (chat: Chat) => chat.write_restricted === restricted);
  expect(await write()).toBe(200);
  await choose(anna, { messages: 'nobody' });
  await told(true);
  expect([await write(), (await boris.chat(id)).write_restricted]).toEqual([403, true]);

  // This one is newer than the rule and therefore opens the chat to an answer.
  await anna.say(id, 'Ещё продаёте диван?');
  await told(false);
  expect(await write()).toBe(200);
  // Changing exceptions doesn't renew the time of the rule, so Anna's last message is still newer
  // than it. The refusal comes from the deny list, which is checked before that message.
  await choose(anna, { exc: { messages: { allow: [], deny: [boris.me.id] } } });
  await told(true);
  expect(await write()).toBe(403);
});

test('nobody is put into a group whose owner they keep out', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  await choose(boris, { groups: 'friends' });
  const members = [boris.me.id, vera.me.id];
  const group = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Поход', is_public: false, members });
  // The owner and Vera. Creating a group leaves out whoever can't be added, whereas adding that
  // person alone is refused with 403.
  expect(group.members_count).toBe(2);
  const add = async () => (await anna.ask('POST', `/api/chats/${group.id}/members`, { user_ids: [boris.me.id] })).status;
  expect(await add()).toBe(403);
  await befriend(anna, boris);
  expect(await add()).toBe(200);
});

test('what somebody hides shows on no way round either', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const { db } = service;
  db.change('users', db.get('users', anna.me.id)!, { avatar: '/uploads/face.jpg', cover_video: '/uploads/cover.webm' });
  await anna.post('/api/premium/buy', { plan: 'm1', key: 'a' });
  await choose(anna, { avatar: 'nobody', last_seen: 'nobody', closed: true });

  const { id } = await boris.post<Chat>('/api/chats', { type: 'group', title: 'Двор', is_public: false, members: [anna.me.id] });
  // Both are connected, but Anna hides her last visit, so only Boris is counted.
  expect((await boris.chat(id)).online_count).toBe(1);
  const card = { type: 'contact', media: { user_id: anna.me.id } };
  const shown = (who: Person) => who.get<Message<'contact'>[]>(`/api/chats/${id}/messages`).then((list) => list.at(-1)?.media);
  await boris.post(`/api/chats/${id}/messages`, card);
  // The card is filled in for each reader: its subject sees her own picture, the other doesn't.
  expect([(await shown(boris))?.avatar, (await shown(anna))?.avatar]).toEqual([undefined, '/uploads/face.jpg']);
  // The subscription still shows, so the absent cover below can't be put down to its loss.
  expect(await boris.get<User>(`/api/users/${anna.me.id}`)).toMatchObject({ premium: true });
  expect((await boris.get<{ cover_video?: string }>(`/api/users/${anna.me.id}`)).cover_video).toBeUndefined();

  const { chat: server } = await boris.post<{ chat: Chat }>('/api/servers', { title: 'Порт', is_public: false, template: 'empty' });
  // Makes Anna a member directly in the table, without any invitation or consent.
  service.db.put('members', { chat_id: server.id, user_id: anna.me.id, role: 'member', read: 0 });
  const { groups } = await boris.get<ServerMembers>(`/api/servers/${server.id}/members`);
  expect(groups.flatMap(({ members }) => members).find((one) => one.id === anna.me.id)).toMatchObject({ online: false });

  await anna.post(`/api/boosts/chat/${id}`, { key: 'b' });
  // She leaves before the title changes. Her list of boosts must then show neither the old title
  // nor the new one.
  expect((await anna.ask('DELETE', `/api/chats/${id}`, {})).status).toBe(200);
  await boris.ask('PATCH', `/api/chats/${id}`, { title: 'Новое имя' });
  expect((await anna.get<{ list: MyBoost[] }>('/api/boosts/mine')).list).toMatchObject([{ id, title: 'Закрытый чат' }]);
});
