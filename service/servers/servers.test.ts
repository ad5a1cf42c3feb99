/*
 * Tests servers and group chats from the outside: people made by newcomer send HTTP requests and
 * socket frames to a running service, and statuses, answers and frames are compared. Many server
 * tests start from makeServer, which gives one person of each standing and a channel that some of
 * them can't see; the others build a small chat of their own. Where time matters, a test changes
 * rows and timers in the database and starts the timers again instead of waiting. hear takes the
 * frame it finds out of the person's frames, so what is left there can be counted afterwards.
 */
import { expect, test } from 'vitest';
import type { Bot } from '#common/records/bots';
import type { ChatInvites, InvitePreview } from '#common/records/invites';
import type { AuditEntry, Overwrites, PermsCheck, ServerChannel, ServerData, ServerEvent, ServerMembers } from '#common/records/server';
import type { ChatStats } from '#common/records/stats';
import type { Chat, ChatMember, Message, ServerFrames, Topic, UploadResult, User } from '#common/types';
import { roomsOf } from '../calls/rooms';
import { post } from '../messages/posting';
import { groupOf, newcomer, type Person, service, useService } from '../testing';

useService();

/**
 * The id under which the general topic shows up in topic lists, in muted_topics and in paths such
 * as /topics/0/read. Messages sent without a topic_id belong to it.
 */
const GENERAL = 0;
/**
 * An overwrite that decides nothing, so the answer comes from the layers around it.
 */
const none = { allow: [], deny: [] };

/** A public server with a public and a hidden channel, and one person of each rank. */
async function makeServer() {
  // Promise.all keeps the order of the six, whichever is made first, so the names go by position.
  const [owner, admin, keeper, member, former, stranger] = await Promise.all(Array.from({ length: 6 }, newcomer));
  // The owner's id makes the username different for each server, so that tests don't compete for
  // one name.
  const { chat } = await owner.post<{ chat: Chat }>('/api/servers', {
    title: 'Маяк',
    template: 'empty',
    is_public: true,
    username: `light${owner.me.id}`,
  });
  const id = chat.id;
  // Joining comes before ranks and roles, because those are given to members. The stranger stays
  // out and sees only what a public server shows to anybody.
  for (const person of [admin, keeper, member, former]) await person.post(`/api/chats/${id}/join`);
  // Rights that aren't listed count as not given: this administrator can ban, but the first test
  // expects a refusal when they pin or change the title.
  await owner.post(`/api/chats/${id}/admins/${admin.me.id}`, { admin: true, rights: { ban_users: 1, delete_messages: 1 }, title: '' });
  // The keeper gets their powers from a role alone. It holds no right to ban, which is what sets
  // the keeper apart from the administrator in the table of the first test.
  const perms = { delete_messages: 1, timeout_members: 1, kick_members: 1 };
  const role = await owner.post<{ id: number }>(`/api/chats/${id}/roles`, { name: 'Смотритель', color: '#ff8a1f', perms });
  await owner.post(`/api/chats/${id}/members/${keeper.me.id}/roles`, { role_ids: [role.id] });
  const make = (title: string, kind = 'text') => owner.post<ServerChannel>(`/api/servers/${id}/channels`, { title, kind, category: null });
  // The awaits in the array run one after another, so the open channel is made before the hidden
  // one.
  const [open, hidden] = [await make('открытый'), await make('тайный')];
  // Everybody is denied and the role is allowed, which lets the keeper in and keeps the member
  // out. The administrator has no entry here and gets in all the same, as the first test shows.
  const overwrites: Overwrites = {
    everyone: { allow: [], deny: ['view_channel'] },
    roles: { [role.id]: { allow: ['view_channel'], deny: [] } },
    users: {},
  };
  await owner.ask('PATCH', `/api/servers/${id}/channels/${hidden.id}`, { overwrites });
  // From an ordinary member, this request means leaving. The former member then has a past in the
  // server but no place in it.
  await former.ask('DELETE', `/api/chats/${id}`);
  return { id, role, open, hidden, people: { owner, admin, keeper, member, former, stranger } };
}

test('who may do what on a server, by standing', async () => {
  const { id, open, hidden, people } = await makeServer();
  const { owner } = people;
  const secret = await owner.say(id, 'Шифр #тайна', { topic_id: hidden.id });
  const said = await owner.say(id, 'Всем привет', { topic_id: open.id });
  const message = (text: string, topic_id: number) => ({ type: 'text', text, topic_id });
  // Silencing, throwing out and banning change the person they hit, so each attempt gets a fresh
  // member. With a shared one, the second person to throw them out would find nobody there.
  const victim = async () => {
    const person = await newcomer();
    await person.post(`/api/chats/${id}/join`);
    return person.me.id;
  };

  // A path given as a function is called anew for each person who tries. The last field names
  // those who must succeed, separated by spaces, in the order of the people object.
  type Try = [what: string, method: string, path: string | (() => Promise<string>), body: object | undefined, who: string];
  // The rows share one server and run from top to bottom, so whatever succeeds is still there for
  // later rows. Several bodies are chosen to change little: the title stays the same, muted is
  // false, and a forward with empty chat_ids goes nowhere.
  const tries: Try[] = [
    ['reads a channel', 'GET', `/api/chats/${id}/messages?topic=${open.id}`, undefined, 'owner admin keeper member former stranger'],
    ['writes', 'POST', `/api/chats/${id}/messages`, message('Я', open.id), 'owner admin keeper member'],
    ['writes in the hidden channel', 'POST', `/api/chats/${id}/messages`, message('Я', hidden.id), 'owner admin keeper'],
    ['reacts', 'POST', `/api/messages/${said.id}/react`, { emoji: '👍' }, 'owner admin keeper member'],
    ['reacts in the hidden channel', 'POST', `/api/messages/${secret.id}/react`, { emoji: '👍' }, 'owner admin keeper'],
    ['passes on what is hidden', 'POST', `/api/messages/${secret.id}/forward`, { chat_ids: [] }, 'owner admin keeper'],
    ['mutes the hidden channel', 'POST', `/api/chats/${id}/topics/${hidden.id}/mute`, { muted: false }, 'owner admin keeper'],
    ['sees who is there', 'GET', `/api/servers/${id}/members`, undefined, 'owner admin keeper member'],
    ['pins', 'POST', `/api/chats/${id}/pin`, { message_id: said.id }, 'owner'],
    ['changes the title', 'PATCH', `/api/chats/${id}`, { title: 'Маяк' }, 'owner'],
    ['makes a channel', 'POST', `/api/servers/${id}/channels`, { title: 'ещё', kind: 'text', category: null }, 'owner'],
    ['orders the channels', 'POST', `/api/servers/${id}/layout`, { categories: ['Голосовые'] }, 'owner'],
    ['makes a role', 'POST', `/api/chats/${id}/roles`, { name: 'Роль', color: '#ff8a1f' }, 'owner'],
    ['decides for everybody', 'POST', `/api/servers/${id}/everyone`, { perms: {} }, 'owner'],
    ['looks into the log', 'GET', `/api/servers/${id}/audit`, undefined, 'owner'],
    ['makes links', 'GET', `/api/chats/${id}/invites`, undefined, 'owner'],
    ['reads the statistics', 'GET', `/api/chats/${id}/stats?days=7`, undefined, 'owner'],
    ['silences', 'POST', async () => `/api/chats/${id}/mute/${await victim()}`, { minutes: 5 }, 'owner admin keeper'],
    ['throws out', 'DELETE', async () => `/api/chats/${id}/members/${await victim()}`, undefined, 'owner admin keeper'],
    ['bans', 'POST', async () => `/api/chats/${id}/ban/${await victim()}`, {}, 'owner admin'],
    ['throws the administrator out', 'DELETE', `/api/chats/${id}/members/${people.admin.me.id}`, undefined, ''],
  ];
  for (const [what, method, path, body, allowed] of tries) {
    const done: string[] = [];
    for (const [name, person] of Object.entries(people)) {
      // The last row expects an empty list, because it asks whether anybody below the owner can
      // remove an administrator. The check looks for a word in the row's name, so renaming that
      // row changes who is tried.
      if (what.includes('administrator') && name === 'owner') continue;
      const answer = await person.ask(method, typeof path === 'string' ? path : await path(), body);
      // A refusal has to be 400, 403 or 404. Any other status, such as 500, fails at once, and the
      // row and the person stand in the comparison so that the failure names them.
      if (answer.status === 200) done.push(name);
      else expect([what, name, answer.status]).toEqual([what, name, expect.toBeOneOf([400, 403, 404])]);
    }
    // Names are collected in the order of the people object. For the row about bans, the owner and
    // the administrator get 200, which gives 'owner admin'; the same names in another order would
    // not match.
    expect([what, done.join(' ')]).toEqual([what, allowed]);
  }
});

