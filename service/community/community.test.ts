/*
 * Exercises groups through requests made by freshly created people, and checks both the answers
 * and what listening people hear. Each test makes its own people and group, so none relies on rows
 * left by another. Roles, staff rights and a subscription are written straight into the database
 * where a test only needs them as a starting point. The checks within a test build on each other:
 * bans, titles and slow modes set in one line hold for the next.
 */
import { expect, test } from 'vitest';
import type { Chat, ChatMember, Message, Scheduled, Topic } from '#common/types';
import { newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

/**
 * The extra fields are spread last, so they override the defaults, as when a test needs a public
 * group.
 */
const group = (owner: Person, members: Person[], more: object = {}): Promise<Chat> =>
  owner.post<Chat>('/api/chats', { type: 'group', title: 'Маяк', is_public: false, members: members.map(({ me }) => me.id), ...more });

const makeAdmin = ({ id }: Chat, { me }: Person) =>
  service.db.run`UPDATE members SET role = 'admin' WHERE chat_id = ${id} AND user_id = ${me.id}`;

test('administrators change how a group looks, and everybody sees it', async () => {
  // Boris has to listen before the changes are made, or he couldn't hear them.
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const chat = await group(anna, [boris]);
  const path = `/api/chats/${chat.id}`;
  const change = (who: Person, body: object) => who.ask<Chat>('PATCH', path, body);

  // A plain member lacks the right to change the profile.
  expect((await change(boris, { title: 'Мой' })).status).toBe(403);
  const face = { title: 'Маяк у моря', description: 'Свет', username: 'Sea_Light', avatar: null };
  // The group was made private and the request doesn't mention is_public: the username alone makes
  // it public.
  expect((await change(anna, face)).body).toMatchObject({ ...face, is_public: true });
  expect(await boris.hear('chat', ({ title }: Chat) => title === face.title)).toMatchObject({ username: 'Sea_Light' });
  // The system message appears because the title really changed.
  expect(await boris.hear('message', ({ text }: Message) => !!text?.includes('назвал'))).toMatchObject({ type: 'system' });
  // Saving one's own username isn't refused, that of somebody else is.
  expect((await change(anna, { username: 'sea_light' })).status).toBe(200);
  expect((await change(anna, { username: boris.me.username })).status).toBe(409);
  // Taking the username away makes the group private again.
  expect((await change(anna, { username: null })).body).toMatchObject({ username: null, is_public: false });

  // Uploads sample bytes of the given type as Anna and returns their address, which the profile
  // fields accept.
  const put = async (mime: string) => {
    const headers = { Authorization: `Bearer ${anna.token}`, 'Content-Type': mime };
    const answer = await fetch(`${service.url}/api/upload?name=a`, { method: 'PUT', headers, body: sampleOf(mime, 'a') });
    return ((await answer.json()) as { url: string }).url;
  };
  // A banner may be an image or a video, so an uploaded text is refused.
  expect((await change(anna, { banner: await put('text/plain') })).status).toBe(400);
  const banner = await put('video/webm');
  expect((await change(anna, { banner })).body).toMatchObject({ banner, title: face.title });
  // The same video was fine as a banner. As an avatar it needs a subscription or a chat of level
  // 3, and this group has neither.
  expect((await change(anna, { avatar_video: banner })).body.error).toContain('Premium');
  // A subscription for one minute is enough for the same request to pass.
  service.db.put('premium', { user_id: anna.me.id, until: Date.now() + 60_000 });
  expect((await change(anna, { avatar_video: banner })).body).toMatchObject({ avatar_video: banner });
});

test('who may bring people in and throw them out, and who comes back', async () => {
  const [owner, admin, member, guest] = [await newcomer(), await newcomer(), await newcomer(), await (await newcomer()).listen()];
  // Public, so that the guest can also join without being added.
  const chat = await group(owner, [admin, member], { is_public: true, username: 'open_house' });
  makeAdmin(chat, admin);
  const path = `/api/chats/${chat.id}`;
  const status = async (who: Person, method: string, rest: string, body?: object) => (await who.ask(method, path + rest, body)).status;
  const add = (who: Person) => status(who, 'POST', '/members', { user_ids: [guest.me.id] });
  const names = async () => (await owner.get<ChatMember[]>(`${path}/members`)).map(({ id }) => id);

  // Adding people is open to plain members here, while removing them two lines below isn't.
  expect(await add(member)).toBe(200);
  expect(await guest.hear('chat')).toMatchObject({ id: chat.id, member: true });
  expect(await status(member, 'DELETE', `/members/${guest.me.id}`)).toBe(403);
  // Neither the owner nor oneself can be removed. The refusals have different causes, so the test
  // only asks that neither succeeds.
  for (const other of [owner, admin]) expect(await status(admin, 'DELETE', `/members/${other.me.id}`)).not.toBe(200);
  expect(await status(admin, 'DELETE', `/members/${guest.me.id}`)).toBe(200);
  expect(await guest.hear('chat_removed')).toEqual({ chat_id: chat.id });
  // Removed members can come back, banned ones can't.
  expect(await status(guest, 'POST', '/join')).toBe(200);
  expect(await status(admin, 'POST', `/ban/${guest.me.id}`)).toBe(200);
  expect(await status(guest, 'POST', '/join')).toBe(403);
  // A member without the right to ban can't bring back a banned person. That leaves nobody to add,
  // which gives 403.
  expect(await add(member)).toBe(403);
  expect(await names()).not.toContain(guest.me.id);
  // The owner may ban, so adding the guest also ends the ban.
  expect(await add(owner)).toBe(200);
  expect(await names()).toContain(guest.me.id);
  expect(await status(owner, 'DELETE', `/members/${admin.me.id}`)).toBe(200);

  // People can also be banned after they have left.
  await guest.say(chat.id, 'Реклама');
  // With nothing after the path of the chat, DELETE means leaving it. The message sent just before
  // is what lets the guest be found among those who left.
  expect(await status(guest, 'DELETE', '')).toBe(200);
  const left = `${path}/left?q=${guest.me.username}`;
  // The list is for those who may ban: a plain member gets 403, the owner finds the guest.
  expect([(await member.ask('GET', left)).status, await owner.get(left)]).toEqual([403, [expect.objectContaining({ id: guest.me.id })]]);
  // The ban works without a membership and closes the way back in.
  expect([await status(owner, 'POST', `/ban/${guest.me.id}`), await status(guest, 'POST', '/join')]).toEqual([200, 403]);
});

test('in slow mode members wait between two messages, administrators do not', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const chat = await group(anna, [boris]);
  const say = (who: Person) => who.ask('POST', `/api/chats/${chat.id}/messages`, { type: 'text', text: 'Я' });
  expect((await boris.ask('POST', `/api/chats/${chat.id}/slowmode`, { seconds: 0 })).status).toBe(403);
  expect(await anna.post(`/api/chats/${chat.id}/slowmode`, { seconds: 30 })).toMatchObject({ slow_mode: 30 });
  expect((await say(boris)).status).toBe(200);
  // The wait is rounded up to whole seconds, so it still reads 30 while less than a second has
  // passed.
  expect((await say(boris)).body.error).toContain('через 30 с');
  // Two messages in a row, since a first one would pass for anybody.
  for (let time = 0; time < 2; time++) expect((await say(anna)).status).toBe(200);
  await anna.post(`/api/chats/${chat.id}/slowmode`, { seconds: 0 });
  // The mode is looked up at each sending, so the old wait ends at once when it is switched off.
  expect((await say(boris)).status).toBe(200);
});

