/*
 * Checks what becomes of bought posts when the post, its channel, its seller or its file goes
 * away, and who gets money back. Most tests start from `sold`, which makes a public channel with
 * one paid picture and a buyer who has joined and paid. Copies are made by timers, so the tests
 * poll the saved messages and don't expect them at once. Balances start at 1000, and the fee is 10
 * percent unless a test changes it.
 */
import { expect, test } from 'vitest';
import type { AbuseReport } from '#common/records/admin';
import type { Chat, Message, MusicTrack, UploadResult, UserMusic, WalletInfo } from '#common/types';
import { endChat } from '../chatlist/ending';
import { changeReaders } from '../chatlist/readers';
import type { ChatRow } from '../chats/tables';
import { expectSoundBooks, newcomer, PASSWORD, type Person, sampleOf, service, untie, useService } from '../testing';

useService();

async function fileOf({ token }: Person, name: string, type: string, body: string): Promise<string> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': type };
  const file = await fetch(`${service.url}/api/upload?name=${name}`, { method: 'PUT', body: sampleOf(type, body), headers });
  return ((await file.json()) as UploadResult).url;
}
/**
 * The random number gives each picture its own content, so the files of different posts can't be
 * mistaken for one another.
 */
const pictureOf = (who: Person) => fileOf(who, 'roof.png', 'image/png', `roof ${Math.random()}`);

/**
 * Counts the channels made by all tests here, as each public channel needs its own username.
 */
let names = 0;

/** A picture that somebody has bought in a channel of its author. */
async function sold(author: Person, buyer: Person, price = 10): Promise<{ chat: number; id: number; url: string }> {
  const chat = await author.post<Chat>('/api/chats', { type: 'channel', title: 'Крыши', is_public: true, username: `roofs_${++names}` });
  await buyer.post(`/api/chats/${chat.id}/join`);
  const url = await pictureOf(author);
  const { id } = await author.post<Message>(`/api/chats/${chat.id}/messages`, { type: 'image', media: { url }, price });
  await buyer.post(`/api/messages/${id}/unlock`);
  return { chat: chat.id, id: id as number, url };
}
/**
 * A chat with oneself is where saved messages are, and where the copies arrive.
 */
const savedOf = async (who: Person) => who.get<Message<'image'>[]>(`/api/chats/${(await who.chatWith(who)).id}/messages`);
const keptBy = async (who: Person) => (await savedOf(who)).map(({ media }) => media?.url);

test('a bought post stays with its buyer when it is deleted or its time is over, its author leaves or its channel goes', async () => {
  const [anna, gleb, boris, vera] = [await newcomer(), await newcomer(), await newcomer(), await newcomer()];
  // One post for each way to lose it: deleted by its author, out of time, a ban followed by the
  // end of the channel, the end of the channel alone, and a seller who closes their account.
  const posts = [
    await sold(anna, boris),
    await sold(anna, boris),
    await sold(anna, boris),
    await sold(anna, boris),
    await sold(gleb, boris),
  ];
  await vera.post(`/api/chats/${posts[0].chat}/join`);
  await anna.post('/api/messages/delete', { ids: [posts[0].id], for_all: true });
  // A timer set for time 0 is due at once, so the test doesn't wait for the post to run out.
  service.timers.set('message vanishes', 0, posts[1].id, posts[1].id);
  // The copies of the first two posts have to arrive before the next steps begin, which keeps the
  // order compared below.
  await expect.poll(async () => (await savedOf(boris)).length).toBe(2);
  // Boris is banned from a private channel, and can't see its posts any more.
  await anna.ask('PATCH', `/api/chats/${posts[2].chat}`, { is_public: false });
  await anna.post(`/api/chats/${posts[2].chat}/ban/${boris.me.id}`);
  // The third post was already copied because of the ban. Ending its channel as well must not make
  // a second copy.
  for (const { chat } of posts.slice(2, 4)) await anna.ask('DELETE', `/api/chats/${chat}`, { for_all: true });
  expect((await gleb.ask('DELETE', '/api/me', { password: PASSWORD })).status).toBe(200);

  // Compares the whole list, so a missing copy and a double one both fail.
  await expect.poll(() => keptBy(boris)).toEqual(posts.map(({ url }) => url));
  // The files have to outlive the posts they were sold with, or the copies would show nothing.
  for (const { url } of posts) expect((await fetch(service.url + url)).status).toBe(200);
  // This person joined the first channel but bought nothing there.
  expect(await savedOf(vera), 'nobody else gets anything').toEqual([]);
  const [copy] = await savedOf(boris);
  // A copy keeps its price, and paid messages can't be forwarded.
  expect((await boris.ask('POST', `/api/messages/${copy.id}/forward`, { chat_ids: [copy.chat_id] })).status, 'nor passes it on').toBe(400);
});