test('each right of a role counts alone: the record tells of it, and the service lets it be used', async () => {
  const { id, role, open, people } = await makeServer();
  const { owner, keeper, member } = people;
  const said = await owner.say(id, 'Всем привет', { topic_id: open.id });
  // Returns a function rather than a value, so that the server record is fetched again after each
  // change of the role.
  const flag = (name: keyof ServerData) => async () => (await keeper.get<ServerData>(`/api/servers/${id}`))[name];
  // Pinning is told per channel, not for the server as a whole, so it is looked up in the open
  // channel.
  const canPin = async () => (await keeper.get<ServerData>(`/api/servers/${id}`)).channels.find((one) => one.id === open.id)?.can_pin;
  const minutes = { minutes: 5 };

  type Try = [right: string, tells: () => Promise<unknown>, method: string, path: string, body?: object];
  // The order matters at the end: the row for kick_members removes the member whom the rows for
  // nicknames and silencing still need. ban_members stands here twice because it opens two things,
  // the list of bans and also silencing, which timeout_members gives as well.
  const tries: Try[] = [
    ['change_info', flag('can_manage'), 'PATCH', `/api/chats/${id}`, { title: 'Маяк' }],
    ['manage_channels', flag('can_channels'), 'POST', `/api/servers/${id}/channels`, { title: 'ещё', kind: 'text', category: null }],
    ['manage_roles', flag('can_roles'), 'POST', `/api/chats/${id}/roles`, { name: 'Роль', color: '#ff8a1f' }],
    ['invite_users', async () => (await keeper.chat(id)).invite_link, 'GET', `/api/chats/${id}/invites`],
    ['view_audit', flag('can_audit'), 'GET', `/api/servers/${id}/audit`],
    ['manage_nicks', flag('can_nicks'), 'POST', `/api/chats/${id}/members/${member.me.id}/nick`, { nick: 'Юнга' }],
    ['pin_messages', canPin, 'POST', `/api/chats/${id}/pin`, { message_id: said.id }],
    ['timeout_members', flag('can_timeout'), 'POST', `/api/chats/${id}/mute/${member.me.id}`, minutes],
    ['ban_members', flag('can_ban'), 'POST', `/api/chats/${id}/mute/${member.me.id}`, minutes],
    ['ban_members', flag('can_ban'), 'GET', `/api/chats/${id}/bans`],
    ['kick_members', flag('can_kick'), 'DELETE', `/api/chats/${id}/members/${member.me.id}`],
  ];
  const give = (perms: object) => owner.ask('PATCH', `/api/chats/${id}/roles/${role.id}`, { name: 'Смотритель', color: '#ff8a1f', perms });
  // Names every right of the table with 0, so that the right raised for the row before is taken
  // back and the keeper holds just the one under test. The two rows for ban_members give a single
  // key.
  const allRights = Object.fromEntries(tries.map(([right]) => [right, 0]));
  for (const [right, tells, method, path, body] of tries) {
    const seen: unknown[] = [];
    // 0 has to come first: with 1 first, the keeper would already have thrown the member out
    // before the refusal is tried. For pin_messages the list becomes false, 403, true, 200. The
    // double negation also turns an invite link, or its absence, into true or false.
    for (const given of [0, 1]) {
      await give({ ...allRights, [right]: given });
      seen.push(!!(await tells()), (await keeper.ask(method, path, body)).status);
    }
    expect([right, ...seen]).toEqual([right, false, 403, true, 200]);
  }
  // mention_all has no row in the table, so it is checked through the channel's flag alone, once
  // without the right and once with it.
  for (const mention_all of [0, 1]) {
    await give({ ...allRights, mention_all });
    const { channels } = await keeper.get<ServerData>(`/api/servers/${id}`);
    expect(channels.find((one) => one.id === open.id)?.can_call_all).toBe(!!mention_all);
  }
});

test('the last words of a channel leave the chat list of whoever no longer sees it', async () => {
  const { id, open, people } = await makeServer();
  const { owner, member } = people;
  // Its message is written after the one in the open channel, so it is the chat's last message for
  // as long as the member can see this channel.
  const { id: later } = await owner.post<Topic>(`/api/servers/${id}/channels`, { title: 'позже', kind: 'text', category: null });
  await owner.say(id, 'Всем привет', { topic_id: open.id });
  await owner.say(id, 'Пароль: чайка', { topic_id: later });
  // Listening starts after both messages are written, so the chat frames awaited below are the
  // ones that the changes of rights bring about.
  await member.listen();
  // Waits for a chat frame with exactly this last message and passes over others, including those
  // without any last message.
  const last = (text: string) => member.hear('chat', ({ last_message }: Chat) => last_message?.text === text);
  // Sends the complete overwrites each time, so an empty list takes back the earlier denial.
  const set = (deny: string[]) =>
    owner.ask('PATCH', `/api/servers/${id}/channels/${later}`, { overwrites: { everyone: { allow: [], deny }, roles: {}, users: {} } });
  // Once the channel is hidden, the older message from the open channel becomes the last one.
  // After the denial is lifted, the newer text comes back without anybody writing again.
  await set(['view_channel']);
  await last('Всем привет');
  expect(await member.hear('topics:changed')).toEqual({ chat_id: id, access: true });
  await set([]);
  await last('Пароль: чайка');
});

test('what is hidden shows nowhere: no list, count, search, mention or frame tells of it', async () => {
  const { id, open, hidden, people } = await makeServer();
  const { owner, keeper, member, stranger } = people;
  // Both listen before anything is written, because the test looks at what reaches them as well as
  // at what they can ask for.
  await Promise.all([keeper.listen(), member.listen()]);
  // One message with everything that could give it away: a word to search for, a hashtag, the
  // member's own username and a call to all.
  const secret = await owner.say(id, `Шифр #тайна @${member.me.username} @all`, { topic_id: hidden.id });
  await keeper.hear('message', (message: Message) => message.id === secret.id);
  // This later message marks the point up to which the member's frames are complete. Once it has
  // arrived, a frame about the secret would have arrived too, so its absence means something. The
  // whole content of each frame is searched, whatever its type.
  await owner.say(id, 'Открыто');
  await member.hear('message', (message: Message) => message.text === 'Открыто');
  expect(member.frames.filter(({ d }) => JSON.stringify(d).includes('Шифр'))).toEqual([]);

  // The keeper is there to show that the requests do find the message when somebody may see it.
  // Without them, empty answers for the other two would prove little.
  for (const [person, seen] of [
    [keeper, true],
    [member, false],
    [stranger, false],
  ] as const) {
    const asked = [
      `/api/chats/${id}/messages`,
      `/api/chats/${id}/messages?around=${secret.id}&limit=1`,
      `/api/chats/${id}/topics`,
      `/api/chats/${id}`,
    ];
    // The chat list and the searches are asked for the two members; the stranger gets the paths
    // that a public chat answers for anybody.
    if (person !== stranger) asked.push('/api/chats', '/api/search/messages?q=шифр', `/api/chats/${id}/search?q=шифр`, '/api/hashtags/top');
    asked.push(`/api/hashtags/search?scope=chat&tag=тайна&chat_id=${id}`);
    const told = await Promise.all(asked.map(async (path) => JSON.stringify(await person.get(path))));
    // For the keeper one answer with the text is enough, while for the other two no answer may
    // contain it. The hidden channel's title, 'тайный', doesn't match this pattern, so the check
    // is about the message and its tag.
    expect(told.some((text) => /Шифр|тайна/.test(text))).toBe(seen);
  }
  // The one unread message is 'Открыто'. The hidden one adds nothing to either number, although it
  // names the member and calls everybody.
  const before = await member.chat(id);
  expect([before.unread, before.mentions]).toEqual([1, 0]);
  // The keeper sees that the channel is private, but as their role can't manage channels, they get
  // null in place of its overwrites.
  expect((await keeper.get<ServerData>(`/api/servers/${id}`)).channels.find((one) => one.id === hidden.id)).toMatchObject({
    private: true,
    overwrites: null,
  });

  // A reply in another channel must not quote the hidden message.
  expect((await keeper.say(id, 'Отвечаю здесь', { topic_id: open.id, reply_to: secret.id })).reply_to).toBeUndefined();
  // Within the hidden channel the same quote stays, since whoever can read the reply can read the
  // original too.
  expect((await keeper.say(id, 'Отвечаю там', { topic_id: hidden.id, reply_to: secret.id })).reply_to).toMatchObject({ id: secret.id });

  // With a limit of one, the page has the requested message itself.
  expect(await keeper.get(`/api/chats/${id}/messages?around=${secret.id}&limit=1`)).toMatchObject([{ id: secret.id, topic_id: hidden.id }]);
});

test('who no longer sees a voice channel is not left in it', async () => {
  const { id, role, people } = await makeServer();
  const { owner, keeper, admin } = people;
  const { id: room } = await owner.post<ServerChannel>(`/api/servers/${id}/channels`, { title: 'рубка', kind: 'voice', category: null });
  const overwrites = {
    everyone: { allow: [], deny: ['view_channel'] },
    roles: { [role.id]: { allow: ['view_channel'], deny: [] } },
    users: {},
  };
  await owner.ask('PATCH', `/api/servers/${id}/channels/${room}`, { overwrites });
  for (const person of [keeper, admin]) {
    await person.listen();
    // A voice channel's call goes by the negated channel id with mode 'room'. The call of a chat
    // itself uses the chat's own id and mode 'call', as in the test of the rules.
    person.send('gcall:join', { chat_id: -room, video: false, mode: 'room' });
    // Waiting for the answer makes sure that both are in the channel before the role is taken
    // away.
    await person.hear('gcall:joined');
  }
  // The role was all that let the keeper see this channel. An empty list takes it away while they
  // are still connected, and the service has to end the call for them without being asked to
  // leave.
  await owner.post(`/api/chats/${id}/members/${keeper.me.id}/roles`, { role_ids: [] });
  expect(await keeper.hear('gcall:ended')).toMatchObject({ chat_id: -room });
  // The administrator stays in without any role, so exactly one participant is left. The list is
  // read through the owner, who sees the channel in any case.
  const { channels } = await owner.get<ServerData>(`/api/servers/${id}`);
  expect(channels.find((one) => one.id === room)?.voice?.participants).toMatchObject([{ id: admin.me.id }]);
});

