/*
 * Tests posts and feeds through the HTTP interface, with new people for each test. Some of them
 * also listen on a live connection, so the tests can check what is told to whom as well as what a
 * request returns. Channels are created with a public username, and their messages are then
 * expected in the feeds beside people's posts.
 */
import { expect, test } from 'vitest';
import type { Comment } from '#common/records/comments';
import type { ChannelPost, Chat, FeedPage, FeedSuggestions, Notice, Post, UploadResult } from '#common/types';
import { newcomer, type Person, sampleOf, service, useService } from '../testing';

useService();

/**
 * Without a cursor, or with the null that the last page brings, the parameter is left out and the
 * feed begins at its newest entry.
 */
const feed = (person: Person, tab: string, cursor?: FeedPage['cursor']) =>
  person.get<FeedPage>(`/api/feed?tab=${tab}${cursor ? `&cursor=${cursor}` : ''}`);
const idsOf = ({ items }: FeedPage) => items.map(({ id }) => id);

const file = async (person: Person, name: string, type = 'image/png'): Promise<UploadResult> => {
  const headers = { Authorization: `Bearer ${person.token}`, 'Content-Type': type };
  return (await fetch(`${service.url}/api/upload?name=${name}`, { method: 'PUT', headers, body: sampleOf(type) })).json();
};

async function channelOf(person: Person, username: string): Promise<Chat> {
  return person.post<Chat>('/api/chats', { type: 'channel', title: username, is_public: true, username });
}

test('a post reaches others, who like it once and talk about it; its author hears of that and may end it', async () => {
  const [vera, oleg, guest] = [await (await newcomer()).listen(), await (await newcomer()).listen(), await newcomer()];
  // The spaces around the text are there to show that it is trimmed.
  const post = await vera.post<Post>('/api/posts', { text: ' Первый снег ', media: [] });
  expect(post.text).toBe('Первый снег');
  expect(await oleg.hear('post')).toEqual({ author_id: vera.me.id, friend: false });

  const path = `/api/posts/${post.id}`;
  expect(await oleg.post(`${path}/like`)).toEqual({ liked: true, likes: 1 });
  expect(await vera.hear('notify')).toMatchObject({ kind: 'like', post_id: post.id, user: { id: oleg.me.id } });
  // Both get the same number of likes, but liked is worked out for each receiver: true for Oleg,
  // who pressed, and false for Vera.
  expect(await oleg.hear('post:likes')).toEqual({ id: post.id, liked: true, likes: 1 });
  expect(await vera.hear('post:likes')).toEqual({ id: post.id, liked: false, likes: 1 });
  expect(await guest.post(`${path}/like`)).toEqual({ liked: true, likes: 2 });
  // Each call without a body turns the like over. Starting from two likes, Oleg's goes, returns
  // and goes again, so liked is true only when the count is 2. The guest's like is the one that
  // remains.
  for (const likes of [1, 2, 1]) expect(await oleg.post(`${path}/like`)).toEqual({ liked: likes > 1, likes });
  // The first notice was already taken out by hear above, so any notice from Oleg that is left
  // would be a repeated one.
  const hearts = vera.frames.filter(({ t, d }) => t === 'notify' && (d as Notice).user?.id === oleg.me.id);
  expect(hearts, 'a heart that comes and goes is told once').toEqual([]);

  const [his, hers] = [
    await oleg.post<Comment>(`${path}/comments`, { text: 'Где?', key: 'a' }),
    await vera.post<Comment>(`${path}/comments`, { text: 'У нас' }),
  ];
  expect(await vera.hear('notify', ({ kind }: Notice) => kind === 'comment')).toMatchObject({ text: 'Где?', post_id: post.id });
  // Sent again, as after a lost answer.
  expect(await oleg.post(`${path}/comments`, { text: 'Где?', key: 'a' })).toEqual(his);
  // A bystander may not delete a comment, and neither may a commenter delete that of the post's
  // author. The author may delete any under their post.
  expect((await guest.ask('DELETE', `/api/comments/${his.id}`)).status).toBe(403);
  expect((await oleg.ask('DELETE', `/api/comments/${hers.id}`)).status).toBe(403);
  expect((await vera.ask('DELETE', `/api/comments/${his.id}`)).status).toBe(200);
  // Oleg's comment is deleted and Vera's is left, hence one comment; the one like is the guest's.
  expect((await feed(oleg, 'foryou')).items[0]).toMatchObject({ id: post.id, liked: false, likes: 1, comments: 1 });

  // To someone who is blocked the post looks as if it didn't exist: it is gone from the feed, and
  // a like gets 404 and not 403.
  await vera.post(`/api/blocks/${guest.me.id}`);
  expect(idsOf(await feed(guest, 'foryou'))).not.toContain(post.id);
  expect((await guest.ask('POST', `${path}/like`)).status).toBe(404);
  expect((await oleg.ask('DELETE', path)).status).toBe(403);
  expect((await vera.ask('DELETE', path)).status).toBe(200);
  expect(await oleg.hear('post:deleted')).toEqual({ id: post.id });
  expect(idsOf(await feed(oleg, 'foryou'))).not.toContain(post.id);
});