test('whatever a seller does with the file, its buyers have it', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const { id: chat } = await anna.chatWith(boris);
  const { id: other } = await anna.chatWith(vera);
  const sell = async (type: string, url: string) => {
    const { id } = await anna.post<Message>(`/api/chats/${chat}/messages`, { type, media: { url }, price: 10 });
    await boris.post(`/api/messages/${id}/unlock`);
    return url;
  };
  const seen = await sell('image', await pictureOf(anna));
  // The seller sends the same file again as a picture that can be opened once, and it is opened.
  // That must not take the file from the buyer of the first post.
  const { id } = await anna.post<Message>(`/api/chats/${other}/messages`, { type: 'image', media: { url: seen, once: true } });
  const { url: window } = await vera.post<{ url: string }>(`/api/messages/${id}/open-once`);
  expect((await fetch(service.url + window)).status).toBe(200);

  const shown = await sell('image', await pictureOf(anna));
  await anna.get('/api/verify');
  // The sold picture is now used as the photo for a verification, another use after which a file
  // might be let go.
  await anna.post('/api/verify', { first_name: 'Анна', last_name: 'Лунина', birth_date: '1990-01-01', photo: shown });

  const history = '12.03.24, 10:00 - Anna: Привет\n12.03.24, 10:01 - Boris: И тебе';
  // Here the sold file is a chat history, which its seller then imports.
  const brought = await sell('file', await fileOf(anna, 'chat.txt', 'text/plain', history));
  const { token } = await anna.post<{ token: string }>('/api/import/parse', { url: brought, name: 'chat.txt' });
  await anna.post('/api/import/run', { token, me: ['Anna'], title: 'Старое' });

  // Unused files are deleted in the order in which they were released: when the last one is gone, so are all others.
  const free = await pictureOf(anna);
  const { id: last } = await anna.post<Message>(`/api/chats/${chat}/messages`, { type: 'image', media: { url: free } });
  await anna.post('/api/messages/delete', { ids: [last], for_all: true });
  const status = async (url: string) => (await fetch(service.url + url)).status;
  // This unsold file was released last. Its 404 shows that the cleaning has got past the three
  // sold ones, so the check below can't pass merely by being too early.
  await expect.poll(() => status(free), { timeout: 10_000 }).toBe(404);
  expect(await Promise.all([seen, shown, brought].map(status))).toEqual([200, 200, 200]);
});

test('a channel that closes or gets a price leaves everybody what they have bought there, members or not', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const [closed, priced] = [await sold(anna, boris), await sold(anna, boris)];
  // This buyer doesn't join either channel: anybody can buy in a public one.
  for (const { id } of [closed, priced]) await vera.post(`/api/messages/${id}/unlock`);
  await anna.ask('PATCH', `/api/chats/${closed.chat}`, { is_public: false });
  await anna.post(`/api/chats/${priced.chat}/subprice`, { price: 100 });
  // Both changes shut out people who aren't members, so this buyer gets two copies, in the order
  // of the changes.
  await expect.poll(() => keptBy(vera)).toEqual([closed.url, priced.url]);
  expect(await keptBy(boris), 'a member sees it in its place').toEqual([]);

  // The channel ends before its buyers have their copies: they get one.
  const { id, url, chat } = await sold(anna, boris);
  await vera.post(`/api/messages/${id}/unlock`);
  // Both happen in one transaction, so no timer can run in between. The copy asked for when the
  // channel closed finds its purchase gone and is skipped, and the one asked for at the channel's
  // end is made: one copy for each buyer, not two.
  service.db.transaction(() => {
    const row = service.db.get('chats', chat) as ChatRow;
    endChat(service, changeReaders(service, row, { is_public: false }));
  });
  // The member gets a copy this time, because the channel itself is gone. The other buyer has this
  // one after the two from before.
  await expect.poll(() => Promise.all([keptBy(boris), keptBy(vera)])).toEqual([[url], [closed.url, priced.url, url]]);
});

/** Somebody reports a message, and the staff deletes it. */
async function removed(id: number, author: Person, reporter: Person): Promise<void> {
  // A new person becomes an admin directly in the database, so the author and the reporter play no
  // part in the decision.
  const judge = await newcomer();
  service.db.run`UPDATE users SET staff_role = 'admin' WHERE id = ${judge.me.id}`;
  await reporter.post('/api/reports', { kind: 'message', id, reason: 'fraud' });
  // The report is found by the author of the message, so there should be only one open report
  // about that author.
  const report = (await judge.get<AbuseReport[]>('/api/admin/reports')).find(({ target }) => target?.id === author.me.id);
  await judge.post(`/api/admin/reports/${report?.id}`, { action: 'resolve', delete: true });
}