test('what is taken from somebody who talks, or given back, counts at once, and what a moderator orders waits for a lost line', async () => {
  const { id, people } = await makeServer();
  const { owner, keeper, member } = people;
  const { id: room } = await owner.post<ServerChannel>(`/api/servers/${id}/channels`, { title: 'рубка', kind: 'voice', category: null });
  const chat_id = -room;
  // more adds flags to the usual request, such as again and back for somebody who returns after a
  // lost connection. It waits for gcall:joined, so it can't be used where the service is expected
  // to refuse.
  const join = async (person: Person, more = {}) => {
    person.send('gcall:join', { chat_id, video: false, mode: 'room', ...more });
    return person.hear<ServerFrames['gcall:joined']>('gcall:joined');
  };
  for (const person of [keeper, member]) await join(await person.listen());
  // Each call replaces the channel's overwrites as a whole: deny() lifts everything, and
  // deny('speak', 'video') doesn't keep an earlier 'stream'.
  const deny = (...rights: string[]) =>
    owner.ask('PATCH', `/api/servers/${id}/channels/${room}`, {
      overwrites: { everyone: { allow: [], deny: rights }, roles: {}, users: {} },
    });
  // gcall:joined also comes to somebody who is already in the call, when their rights change. Here
  // it first tells the member that sharing the screen is off, and after the denial is lifted, that
  // it is on again.
  await deny('stream');
  expect(await member.hear('gcall:noscreen')).toEqual({ chat_id });
  expect(await member.hear('gcall:joined')).toMatchObject({ can_stream: false });
  await deny();
  expect(await member.hear('gcall:joined')).toMatchObject({ can_stream: true });

  // A silence set on the server reaches into the running call: the member can neither speak nor
  // write there, and timeout tells them why.
  await owner.post(`/api/chats/${id}/mute/${member.me.id}`, { minutes: 5 });
  expect(await member.hear('gcall:joined')).toMatchObject({ can_speak: false, can_write: false, timeout: true });
  member.send('live:chat', { chat_id, text: 'И всё-таки' });
  // The member asks for an open microphone, camera and screen, and the others are told of none of
  // them. The message to the live chat was sent before this frame, so once the keeper has heard
  // this one, a live:chat frame that had been passed on would be among their frames.
  member.send('gcall:media', { chat_id, muted: false, video: true, screen: true });
  expect(await keeper.hear('gcall:media')).toMatchObject({ user_id: member.me.id, muted: true, video: false, screen: false });
  expect(keeper.frames.filter(({ t }) => t === 'live:chat')).toEqual([]);
  // Zero minutes ends a silence at once.
  await owner.post(`/api/chats/${id}/mute/${member.me.id}`, { minutes: 0 });
  expect(await member.hear('gcall:joined')).toMatchObject({ can_write: true });

  // Gives an order while the keeper is disconnected. The poll matters: until the service has
  // noticed the closed connection, the order could still go to it, and nothing would have to wait
  // for the keeper's return.
  const orderAway = async (action: string) => {
    keeper.leave();
    await expect.poll(() => service.realtime.online(keeper.me.id)).toBe(false);
    await owner.post(`/api/servers/${id}/voice/${room}/mod`, { user_id: keeper.me.id, action });
    await keeper.listen();
  };
  await orderAway('mute');
  // The keeper is let in first, and then gets the order to mute that was given while they were
  // away.
  await join(keeper, { again: true, back: true });
  expect(await keeper.hear('gcall:forcemute')).toEqual({ chat_id });
  await orderAway('kick');
  // Sent directly and not through join, because no gcall:joined is expected: the order to kick was
  // kept, and it ends the return instead.
  keeper.send('gcall:join', { chat_id, video: false, mode: 'room', again: true, back: true });
  expect(await keeper.hear('gcall:ended')).toEqual({ chat_id, reason: 'kicked' });
  // They can join again, but their microphone and camera are off for all others from the start.
  await deny('speak', 'video');
  // Earlier returns of the keeper have left peer_joined frames with the member. Emptying the list
  // makes sure that the one checked below belongs to the join that follows.
  member.frames.length = 0;
  await join(keeper, { video: true });
  expect(await member.hear('gcall:peer_joined')).toMatchObject({ user: { id: keeper.me.id }, muted: true, video: false });

  // Losing the right to connect doesn't just stop new joins. It also puts out the member, who was
  // already in the channel, with the same reason as a kick.
  await deny('connect');
  expect(await member.hear('gcall:ended')).toEqual({ chat_id, reason: 'kicked' });
});

test('whoever is silent for long goes to the channel for that; nobody is sent where there is no place', async () => {
  const { id, people } = await makeServer();
  const { owner, admin, keeper, member } = people;
  const make = async (title: string) =>
    (await owner.post<ServerChannel>(`/api/servers/${id}/channels`, { title, kind: 'voice', category: null })).id;
  const [room, quiet] = [await make('рубка'), await make('AFK')];
  // The timeout is counted in minutes, which fits the 60,000 milliseconds that passMinute takes
  // off.
  await owner.post(`/api/servers/${id}/settings`, { afk_channel: quiet, afk_timeout: 1 });
  const join = async (person: Person, channel: number) => {
    person.send('gcall:join', { chat_id: -channel, video: false, mode: 'room' });
    await person.hear('gcall:joined');
  };
  for (const person of [admin, keeper, member]) await join(await person.listen(), room);
  // Reads the room from the service's memory each time, so the list of people is the current one.
  // The channel is found under its negated id.
  const inRoom = () => roomsOf(service as never).get(-room)!;
  // Lets a minute pass without waiting: it puts back the moment each person was last heard, makes
  // the timer due and starts the timers again. The timer sets a new time for itself once it has
  // run, so a value above 0 tells that the check is done and its results can be looked at.
  const passMinute = async () => {
    for (const one of inRoom().people.values()) one.heard -= 60_000;
    service.db.run`UPDATE timers SET at = 0 WHERE name = 'silence in voice'`;
    service.timers.begin();
    await expect.poll(() => service.db.number`SELECT min(at) FROM timers WHERE name = 'silence in voice'`).toBeGreaterThan(0);
  };
  // Counts the orders to move that nobody has taken out with hear yet. After the member and the
  // administrator have each heard one, a count of 0 means that no second one came.
  const moved = (...all: Person[]) => all.map(({ frames }) => frames.filter(({ t }) => t === 'gcall:move').length);

  // While somebody shares their screen, nobody counts as silent.
  keeper.send('gcall:media', { chat_id: -room, screen: true, video: true });
  // The administrator hears of the screen only after the service has noted it, so the minute can't
  // pass too early.
  await admin.hear('gcall:media');
  // Nobody may be moved in this minute. It shows further down: an order sent now would be one more
  // than the single one that is heard, and the counts would not be 0.
  await passMinute();
  // Fields that are left out count as off, so this ends the sharing of the screen and the camera.
  keeper.send('gcall:media', { chat_id: -room });
  await admin.hear('gcall:media');
  // The keeper starts to speak and never sends the end of it. That keeps them in the room,
  // although passMinute puts back their last moment like everybody else's.
  keeper.send('gcall:speak', { chat_id: -room, on: true });
  await admin.hear('gcall:speak');
  await passMinute();
  // The frame only tells the person's device where to go. They stay in the old room until they
  // join the other one, which the member does below and the administrator doesn't.
  expect(await member.hear('gcall:move')).toEqual({ chat_id: -room, server_id: id, to: quiet });
  expect(await admin.hear('gcall:move')).toMatchObject({ to: quiet });
  expect(moved(admin, keeper, member)).toEqual([0, 0, 0]);

  await join(member, quiet);
  // The member already fills the single place. An order to move the keeper there is refused with
  // 409, and in the next minute the administrator, silent and still in the room, isn't sent there
  // either.
  await owner.ask('PATCH', `/api/servers/${id}/channels/${quiet}`, { user_limit: 1 });
  const move = await owner.ask('POST', `/api/servers/${id}/voice/${room}/mod`, { user_id: keeper.me.id, action: 'move', to: quiet });
  expect(move).toMatchObject({ status: 409, body: { error: 'В том канале уже нет места' } });
  await passMinute();
  expect(moved(admin, keeper)).toEqual([0, 0]);
});