test('a post that is sent twice for want of an answer stands there once, and brings only files of this service', async () => {
  const vera = await newcomer();
  const { url } = await file(vera, 'снег.png');
  // The onerror field isn't one that an image has, so it must be missing from the stored
  // attachment below.
  const sent = { text: '', media: [{ type: 'image', url, w: 4, h: 3, onerror: 'x' }], key: 'k1' };
  const [first, second] = [await vera.post<Post>('/api/posts', sent), await vera.post<Post>('/api/posts', sent)];
  expect(second.id).toBe(first.id);
  expect(first.media).toEqual([{ type: 'image', url, w: 4, h: 3 }]);
  expect(await vera.get(`/api/users/${vera.me.id}/posts`)).toHaveLength(1);

  // In turn: nothing but spaces, a file from a foreign address, a script in place of an address,
  // and a text that is too long.
  const refused = [
    { text: '  ', media: [] },
    { text: '', media: [{ type: 'image', url: 'https://example.org/spy.png' }] },
    { text: '', media: [{ type: 'file', url: 'javascript:alert(1)' }] },
    { text: 'х'.repeat(5001) },
  ];
  for (const body of refused) expect((await vera.ask('POST', '/api/posts', body)).status).toBe(400);
});

test('each feed takes its own posts, page after page, and a channel tells only what everybody may see', async () => {
  const [vera, oleg] = [await newcomer(), await newcomer()];
  const channel = await channelOf(vera, 'snow_news');
  const ids: number[] = [];
  // Put in front each time, so ids runs from the newest to the oldest as the feed does. With 25
  // messages the feed needs two pages, of 20 and 5.
  for (let n = 0; n < 25; n++) ids.unshift((await vera.say(channel.id, `Сугроб ${n}`)).id as number);
  const { url } = await file(vera, 'тайна.png');
  // Newer than all the texts, but blurred and without words, so the feed must pass over it. That
  // is why the first item found below is still Сугроб 24.
  await vera.post(`/api/chats/${channel.id}/messages`, { type: 'image', media: { url, spoiler: true } });

  // Oleg isn't a member yet, so the channel shows in the feed for everybody but not in that of his
  // channels.
  expect(idsOf(await feed(oleg, 'channels'))).toEqual([]);
  const found = (await feed(oleg, 'foryou')).items as ChannelPost[];
  expect(found[0]).toMatchObject({ kind: 'channel', id: ids[0], text: 'Сугроб 24', chat: { username: 'snow_news', member: false } });

  await oleg.post(`/api/feed/channel/${channel.id}/join`);
  const first = await feed(oleg, 'channels');
  const second = await feed(oleg, 'channels', first.cursor);
  expect([first.end, second.end]).toEqual([false, true]);
  // Together the two pages have every message once and in order, so nothing is lost or doubled
  // where they meet.
  expect([...idsOf(first), ...idsOf(second)]).toEqual(ids);
  // Oleg has no friends and no posts of his own, so only the channel he joined can fill this feed.
  expect(idsOf(await feed(oleg, 'following'))).toEqual(idsOf(first));

  const guest = await newcomer();
  const views = async () => ((await feed(guest, 'foryou')).items as ChannelPost[]).find(({ id }) => id === ids[1])?.views;
  const before = (await views()) as number;
  // Reported twice, the message still counts one view for this guest, and an id that isn't in the
  // feed is passed over without an error.
  for (let n = 0; n < 2; n++) await guest.post('/api/feed/seen', { msgs: [ids[1], 999_999] });
  expect(await views()).toBe(before + 1);
});

test('a repost brings the words and pictures of the channel, under a comment as a quotation', async () => {
  const [vera, oleg] = [await newcomer(), await newcomer()];
  const channel = await channelOf(vera, 'slow_news');
  const { id } = await vera.say(channel.id, 'Ничего\nне случилось');
  const post = await oleg.post<Post>(`/api/messages/${id}/repost`, { text: 'Наконец-то' });
  // Each line of the channel's text gets its own quotation mark, not just the first.
  expect(post).toMatchObject({
    text: 'Наконец-то\n> Ничего\n> не случилось',
    repost: { title: 'slow_news', type: 'channel', message_id: id },
  });
  const { posts } = await vera.get<{ posts: Post[] }>(`/api/hashtags/search?scope=feed&tag=${encodeURIComponent('город')}`);
  expect(posts.map(({ text }) => text.split(' ')[0])).toEqual(['Иногда']);
});

test('a profile goes on behind its newest posts; comments reach whoever reads them; nobody is offered a channel that shut them out', async () => {
  const [vera, oleg] = [await newcomer(), await (await newcomer()).listen()];
  // Of days 0 to 51, the first page holds 51 down to 2, which leaves two for the request with
  // before.
  for (let n = 0; n < 52; n++) await vera.post('/api/posts', { text: `День ${n}`, media: [] });
  const posts = (more = '') => oleg.get<Post[]>(`/api/users/${vera.me.id}/posts${more}`);
  const newest = await posts();
  const rest = await posts(`?before=${newest.at(-1)?.id}`);
  expect([newest.length, rest.map(({ text }) => text)]).toEqual([50, ['День 1', 'День 0']]);

  const [{ id }] = newest;
  // Opening the comments is what makes Oleg a follower of them. He neither wrote the post nor
  // commented on it, so he would hear nothing otherwise.
  await oleg.get(`/api/posts/${id}/comments`);
  await vera.post(`/api/posts/${id}/comments`, { text: 'И ещё' });
  expect(await oleg.hear('post:comments')).toEqual({ id, count: 1 });

  const channel = await channelOf(vera, 'shut_news');
  // Written straight to the database, as a test can't gather so large an audience for the
  // suggestions.
  service.db.run`UPDATE chats SET audience = 1000000 WHERE id = ${channel.id}`;
  const offered = async () => (await oleg.get<FeedSuggestions>('/api/feed/suggestions')).channels.some((one) => one.id === channel.id);
  expect(await offered()).toBe(true);
  await oleg.post(`/api/chats/${channel.id}/join`);
  // The ban ends the membership too, so the channel would be offered again if only members were
  // left out.
  await vera.post(`/api/chats/${channel.id}/ban/${oleg.me.id}`, {});
  expect(await offered()).toBe(false);
});