test('a bought song sounds in its buyer’s music until the staff removes it, and nobody else gets it from there', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const { id: chat } = await anna.chatWith(boris);
  const url = await fileOf(anna, 'song.ogg', 'audio/ogg', 'OggS song');
  const { id } = await anna.post<Message>(`/api/chats/${chat}/messages`, { type: 'audio', media: { url }, price: 10 });
  await boris.post(`/api/messages/${id}/unlock`);
  await boris.post(`/api/music/from-message/${id}`);
  const [track] = await boris.get<MusicTrack[]>('/api/music');
  expect(track.url).toBe(url);
  await boris.post('/api/me/profile-track', { track_id: track.id });
  // The bought song plays for its buyer, but others find neither the song in the list nor the
  // profile track, though the buyer has set it.
  expect(await vera.get(`/api/music?user_id=${boris.me.id}`)).toEqual([]);
  expect((await vera.get<UserMusic>(`/api/users/${boris.me.id}/music`)).profile_track).toBeNull();

  const status = async (path: string, body: object, who = boris) => (await who.ask('POST', path, body)).status;
  const { id: talk } = await boris.chatWith(vera);
  const song = { type: 'audio', url };
  // The other person can't copy the track by its id either, and it looks to them as if there were
  // none.
  expect(await status(`/api/music/copy/${track.id}`, {}, vera)).toBe(404);
  // From here the buyer tries to pass the file on: in listed music, in a post, and in a chat, both
  // free and for a price. Each is refused.
  expect(await status('/api/music', { url, title: 'Песня', listed: true })).toBe(403);
  expect(await status('/api/posts', { text: '', media: [song] })).toBe(403);
  for (const more of [{}, { price: 5 }])
    expect(await status(`/api/chats/${talk}/messages`, { type: 'audio', media: song, ...more })).toBe(403);
  // One's own saved messages are the exception, as nobody else reads them.
  expect(await status(`/api/chats/${(await boris.chatWith(boris)).id}/messages`, { type: 'audio', media: song })).toBe(200);

  await removed(id as number, anna, boris);
  // The buyer saved this song by hand, so it isn't a copy known to the purchase. It still goes,
  // because it is found by its file.
  expect([await boris.get('/api/music'), await savedOf(boris)]).toEqual([[], []]);
});

test('what the staff removes for breaking the rules is paid back, also from what waits to be paid out', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  // After this sale the buyer has 500 and the author 1450: 1000 and the price of 500 without the
  // fee of 50.
  const { id, chat } = await sold(anna, boris, 500);
  // Boris has left the channel, and has a copy.
  await anna.ask('PATCH', `/api/chats/${chat}`, { is_public: false });
  await boris.ask('DELETE', `/api/chats/${chat}`);
  await expect.poll(() => savedOf(boris)).toHaveLength(1);
  untie(anna);
  // Asks for everything the author has, so the refund can't be paid from the balance alone.
  await anna.post('/api/wallet/withdraw', { amount: 1450, method: 'phone', card: '+79991234567' });
  const vera = await newcomer();
  // The channel is public again, so that somebody who isn't a member can see the post and report
  // it.
  await anna.ask('PATCH', `/api/chats/${chat}`, { is_public: true, username: 'roofs_again' });
  await removed(id, anna, vera);
  const balance = async (who: Person) => (await who.get<WalletInfo>('/api/wallet')).balance;
  // The 1450 come back from the withdrawal, and 450 of them go to the refund, which leaves the
  // author 1000. The buyer gets the full 500, with the fee, and loses the copy.
  expect([await balance(boris), await balance(anna), await savedOf(boris)]).toEqual([1000, 1000, []]);
  expectSoundBooks(service.db);
});

test('the fee that an author was told holds when it rises', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: chat } = await anna.chatWith(boris);
  const { id } = await anna.post<Message>(`/api/chats/${chat}/messages`, {
    type: 'image',
    media: { url: await pictureOf(anna) },
    price: 100,
  });
  // The post was published when the fee was 10 percent. The new value comes after that and before
  // the sale.
  service.db.put('settings', { name: 'content_fee', value: '50' });
  await boris.post(`/api/messages/${id}/unlock`);
  // The author gets 100 without the old fee of 10. With the new fee it would be 1050.
  expect((await anna.get<WalletInfo>('/api/wallet')).balance).toBe(1090);
  expectSoundBooks(service.db);
});