test('rights come in layers: a role outweighs everybody, a person outweighs the role, and nobody gives what they lack', async () => {
  const { id, role, open, people } = await makeServer();
  const { owner, keeper, member } = people;
  const path = `/api/servers/${id}/channels/${open.id}`;
  // Asks the service for the rights it works out for this person in this channel. The owner does
  // the asking, so the person's own limits don't get in the way.
  const may = async (person: Person) => {
    const { perms } = await owner.get<PermsCheck>(`/api/servers/${id}/check?user=${person.me.id}&topic=${open.id}`);
    return perms.send_messages;
  };
  const deny = { allow: [], deny: ['send_messages'] };
  const allow = { allow: ['send_messages'], deny: [] };
  // Each row replaces the overwrites and names the outcome for the keeper, who has the role, and
  // for the member, who has none. In the third row the role would let the keeper write, but their
  // own entry denies it; the member is denied with everybody and allowed by name. That gives false
  // and true.
  const sets: [object, keeper: boolean, member: boolean][] = [
    [{ everyone: deny }, false, false],
    [{ everyone: deny, roles: { [role.id]: allow } }, true, false],
    [{ everyone: deny, roles: { [role.id]: allow }, users: { [keeper.me.id]: deny, [member.me.id]: allow } }, false, true],
    [{ everyone: none, roles: { [role.id]: deny } }, false, true],
  ];
  // expected holds the two outcomes in order, so expected[1] is the member's. The member also
  // tries to write, which shows that the service acts on the same answer that the check gives.
  for (const [overwrites, ...expected] of sets) {
    expect((await owner.ask('PATCH', path, { overwrites })).status).toBe(200);
    expect([await may(keeper), await may(member)]).toEqual(expected);
    expect((await member.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Я', topic_id: open.id })).status).toBe(
      expected[1] ? 200 : 403,
    );
  }

  const perms = { manage_roles: 1 };
  await owner.ask('PATCH', `/api/chats/${id}/roles/${role.id}`, { name: 'Смотритель', color: '#ff8a1f', perms });
  // The new role ranks below the keeper's own, and it holds no rights that they lack, so they can
  // make it and give it away.
  const low = await keeper.ask<{ id: number }>('POST', `/api/chats/${id}/roles`, { name: 'Юнга', color: '#ff8a1f', perms: {} });
  expect(low.status).toBe(200);
  // The right to manage roles doesn't include handing out rights that one doesn't have, here
  // administrator.
  expect((await keeper.ask('POST', `/api/chats/${id}/roles`, { name: 'Я', color: '#ff8a1f', perms: { administrator: 1 } })).status).toBe(
    403,
  );
  // Keepers can't give the role they hold themselves, only those below it. For the same reason
  // they can't put the lower role above their own.
  expect((await keeper.ask('POST', `/api/chats/${id}/members/${member.me.id}/roles`, { role_ids: [role.id] })).status).toBe(403);
  expect((await keeper.ask('POST', `/api/chats/${id}/members/${member.me.id}/roles`, { role_ids: [low.body.id] })).status).toBe(200);
  expect((await keeper.ask('POST', `/api/chats/${id}/roles/order`, { ids: [low.body.id, role.id] })).status).toBe(403);
  const { groups } = await member.get<ServerMembers>(`/api/servers/${id}/members?q=${member.me.username}`);
  expect(groups[0].members).toMatchObject([{ id: member.me.id, roles: [low.body.id] }]);
});

test('nobody opens, gives or takes what they may not do themselves, by whichever way', async () => {
  const { id, role, open, hidden, people } = await makeServer();
  const { owner, admin, keeper, member } = people;
  const [server, chat] = [`/api/servers/${id}`, `/api/chats/${id}`];
  // These roles can edit channels and roles, but can't see the hidden channel and category.
  const perms = { manage_channels: 1, manage_roles: 1, change_info: 1, invite_users: 1 };
  const make = (name: string, given: object) => owner.post<{ id: number }>(`${chat}/roles`, { name, color: '#ff8a1f', perms: given });
  const [boss, strong, key, plain] = [
    await make('Старший', perms),
    await make('Все права', { administrator: 1 }),
    await make('Ключ', {}),
    await make('Юнга', {}),
  ];
  // The first id ranks highest. The member's role stands above the one with all rights, so the
  // refusals about that role below can't come from its rank: they come from the rights it holds.
  await owner.post(`${chat}/roles/order`, { ids: [boss.id, role.id, strong.id, key.id, plain.id] });
  await owner.post(`${chat}/members/${member.me.id}/roles`, { role_ids: [boss.id] });
  // The first category hides its channels from everybody. The hidden channel gets its own
  // exception, for one role that neither the keeper nor the member has; this replaces the
  // overwrites from makeServer, so the keeper no longer sees it.
  const closed = { everyone: { allow: [], deny: ['view_channel'] }, roles: {}, users: {} };
  const forKey = { ...closed, roles: { [key.id]: { allow: ['view_channel'], deny: [] } } };
  await owner.post(`${server}/layout`, { categories: ['Трюм', 'Палуба'], channels: [{ id: hidden.id, category: 'Палуба', position: 2 }] });
  await owner.ask('PATCH', `${server}/channels/${hidden.id}`, { overwrites: forKey });
  await owner.post(`${server}/channels`, { title: 'клад', kind: 'text', category: 'Трюм' });
  await owner.post(`${server}/categories/overwrites`, { category: 'Трюм', overwrites: closed });
  // Takes pinning from everybody. The member's role doesn't give it either, so each attempt of
  // theirs to grant it to others has to fail.
  await owner.post(`${server}/everyone`, { perms: { pin_messages: 0 } });
  // Only the first of the two becomes a member. The second is banned without ever having joined.
  const [tool, stray] = [await newcomer(), await newcomer()];
  await owner.post(`${chat}/members`, { user_ids: [tool.me.id] });

  const allow = (...rights: string[]) => ({ everyone: { allow: rights, deny: [] }, roles: {}, users: {} });
  // The rows come in pairs where they can: the same request passes with a right the member has,
  // such as send_links or speak, and fails with pin_messages, which they lack. The role named Ключ
  // holds no rights of its own and is still refused, since it would open a channel that the member
  // can't see. Channels out of their sight answer 404, not 403.
  const tries: [who: Person, method: string, path: string, body: object | undefined, status: number][] = [
    [member, 'POST', `${server}/categories/overwrites`, { category: 'Трюм', overwrites: allow() }, 403],
    [member, 'POST', `${server}/categories/overwrites`, { category: 'Палуба', overwrites: null, sync: true }, 200],
    [member, 'PATCH', `${server}/channels/${hidden.id}`, { overwrites: null }, 404],
    [member, 'PATCH', `${server}/channels/${open.id}`, { overwrites: allow('pin_messages') }, 403],
    [member, 'PATCH', `${server}/channels/${open.id}`, { overwrites: allow('send_links') }, 200],
    [member, 'POST', `${chat}/perms`, { pin_messages: 1 }, 403],
    [member, 'POST', `${server}/everyone`, { perms: { pin_messages: 1 } }, 403],
    [member, 'POST', `${chat}/members/${member.me.id}/roles`, { role_ids: [boss.id, strong.id] }, 403],
    [member, 'POST', `${chat}/members/${member.me.id}/roles`, { role_ids: [boss.id, key.id] }, 403],
    [member, 'POST', `${chat}/members/${tool.me.id}/roles`, { role_ids: [strong.id] }, 403],
    [member, 'POST', `${chat}/members/${tool.me.id}/roles`, { role_ids: [plain.id] }, 200],
    [member, 'DELETE', `${chat}/roles/${strong.id}`, undefined, 403],
    [member, 'PATCH', `${chat}/roles/${strong.id}`, { perms: { administrator: 0 } }, 403],
    [member, 'PATCH', `${chat}/roles/${plain.id}`, { perms: { pin_messages: 1 } }, 403],
    [member, 'PATCH', `${chat}/roles/${plain.id}`, { perms: { speak: 1 } }, 200],
    [member, 'GET', `${server}/check?user=${keeper.me.id}&topic=${hidden.id}`, undefined, 404],
    [keeper, 'POST', `${chat}/members`, { user_ids: [service.db.number`SELECT id FROM users WHERE is_bot LIMIT 1`] }, 403],
    // People can be banned after they have left.
    [admin, 'POST', `${chat}/ban/${stray.me.id}`, {}, 200],
    [stray, 'POST', `${chat}/join`, undefined, 403],
  ];
  // The whole request is part of both sides, so that a failure shows which row it was.
  for (const [who, method, path, body, status] of tries)
    expect([method, path, body, (await who.ask(method, path, body)).status]).toEqual([method, path, body, status]);
  // The member was allowed to apply the second category to its channels. The hidden one in it must
  // have kept its own overwrites, or this person, who has just the lowest role, would see it now.
  const { channels } = await tool.get<ServerData>(server);
  // Two checks on purpose: a single one with both titles would also pass when just one of the
  // channels had become visible.
  expect(channels.map(({ title }) => title)).not.toEqual(expect.arrayContaining(['тайный']));
  expect(channels.map(({ title }) => title)).not.toEqual(expect.arrayContaining(['клад']));

  // A link works as often as it says, and only while its author has the right to invite.
  const { link } = await member.post<{ link: string }>(`${chat}/invites`, { approval: true, max_uses: 1 });
  const code = link.split('/+')[1];
  const [first, second] = [await newcomer(), await newcomer()];
  // Both can ask, though the link is good for one. A request uses nothing up; the approval does,
  // so the second approval gets 409.
  for (const one of [first, second]) expect(await one.post(`/api/invite/${code}/join`)).toEqual({ requested: true });
  const approve = (one: Person) => owner.ask('POST', `${chat}/requests/${one.me.id}`, { approve: true });
  expect([(await approve(first)).status, (await approve(second)).status]).toEqual([200, 409]);
  const other = await member.post<{ link: string }>(`${chat}/invites`, {});
  // Each attempt needs a new person, because somebody who is in already would tell nothing about
  // the link.
  const enter = async () => (await (await newcomer()).ask('POST', `/api/invite/${other.link.split('/+')[1]}/join`)).status;
  expect(await enter()).toBe(200);
  // The link itself isn't touched. Its author loses the role that let them invite, and the next
  // person gets 410.
  await owner.post(`${chat}/members/${member.me.id}/roles`, { role_ids: [] });
  expect(await enter()).toBe(410);
});

test('a right that is taken away counts at once, also for what its owner has made before', async () => {
  const { id, role, open, people } = await makeServer();
  const { owner, keeper, member, stranger } = people;
  const [server, chat] = [`/api/servers/${id}`, `/api/chats/${id}`];
  const said = await owner.say(id, 'Закрепить', { topic_id: open.id });
  // Sends rights without name or colour, which a change of a role may leave out.
  const change = (perms: object) => owner.ask('PATCH', `${chat}/roles/${role.id}`, { perms });
  await change({ manage_events: 1, pin_messages: 1 });
  const event = await keeper.post<{ id: number }>(`${server}/events`, { title: 'Сбор', starts_at: Date.now() + 3_600_000 });
  const pin = async () => (await keeper.ask('POST', `${chat}/pin`, { message_id: said.id })).status;
  const retitle = async () => (await keeper.ask('PATCH', `${server}/events/${event.id}`, { title: 'Распродажа' })).status;
  expect([await pin(), await retitle()]).toEqual([200, 200]);
  // Takes the two rights away in different places: pinning by an overwrite of the one channel,
  // events through the role itself. The keeper made the event, but that alone doesn't let them go
  // on changing it.
  const overwrites = { everyone: none, roles: { [role.id]: { allow: [], deny: ['pin_messages'] } }, users: {} };
  await owner.ask('PATCH', `${server}/channels/${open.id}`, { overwrites });
  await change({ manage_events: 0 });
  expect([await pin(), await retitle()]).toEqual([403, 403]);

  // A bot can't write for a silenced owner, and leaves with them.
  const bot = await member.post<Bot>('/api/mybots', { name: 'Рупор', username: 'horn_bot' });
  await owner.post(`${chat}/bots`, { bot_id: bot.id });
  // For bots, a chat is addressed by its negated id. This is the chat itself and not a voice
  // channel, which has the same sign in calls.
  const speak = async () => (await fetch(`${service.url}/bot${bot.token}/sendMessage?chat_id=-${id}&text=Я`)).status;
  expect(await speak()).toBe(200);
  const rename = async (nick: string) => (await member.ask('POST', `${chat}/members/${member.me.id}/nick`, { nick })).status;
  // Automoderation looks at nicknames too, and without regard to capitals: the word is listed as
  // 'казино' and stops 'Казино'.
  await owner.post(`${server}/automod`, { enabled: 1, words: 'казино' });
  expect([await rename('Казино'), await rename('Матрос')]).toEqual([403, 200]);
  // Being silenced also covers ways of speaking that aren't messages, such as a new nickname, and
  // it holds for the member's bot.
  await owner.post(`${chat}/mute/${member.me.id}`, { minutes: 5 });
  expect([await speak(), await rename('Меня заткнули')]).toEqual([403, 403]);
  await owner.post(`${chat}/ban/${member.me.id}`);
  expect(service.db.get('members', id, bot.id)).toBeUndefined();

  // Somebody who was an administrator doesn't stay one through their bot.
  const { admin } = people;
  const rank = (given: object) => owner.post(`${chat}/admins/${admin.me.id}`, given);
  // The administrator needs add_admins to make their bot one too, and has delete_messages
  // themselves to pass on.
  await rank({ admin: true, rights: { add_admins: 1, delete_messages: 1, invite_users: 1 } });
  const hand = await admin.post<Bot>('/api/mybots', { name: 'Рука', username: 'hand_bot' });
  await admin.post(`${chat}/bots`, { bot_id: hand.id, admin: true, rights: { delete_messages: 1 } });
  // Writes a new message for each attempt, as the one before may be gone already.
  const wipe = async () => {
    const order = await owner.say(id, 'Приказ', { topic_id: open.id });
    return (await fetch(`${service.url}/bot${hand.token}/deleteMessage?chat_id=-${id}&message_id=${order.id}`)).status;
  };
  expect(await wipe()).toBe(200);
  // Another administrator's title or colour doesn't lift the owner's limits from the bot, and can't add rights that the owner
  // lacks.
  const dye = await owner.post<{ id: number }>(`${chat}/roles`, { name: 'Синие', color: '#3d9bff', perms: {} });
  await owner.post(`${chat}/members/${hand.id}/roles`, { role_ids: [dye.id] });
  await owner.post(`${chat}/admins/${hand.id}`, { admin: true, title: 'Помощник' });
  expect((await owner.ask('POST', `${chat}/admins/${hand.id}`, { admin: true, rights: { manage_nicks: 1 } })).status).toBe(403);
  // Nothing is changed on the bot itself. It may no longer delete because the person it belongs to
  // has lost their rank.
  await rank({ admin: false });
  expect(await wipe()).toBe(403);
  // The keeper's role can now ban, and the target is no longer an administrator. The bot leaves
  // together with its banned owner.
  await change({ ban_members: 1 });
  expect((await keeper.ask('POST', `${chat}/ban/${admin.me.id}`)).status, 'the bot is no administrator any more, either').toBe(200);
  expect(service.db.get('members', id, hand.id)).toBeUndefined();

  // Whoever may not see the messages gets an empty list, not an error, so the number of messages
  // is what tells the two apart.
  const read = async (who: Person) => (await who.get<Message[]>(`${chat}/messages`)).length;
  expect([(await read(stranger)) > 0, (await read(keeper)) > 0]).toEqual([true, true]);
  // This holds for strangers in a public server as well as for members. The role then gives the
  // view back to the keeper, as roles outweigh what is set for everybody.
  await owner.post(`${server}/everyone`, { perms: { view_channel: 0 } });
  expect([await read(stranger), await read(keeper)]).toEqual([0, 0]);
  await change({ view_channel: 1 });
  expect(await read(keeper)).toBeGreaterThan(0);
});

test('categories carry their rights: to channels that follow, under a new name, and to those left behind', async () => {
  const { id, role, people } = await makeServer();
  const { owner, member } = people;
  const layout = (body: object) => owner.post<ServerData>(`/api/servers/${id}/layout`, body);
  await layout({ categories: ['Голосовые', 'Штаб'] });
  // Made without overwrites of its own, so the channel follows those of its category from now on.
  const { id: channel } = await owner.post<ServerChannel>(`/api/servers/${id}/channels`, {
    title: 'карта',
    kind: 'text',
    category: 'Штаб',
  });
  // The member has no role, so this shows what the category's rights for everybody do to the
  // channel.
  const seen = async () => (await member.get<ServerData>(`/api/servers/${id}`)).channels.some((one) => one.id === channel);
  expect(await seen()).toBe(true);
  const overwrites = { everyone: { allow: [], deny: ['view_channel'] }, roles: {}, users: {} };
  await owner.post(`/api/servers/${id}/categories/overwrites`, { category: 'Штаб', overwrites });
  expect(await seen()).toBe(false);
  // Nothing says outright that this is a new name: the list has the new one where the old one
  // stood, and the channel moves along. The category's rights must follow, or the channel would be
  // open to everybody.
  const renamed = await layout({ categories: ['Голосовые', 'Рубка'], channels: [{ id: channel, category: 'Рубка', position: 1 }] });
  expect(renamed.category_overwrites).toEqual({ Рубка: overwrites });
  expect(await seen()).toBe(false);
  // The list is complete, so a category that is missing from it is removed. Its channel then has
  // no category to follow and gets the rights as its own, which keeps it hidden.
  const left = await layout({ categories: ['Голосовые'] });
  expect(left.channels.find((one) => one.id === channel)).toMatchObject({ category: null, overwrites });
  expect(await seen()).toBe(false);
  // As many different positions as channels means that no two share one, even after a channel has
  // lost its category.
  expect(new Set(left.channels.map(({ position }) => position)).size).toBe(left.channels.length);
  // Channels and rights refer to categories by name, so two with the same name couldn't be told
  // apart.
  expect((await owner.ask('POST', `/api/servers/${id}/layout`, { categories: ['А', 'А'] })).status).toBe(400);

  // Giving a channel the exceptions that it already follows is no change of rights.
  const loud = { everyone: { allow: ['mention_all'], deny: [] }, roles: {}, users: {} };
  await owner.post(`/api/servers/${id}/categories/overwrites`, { category: 'Голосовые', overwrites: loud });
  // null makes the channel follow its category, so from here on the rights in loud apply to it
  // without being its own.
  await owner.ask('PATCH', `/api/servers/${id}/channels/${channel}`, { category: 'Голосовые', overwrites: null });
  await owner.ask('PATCH', `/api/chats/${id}/roles/${role.id}`, { name: 'Смотритель', color: '#ff8a1f', perms: { manage_channels: 1 } });
  const save = (overwrites: Overwrites) => people.keeper.ask('PATCH', `/api/servers/${id}/channels/${channel}`, { overwrites });
  expect((await save(loud)).status).toBe(200);
  // Here bypass_slow is new to the channel and the keeper doesn't hold it. mention_all is in both
  // attempts and isn't the reason, as the first one shows.
  expect((await save({ ...loud, everyone: { allow: ['mention_all', 'bypass_slow'], deny: [] } })).status).toBe(403);
});

test('a newcomer accepts the rules before anything else is there', async () => {
  const { id, people } = await makeServer();
  const { owner, member, stranger } = people;
  await owner.say(id, 'До правил');
  // The rules start to apply after the member has joined and before the stranger does, which is
  // the difference between the two in the rest of the test.
  await owner.post(`/api/servers/${id}/rules`, { enabled: true, require: true, welcome: 'Привет', text: '1. Тихо', image: null });
  // Existing members don't have to accept new rules.
  expect((await member.get<ServerData>(`/api/servers/${id}`)).rules_pending).toBe(false);
  // Not even the public view is open while rules have to be accepted: before joining, the stranger
  // gets an empty list.
  expect(await stranger.get(`/api/chats/${id}/messages`)).toEqual([]);
  await stranger.post(`/api/chats/${id}/join`);
  const before = await stranger.get<ServerData>(`/api/servers/${id}`);
  // The server itself is there with the text of its rules, as the newcomer needs it to accept
  // them, but its channels and last message are not.
  expect(before).toMatchObject({ rules_pending: true, channels: [], rules: { text: '1. Тихо' }, chat: { last_message: null } });
  expect((await stranger.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Я' })).body.error).toContain('правила');
  await owner.listen();
  owner.send('gcall:join', { chat_id: id, video: false, mode: 'call' });
  await owner.hear('gcall:joined');
  // The same call at the same moment: the newcomer isn't told of it, and the member sees one
  // participant.
  expect([(await stranger.chat(id)).active_call, (await member.chat(id)).active_call?.count]).toEqual([null, 1]);
  await stranger.listen();
  stranger.send('gcall:join', { chat_id: id, video: false, mode: 'call' });
  // The refusal comes as a frame of its own with the reason in it, so gcall:joined would be the
  // wrong thing to wait for.
  expect(await stranger.hear('gcall:error')).toEqual({ chat_id: id, error: expect.stringContaining('правила') });
  expect((await stranger.ask('GET', `/api/chats/${id}/members`)).status).toBe(403);
  expect((await stranger.ask('POST', `/api/chats/${id}/settings`, { muted: true })).status, 'their own place is theirs').toBe(200);
  // No second join is needed: accepting opens the channels, and writing works right after it.
  await stranger.post(`/api/servers/${id}/rules/accept`);
  expect((await stranger.get<ServerData>(`/api/servers/${id}`)).channels.length).toBeGreaterThan(1);
  expect((await stranger.say(id, 'Я')).id).toBeGreaterThan(0);
});

test('a giveaway in a hidden channel is for those who see it, also when it is drawn', async () => {
  const { id, hidden, people } = await makeServer();
  const { owner, keeper, member, admin } = people;
  await owner.post(`/api/chats/${id}/giveaways`, { kind: 'coins', prize: 10, winners: 3, hours: 1, topic_id: hidden.id });
  // The test doesn't use the answer to the request above, and takes the newest giveaway as the one
  // just made.
  const giveaway = service.db.number`SELECT max(id) FROM giveaways`;
  const joins = (who: Person) => who.ask('POST', `/api/giveaways/${giveaway}/join`);
  // The member gets 404, as if there were no giveaway, because they can't see its channel.
  expect([(await joins(member)).status, (await joins(keeper)).status, (await joins(admin)).status]).toEqual([404, 200, 200]);
  // The keeper has joined, but can't see the channel any more when the winners are drawn. Three
  // could win, and the administrator is the only one left.
  await owner.post(`/api/chats/${id}/members/${keeper.me.id}/roles`, { role_ids: [] });
  // Without its card, its news still stay where it was.
  await owner.post('/api/messages/delete', { ids: [service.db.get('giveaways', giveaway)?.message_id], for_all: true });
  await admin.listen();
  // Makes the end due now instead of in an hour, and starts the timers again so that they notice.
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'giveaway ends'`;
  service.timers.begin();
  const result = await admin.hear<Message<'giveaway_result'>>('message', ({ type }) => type === 'giveaway_result');
  expect(result).toMatchObject({ topic_id: hidden.id, media: { winners_list: [{ id: admin.me.id }] } });
});

test('automoderation stops a message, its new words, and what is passed on; whoever offends falls silent', async () => {
  const { id, people } = await makeServer();
  const { owner, member, admin } = people;
  await admin.listen();
  // A chat of the member with themselves lies outside the server, so what is written there isn't
  // stopped. It becomes the source for the forward below.
  const own = await member.chatWith(member);
  const bad = await member.say(own.id, 'Тут гадость');
  // Written before automoderation is on; the later attempt to edit a bad word into it is what gets
  // stopped.
  const good = await member.say(id, 'Всё хорошо');
  const settings = { enabled: 1, links: 1, invites: 0, caps: 1, spam: 0, notify: 1, mentions: 2, timeout: 10, exempt_roles: [] };
  // One word per line, and the allowed sites are separated by commas. A star stands for any
  // ending, so 'гад*' stops 'гадко' and 'гадость'. '18+' has to stand alone: 'Кино (18+)' is
  // stopped and 'Их 118+' is not.
  await owner.post(`/api/servers/${id}/automod`, { ...settings, words: 'гад*\nТьфу\n18+', link_allow: 'example.org, sea.example' });
  const free = () => owner.post(`/api/chats/${id}/mute/${member.me.id}`, { minutes: 0 });
  const send = (body: object) => member.ask<Message>('POST', `/api/chats/${id}/messages`, body);
  const say = (text: string) => send({ type: 'text', text });
  // The post in this channel is harmless, but the channel's title holds a listed word. A forward
  // would bring the title along, so it is stopped as well.
  const news = await member.post<Chat>('/api/chats', { type: 'channel', title: 'Тьфу!', is_public: false });
  const post = await member.say(news.id, 'Новость');
  const headers = { Authorization: `Bearer ${member.token}` };
  // The contents of the file are a single letter. What is looked at is its name, which is why the
  // upload passes and the message with the file doesn't.
  const name = encodeURIComponent('гадость.txt');
  const { url } = (await (
    await fetch(`${service.url}/api/upload?name=${name}`, { method: 'PUT', headers, body: 'а' })
  ).json()) as UploadResult;
  // Sent while harmless, so that a later row can try to add an item with a link to it.
  const { body: list } = await send({ type: 'checklist', media: { title: 'Дела', items: ['Одно'] } });
  const tries: [() => Promise<{ status: number }>, number][] = [
    [() => say('Смотри: https://www.example.org/a'), 200],
    [() => say('Смотри: www.evil.example'), 403],
    [() => say('https://example.org@evil.example/x'), 403],
    [() => say('https://evil.example/+abcdef12'), 403],
    [() => say(`${service.url}/+abcdef12`), 200],
    [() => say('ОЧЕНЬ ГРОМКИЕ СЛОВА'), 403],
    [() => say('Тьфу на вас'), 403],
    [() => say('Кино (18+)'), 403],
    [() => say('Их 118+'), 200],
    [() => send({ type: 'poll', media: { question: 'Куда?', options: ['Сюда', 'evil.example'] } }), 403],
    [() => send({ type: 'checklist', media: { title: 'Тьфу', items: ['а'] } }), 403],
    [() => send({ type: 'contact', media: { name: 'evil.example', phone: '1' } }), 403],
    [() => member.ask('POST', `/api/messages/${list.id}/checklist`, { action: 'add', text: 'evil.example' }), 403],
    [() => say('@one @two @three'), 403],
    [() => member.ask('PATCH', `/api/messages/${good.id}`, { text: 'Всё гадко' }), 403],
    [() => member.ask('POST', `/api/messages/${bad.id}/forward`, { chat_ids: [id] }), 403],
    [() => member.ask('POST', `/api/messages/${post.id}/forward`, { chat_ids: [id] }), 403],
    [() => send({ type: 'file', media: { url } }), 403],
  ];
  // This one gets 400, since it is no proper reaction. It doesn't count as an offence either: a
  // silenced member would fail the first row, which expects 200.
  expect((await member.ask('POST', `/api/messages/${good.id}/react`, { emoji: '👍 гадость' })).status).toBe(400);
  for (const [run, status] of tries) {
    expect((await run()).status).toBe(status);
    // A message that passes has no consequences, so there is nothing to hear of or to undo.
    if (status === 200) continue;
    // An offence does three things: the administrator is told, even a harmless message is refused
    // afterwards, and so is a reaction. The refusals show that the silence covers more than the
    // text that caused it.
    expect(await admin.hear('automod')).toMatchObject({ chat_id: id, user: member.me.name });
    expect((await say('Можно?')).body).toMatchObject({ error: expect.stringContaining('запретили') });
    expect((await member.ask('POST', `/api/messages/${good.id}/react`, { emoji: '👍' })).status).toBe(403);
    // Lifts the silence, or else the next row would get its 403 from that and say nothing about
    // its own content.
    await free();
  }
  expect((await owner.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Тьфу' })).status).toBe(200);
  const { items } = await owner.get<{ items: AuditEntry[] }>(`/api/servers/${id}/audit?action=automod`);
  // Only two settings are sent, and the log tells of these two alone, so the others stay as they
  // were. Words in both lists aren't mentioned: one was added and one removed. The newest entry
  // comes first, before the one from switching automoderation on.
  await owner.post(`/api/servers/${id}/automod`, { caps: 0, words: 'Тьфу\n18+\nказино' });
  const { items: updates } = await owner.get<{ items: AuditEntry[] }>(`/api/servers/${id}/audit?action=automod_update`);
  expect(updates[0].details?.changed).toEqual(['КАПС — выкл.', 'запрещённые слова (+казино, −гад*)']);
  // No person is named as the one who acted, because the service did it by itself.
  expect(items[0]).toMatchObject({
    action: 'automod',
    actor: null,
    target_user: { id: member.me.id },
    details: { reason: expect.any(String) },
  });
});

test('topics of a group: read one by one, silenced, closed, and gone with their messages', async () => {
  // listen gives back the person, so it can be part of the chain.
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Клуб', is_public: false, members: [boris.me.id] });
  expect((await anna.ask('GET', `/api/chats/${id}/topics`)).status).toBe(400);
  expect(await anna.post(`/api/chats/${id}/forum`, { enabled: true })).toMatchObject({ forum: true });
  const topic = await boris.post<Topic>(`/api/chats/${id}/topics`, { title: 'Книги', icon: '📚', color: 3 });
  const said = await anna.say(id, 'Читаю', { topic_id: topic.id });
  // An answered call doesn't count as unread.
  post(service, { chat_id: id, sender_id: anna.me.id, type: 'call', media: { status: 'done' } });
  const general = await anna.say(id, 'Всем');
  const topics = async () => (await boris.get<{ topics: Topic[] }>(`/api/chats/${id}/topics`)).topics;
  const counts = async () => Object.fromEntries((await topics()).map((one) => [one.id, one.unread]));
  // Boris has one unread message in each topic, and the chat counts both together. The call adds
  // to neither.
  expect([await counts(), (await boris.chat(id)).unread]).toEqual([{ [topic.id]: 1, [GENERAL]: 1 }, 2]);
  // The id belongs to a message in the general topic that is newer than all in this one. Still,
  // only the topic in the path is marked as read; the answer is what remains in the chat, here 1.
  expect(await boris.post(`/api/chats/${id}/topics/${topic.id}/read`, { message_id: general.id })).toEqual({ unread: 1 });
  expect(await counts()).toEqual({ [topic.id]: 0, [GENERAL]: 1 });
  expect(await boris.post(`/api/chats/${id}/topics/${GENERAL}/read`, { message_id: general.id })).toEqual({ unread: 0 });
  // With both topics read, the chat's own mark has reached the newest message.
  expect((await boris.chat(id)).last_read_id).toBe(general.id);

  // 0 has to be kept as an id like any other here, and must not be taken for no topic at all.
  await boris.post(`/api/chats/${id}/topics/${GENERAL}/mute`, { muted: true });
  expect((await boris.chat(id)).muted_topics).toEqual([GENERAL]);
  await anna.post(`/api/chats/${id}/topics/general`, { closed: true });
  expect((await topics()).find((one) => one.general)).toMatchObject({ closed: true, can_send: false, muted: true });
  expect((await boris.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Я' })).status).toBe(403);
  // Boris made the topic, and that lets him change its title. Pinning and deleting stay with the
  // administrators, and so he gets 403 for both.
  expect((await boris.ask('PATCH', `/api/topics/${topic.id}`, { pinned: true })).status).toBe(403);
  expect((await boris.ask('PATCH', `/api/topics/${topic.id}`, { title: 'Чтение' })).body).toMatchObject({ title: 'Чтение' });
  expect((await boris.ask('DELETE', `/api/topics/${topic.id}`)).status).toBe(403);
  expect((await anna.ask('DELETE', `/api/topics/${topic.id}`)).status).toBe(200);
  expect(await boris.hear('topic:deleted')).toEqual({ chat_id: id, topic_id: topic.id });
  // A deleted topic takes its messages with it, and they don't fall back into the general one.
  expect((await boris.get<Message[]>(`/api/chats/${id}/messages`)).map((one) => one.id)).not.toContain(said.id);
});

test('an invitation: what it shows, who comes in at once, who waits, and who stays out', async () => {
  const [anna, boris, vera, gleb] = [await (await newcomer()).listen(), await newcomer(), await newcomer(), await newcomer()];
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Тайная', is_public: false, members: [] });
  await anna.say(id, 'Секрет');
  // Nobody has made this link: a group has a primary one from the start, and it lets people in
  // without approval.
  const { invites } = await anna.get<ChatInvites>(`/api/chats/${id}/invites`);
  const [{ code }] = invites;
  expect(invites).toMatchObject([{ primary: true, uses: 0, code: expect.stringMatching(/^[a-z\d]{6,32}$/i) }]);
  // The plus in front of the code belongs to the link's form. The service takes the code with it,
  // as here, and without it, as below.
  const preview = await boris.get<InvitePreview>(`/api/invite/+${code}`);
  expect(preview).toMatchObject({ chat: { title: 'Тайная', members_count: 1 }, member: false, requested: false, approval: false });
  expect(JSON.stringify(preview)).not.toContain('Секрет');
  expect(await boris.post(`/api/invite/${code}/join`)).toMatchObject({ chat: { id, member: true } });
  // Boris came in by this very link, but as an ordinary member he isn't shown it.
  expect((await boris.chat(id)).invite_link).toBeUndefined();

  const { link } = await anna.post<{ link: string }>(`/api/chats/${id}/invites`, {
    name: 'Друзья',
    expire_hours: 1,
    max_uses: 1,
    approval: true,
  });
  const asked = link.split('/+')[1];
  // Without 'manual', fetch would follow the redirect and show the page behind it, and not the 302
  // with its target.
  const opened = await fetch(link, { redirect: 'manual' });
  expect([opened.status, opened.headers.get('location')]).toEqual([302, `/web/?join=${asked}`]);
  expect(await vera.post(`/api/invite/${asked}/join`)).toEqual({ requested: true });
  expect(await anna.hear('join_request')).toMatchObject({ chat_id: id, title: 'Тайная', user: { id: vera.me.id } });
  // Other chat frames may come in between, so it waits for the one with a request in its count.
  expect(await anna.hear('chat', (chat: Chat) => chat.join_requests === 1)).toMatchObject({ id });
  expect((await boris.ask('POST', `/api/chats/${id}/requests/${vera.me.id}`, { approve: true })).status).toBe(403);
  await anna.post(`/api/chats/${id}/requests/${vera.me.id}`, { approve: true });
  expect((await vera.chat(id)).member).toBe(true);
  // Approving Vera has used up the link's one use, so it answers 410. A revoked link answers 404
  // below, as if it had never been there.
  expect((await gleb.ask('POST', `/api/invite/${asked}/join`)).status).toBe(410);

  // A ban outweighs a link that still works for others. Once it is lifted, the same code lets
  // Boris in again.
  await anna.post(`/api/chats/${id}/ban/${boris.me.id}`, { reason: 'Шум' });
  expect(await anna.get(`/api/chats/${id}/bans`)).toMatchObject([{ user_id: boris.me.id, by: anna.me.name, reason: 'Шум' }]);
  expect((await boris.ask('POST', `/api/invite/${code}/join`)).status).toBe(403);
  await anna.ask('DELETE', `/api/chats/${id}/ban/${boris.me.id}`);
  expect((await boris.ask('POST', `/api/invite/${code}/join`)).status).toBe(200);
  await anna.post(`/api/chats/${id}/invites/${code}/revoke`);
  expect((await gleb.ask('GET', `/api/invite/${code}`)).status).toBe(404);
});

test('in a group: what everybody may, what a role adds, and what an administrator was not given', async () => {
  const [owner, admin, member] = [await newcomer(), await newcomer(), await newcomer()];
  const { id } = await owner.post<Chat>('/api/chats', {
    type: 'group',
    title: 'Двор',
    is_public: false,
    members: [admin.me.id, member.me.id],
  });
  // The path is added to that of the chat; an empty one means the chat itself.
  const status = async (who: Person, method: string, path: string, body?: object) =>
    (await who.ask(method, `/api/chats/${id}${path}`, body)).status;
  const say = (who: Person) => status(who, 'POST', '/messages', { type: 'text', text: 'Я' });
  expect(await status(member, 'POST', '/perms', { send_messages: 1 })).toBe(403);
  // Takes writing away from all members. The owner isn't bound by it.
  await owner.post(`/api/chats/${id}/perms`, { send_messages: 0 });
  expect([await say(owner), await say(member)]).toEqual([200, 403]);
  const role = await owner.post<{ id: number }>(`/api/chats/${id}/roles`, { name: 'Голос', color: '#ff8a1f', perms: { send_messages: 1 } });
  // This path takes a single role_id, while /roles in the server tests takes a list.
  await owner.post(`/api/chats/${id}/members/${member.me.id}/role`, { role_id: role.id });
  expect(await say(member)).toBe(200);
  expect((await member.chat(id)).my_perms).toMatchObject({ send_messages: 1, pin_messages: 0, start_calls: 0 });
  expect((await owner.get<ChatMember[]>(`/api/chats/${id}/members`)).find((one) => one.id === member.me.id)).toMatchObject({
    role_id: role.id,
  });

  await owner.post(`/api/chats/${id}/admins/${admin.me.id}`, { admin: true, rights: { pin_messages: 1 }, title: 'Дворник' });
  // Rights that weren't given are listed as 0, so the client can tell what this administrator
  // lacks. The right to pin also shows in my_perms.
  expect(await admin.chat(id)).toMatchObject({
    my_rights: { pin_messages: 1, change_info: 0, add_admins: 0 },
    my_perms: { pin_messages: 1, start_calls: 0 },
  });
  // Being an administrator isn't enough for any of these three: each needs a right of its own, and
  // this one has been given pinning alone.
  expect(await status(admin, 'PATCH', '', { title: 'Мой' })).toBe(403);
  expect(await status(admin, 'POST', `/admins/${member.me.id}`, { admin: true })).toBe(403);
  expect(await status(admin, 'DELETE', `/members/${member.me.id}`)).toBe(403);
  // confirm repeats the chat's title. The former owner isn't put out but stays as an
  // administrator.
  expect((await owner.post<{ chat: Chat }>(`/api/chats/${id}/ownership`, { user_id: admin.me.id, confirm: 'Двор' })).chat.role).toBe(
    'admin',
  );
  expect((await admin.chat(id)).role).toBe('owner');
});

test('the statistics count as many messages as the most active people have written', async () => {
  const anna = await newcomer();
  const { id } = await anna.post<Chat>('/api/chats', { type: 'group', title: 'Хор', is_public: false, members: [] });
  for (const text of ['До', 'Ре', 'Ми']) await anna.say(id, text);
  const { messages, summary, top_members } = await anna.get<ChatStats>(`/api/chats/${id}/stats?days=7`);
  // The last entry of the series is today, when all three were written by one person, so the three
  // counts have to agree.
  expect([messages.at(-1), summary.messages, top_members?.[0].messages]).toEqual([3, 3, 3]);
});

test('whoever reads one channel has read it, whatever waits for them in others', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const { id } = await groupOf(anna, boris, vera);
  await anna.post(`/api/chats/${id}/server`, { enabled: true });
  const [news, talk] = [await anna.post<Topic>(`/api/chats/${id}/topics`, { title: 'новости' }), { id: GENERAL }];
  // The order matters: the message in the other channel is older, so its id lies below the one
  // that Boris reads up to. If ids alone decided, it would count as read too.
  const [there, here] = [await anna.say(id, 'Открылись', { topic_id: news.id }), await anna.say(id, 'Привет')];
  const readers = async ({ id }: Message) => (await anna.get<User[]>(`/api/messages/${id}/readers`)).map((one) => one.id);
  // Whether Anna, who wrote it, sees the last message of the channel as read by somebody.
  const ticks = async (topic: { id: number }) =>
    (await anna.get<Message[]>(`/api/chats/${id}/messages?topic=${topic.id}`)).map(({ read }) => read).at(-1);

  await anna.listen();
  await boris.post(`/api/chats/${id}/topics/${talk.id}/read`, { message_id: here.id });
  // The frame names the topic, so the others don't mark anything outside it as read.
  expect(await anna.hear('read')).toEqual({ chat_id: id, user_id: boris.me.id, message_id: here.id, topic_id: GENERAL });
  expect([await readers(here), await readers(there)]).toEqual([[boris.me.id], []]);
  expect([await ticks(talk), await ticks(news)]).toEqual([true, false]);

  // Reading the whole chat counts as reading each channel. Messages read before aren't counted twice.
  await boris.post(`/api/chats/${id}/read`, { message_id: here.id });
  await vera.post(`/api/chats/${id}/read`, { message_id: here.id });
  expect(await readers(there)).toEqual([boris.me.id, vera.me.id]);
  const { summary, members } = await anna.get<ChatStats>(`/api/chats/${id}/stats?days=7`);
  // Boris and Vera have each read both messages, which makes two people and four views. Boris read
  // one of them twice, first in its channel and then with the whole chat; counted again, it would
  // make five.
  expect([summary.reach, summary.views]).toEqual([2, 4]);
  // One number for each of the seven days; all three joined today.
  expect(members).toEqual([0, 0, 0, 0, 0, 0, 3]);
});

test('whoever may not write yet, or not at all, is told so with the chat', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await groupOf(anna, boris);
  const told = async () => (await boris.chat(id)).cant_write;
  expect(await told()).toBeNull();
  await anna.post(`/api/chats/${id}/perms`, { send_messages: 0 });
  expect(await told()).toEqual({ why: 'Писать здесь могут только администраторы' });

  await anna.post(`/api/chats/${id}/perms`, { send_messages: 1 });
  await anna.post(`/api/chats/${id}/server`, { enabled: true });
  // Level 2 asks for five minutes of membership before writing. Unlike a right that is missing,
  // this ends by itself, so until comes with the reason.
  await anna.post(`/api/servers/${id}/settings`, { verification: 2 });
  expect(await told()).toEqual({ why: 'Можно будет писать через 5 мин', until: expect.any(Number) });
  expect((await boris.ask<{ error: string }>('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Я' })).body.error).toContain(
    '5 мин',
  );
  // Moves the time of joining back by 300,000 milliseconds, which are those five minutes.
  service.db.run`UPDATE members SET joined_at = ${Date.now() - 300_000} WHERE chat_id = ${id}`;
  expect(await told()).toBeNull();
});

test('who goes to an event is reminded of it in a chat of theirs', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const { id } = await groupOf(anna, boris, vera);
  await anna.post(`/api/chats/${id}/server`, { enabled: true });
  const event = { title: 'Турнир', starts_at: Date.now() + 3_600_000, place: '', description: '' };
  const { id: event_id } = await anna.post<ServerEvent>(`/api/servers/${id}/events`, event);
  await boris.post(`/api/servers/${id}/events/${event_id}/rsvp`, { going: true });
  // Takes the last message of each chat with a bot. A newer reminder would therefore replace an
  // older one in this list, which is what the final check on Boris relies on.
  const reminders = async (who: Person) =>
    (await who.get<Chat[]>('/api/chats')).flatMap(({ peer, last_message }) => (peer?.is_bot ? (last_message?.text ?? []) : []));
  // Moves the event close and then makes its reminder due by hand, since changing the row doesn't
  // touch the timers. The reminder's text follows from the new time: in 15 minutes.
  service.db.run`UPDATE server_events SET starts_at = ${Date.now() + 15 * 60_000} WHERE id = ${event_id}`;
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'server event' AND key = ${`${event_id} soon`}`;
  service.timers.begin();
  await expect.poll(() => reminders(boris)).toEqual(['📅 **Турнир** — через 15 минут\nСервер «Друзья»']);
  // Vera is in the server as well, but hasn't said that she will come.
  expect(await reminders(vera)).toEqual([]);

  // The service was down when the event began, in a channel that Boris can't see any more.
  const { id: topic_id } = await anna.post<Topic>(`/api/servers/${id}/channels`, { title: 'арена', kind: 'text', category: null });
  await anna.ask('PATCH', `/api/servers/${id}/channels/${topic_id}`, {
    overwrites: { everyone: { allow: [], deny: ['view_channel'] }, roles: {}, users: {} },
  });
  // The beginning lies ten minutes back when the timer runs, so the text says that the event is
  // under way.
  service.db.run`UPDATE server_events SET starts_at = ${Date.now() - 10 * 60_000}, topic_id = ${topic_id} WHERE id = ${event_id}`;
  service.db.run`UPDATE timers SET at = 0 WHERE name = 'server event' AND key = ${`${event_id} start`}`;
  service.timers.begin();
  await expect.poll(() => reminders(anna)).toEqual(['📅 **Турнир** — уже идёт\nСервер «Друзья»']);
  // Boris still has the older reminder as his last one: he goes to the event, but a new one would
  // tell him of a channel that he can't see.
  expect(await reminders(boris)).toEqual(['📅 **Турнир** — через 15 минут\nСервер «Друзья»']);
});

test('the log says what was changed, and names no channel to those who do not see it', async () => {
  const { id, role, hidden, people } = await makeServer();
  const { owner, keeper } = people;
  // Lets the keeper read the log, without which they couldn't be compared with the owner.
  await owner.ask('PATCH', `/api/chats/${id}/roles/${role.id}`, { perms: { view_audit: 1 } });
  const channel = `/api/servers/${id}/channels/${hidden.id}`;
  // The same change twice: the second one alters nothing, so one entry is expected.
  for (const about of ['Для своих', 'Для своих']) await owner.ask('PATCH', channel, { title: 'подвал', about });
  const log = async (who: Person, action: string) =>
    (await who.get<{ items: AuditEntry[] }>(`/api/servers/${id}/audit?action=${action}`)).items.map(({ target, details }) => [
      target,
      details.changed,
    ]);
  expect(await log(owner, 'channel_update')).toEqual([['подвал', ['название', 'описание']]]);
  // The rights from makeServer aren't listed, because a change that doesn't name them leaves them
  // as they were.
  expect(await log(owner, 'role_update')).toEqual([['Смотритель', ['смотреть журнал действий']]]);
  const rights = { ban_users: 1, invite_users: 0 };
  await owner.post(`/api/chats/${id}/admins/${people.member.me.id}`, { admin: true, title: '', rights });
  // invite_users was sent as 0 and the person didn't have it, so it is no change and isn't listed.
  expect((await log(owner, 'admin_update'))[0][1]).toEqual(['блокировать и ограничивать']);
  // Replaces the overwrites, and the role's exception goes with them, so the keeper can't see the
  // channel from here on.
  await owner.ask('PATCH', channel, { overwrites: { everyone: { allow: [], deny: ['view_channel'] }, roles: {}, users: {} } });
  await owner.ask('DELETE', `/api/topics/${hidden.id}`);
  // The older entry loses its name for the keeper as well, though they saw the channel when it was
  // written. It stays that way after the channel is deleted.
  for (const action of ['channel_update', 'channel_delete'])
    expect([(await log(owner, action))[0][0], (await log(keeper, action))[0][0]]).toEqual(['подвал', null]);
});

test('an administrator without a right is not sent to the administrators, and may resign', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await groupOf(anna, boris);
  await anna.post(`/api/chats/${id}/admins/${boris.me.id}`, { admin: true, rights: { pin_messages: 1 }, title: '' });
  // Members are told to turn to the administrators. Boris is one himself, so the refusal has to
  // say that he lacks this right.
  const refused = await boris.ask<{ error: string }>('PATCH', `/api/chats/${id}`, { title: 'Мой' });
  expect(refused.body.error).toBe('У вас как администратора нет этого права');
  // Giving up one's own rank needs no right to manage administrators, which Boris doesn't have.
  await boris.post(`/api/chats/${id}/admins/${boris.me.id}`, { admin: false });
  expect((await boris.chat(id)).role).toBe('member');
});

test('what is called a picture and holds none becomes no emoji', async () => {
  const anna = await newcomer();
  const { id } = await groupOf(anna);
  await anna.post(`/api/chats/${id}/server`, { enabled: true });
  const pixel = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64');
  // The upload accepts both files with the type they claim. The difference shows when the file is
  // to become an emoji: the text sent as image/png is refused with 400.
  const add = async (body: string | Buffer<ArrayBuffer>, type: string) => {
    const headers = { Authorization: `Bearer ${anna.token}`, 'Content-Type': type };
    const sent = await fetch(`${service.url}/api/upload?name=a`, { method: 'PUT', headers, body });
    const { url } = (await sent.json()) as UploadResult;
    return (await anna.ask('POST', `/api/servers/${id}/emoji`, { url, name: 'кот' })).status;
  };
  expect([await add('просто текст', 'image/png'), await add(pixel, 'image/gif')]).toEqual([400, 200]);
});