test('slow mode holds for whatever way a message comes, and in all topics', async () => {
  const [anna, boris] = [await newcomer(), await (await newcomer()).listen()];
  const { id } = await group(anna, [boris]);
  await anna.post(`/api/chats/${id}/forum`, { enabled: true });
  // The topic, the quoted message and the scheduled one are prepared before slow mode starts, so
  // that making them neither hits the limit nor counts towards it.
  const topic = await boris.post<Topic>(`/api/chats/${id}/topics`, { title: 'Сети' });
  const quote = await anna.say(id, 'Я');
  const messages = `/api/chats/${id}/messages`;
  const text = { type: 'text', text: 'Я' };
  const { body: later } = await boris.ask<Scheduled>('POST', messages, { ...text, schedule_at: Date.now() + 3_600_000 });
  // Two seconds have to outlast the six tries below, yet be short enough for the test to wait for
  // the scheduled message. The first message must come after this line, as times are noted only
  // while slow mode is on.
  await anna.post(`/api/chats/${id}/slowmode`, { seconds: 2 });
  await boris.say(id, 'Первое');
  // One entry for each way of sending. The topic has no slow mode of its own, so a message outside
  // it blocks it too.
  const tries: [string, object][] = [
    [messages, text],
    [messages, { ...text, topic_id: topic.id }],
    [`/api/scheduled/${later.id}/send`, {}],
    [`/api/messages/${quote.id}/forward`, { chat_ids: [id] }],
    [`/api/chats/${id}/dice`, { emoji: '🎲' }],
    [`/api/chats/${id}/game`, { game: 'ttt' }],
  ];
  // The path is compared along with the status so that a failure shows which way of sending let a
  // message through.
  for (const [path, body] of tries) expect([path, (await boris.ask('POST', path, body)).status]).toEqual([path, 429]);
  // Slow mode delays a scheduled message, but doesn't refuse it.
  await boris.ask('POST', messages, { ...text, text: 'Отложено', schedule_at: Date.now() + 50 });
  expect(await boris.hear('message', (message: Message) => message.text === 'Отложено')).toMatchObject({ sender: { id: boris.me.id } });

  await anna.post(`/api/chats/${id}/mute/${boris.me.id}`, { minutes: 5 });
  // Boris opened this topic himself, but while muted he can't put words into its title either.
  expect((await boris.ask('PATCH', `/api/topics/${topic.id}`, { title: 'Слушайте все' })).status).toBe(403);
});

test('only staff give the mark of a verified chat', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id } = await group(anna, [boris]);
  // Owning the group doesn't count here.
  expect((await anna.ask('POST', `/api/admin/chats/${id}/verify`, { verified: true })).status).toBe(403);
  service.db.run`UPDATE users SET staff_role = 'admin' WHERE id = ${boris.me.id}`;
  expect(await boris.post(`/api/admin/chats/${id}/verify`, { verified: true })).toEqual({ verified: true });
  expect((await anna.chat(id)).verified).toBe(true);
  // A new description leaves the mark in place, a new title takes it away.
  await anna.ask('PATCH', `/api/chats/${id}`, { description: 'О погоде' });
  expect((await anna.chat(id)).verified).toBe(true);
  await anna.ask('PATCH', `/api/chats/${id}`, { title: 'Служба безопасности' });
  expect((await anna.chat(id)).verified, 'it was given to another name').toBe(false);

  // The mark is given again under the new title, so that its loss below can only come from the
  // change of owner.
  await boris.post(`/api/admin/chats/${id}/verify`, { verified: true });
  // The confirmation repeats the current title of the group.
  const given = { user_id: boris.me.id, confirm: 'Служба безопасности' };
  expect((await anna.post<{ chat: Chat }>(`/api/chats/${id}/ownership`, given)).chat).toMatchObject({ role: 'admin', verified: false });
});

test('the members of a group come in pages, its owner first, and words find them', async () => {
  const people = await Promise.all(Array.from({ length: 5 }, newcomer));
  // Sorted by falling id, so the owner has the highest. Coming first in the list therefore can't
  // be an effect of sorting by id.
  const [anna, ...others] = people.sort((a, b) => b.me.id - a.me.id);
  await others[1].ask('PATCH', '/api/me', { name: 'Фёдор Ёлкин' });
  const group = { type: 'group', title: 'Хор', is_public: false, members: others.map(({ me }) => me.id) };
  const { id, members } = await anna.post<Chat>('/api/chats', group);
  expect(members).toBeUndefined();
  const page = async (query: string) => (await others[0].get<{ id: number }[]>(`/api/chats/${id}/members?${query}`)).map((one) => one.id);
  // Were the ids 1 to 5, the owner would be 5 and the expected order 5, 1, 2, 3, 4. Note that
  // reverse turns the array itself round, so page asks as another member from here on, which makes
  // no difference.
  const ids = [anna, ...others.reverse()].map(({ me }) => me.id);
  expect(await page('')).toEqual(ids);
  expect(await page('limit=2')).toEqual(ids.slice(0, 2));
  // The next page is named by the last id of the one before, not by a number of rows to skip: 5, 1
  // is followed by 2, 3.
  expect(await page(`limit=2&after=${ids[1]}`)).toEqual(ids.slice(2, 4));
  expect(await page(`after=${ids[4]}`)).toEqual([]);
  // The search ignores case and takes е for ё, so it finds Ёлкин.
  expect(await page('q=елк')).toHaveLength(1);
  // Outsiders get 404 rather than 403, which doesn't tell them that the group exists.
  expect((await (await newcomer()).ask('GET', `/api/chats/${id}/members`)).status).toBe(404);
});
