/*
 * Plays the games through the service's requests, as several people in one chat would, and
 * compares what each of them gets to see. The tests cover turns, places and rematches, hidden
 * choices, dice, and the results of the bot's game. Every test makes its own people and chat, but
 * the helper that begins a game reads the newest game message of the whole database, so games have
 * to be started one after another.
 */
import { expect, test } from 'vitest';
import type { Chat, GameMedia, Message } from '#common/types';
import { ask, groupOf, newcomer, type Person, service, useService } from '../testing';

useService();

/** Starts a game and returns the id of its message. */
async function begin(who: Person, chat: number, game: string, more = {}): Promise<number> {
  await who.post(`/api/chats/${chat}/game`, { game, ...more });
  // When a request for a rematch leads to one that is already open, no message is added, and this
  // gives the id of the open one.
  return service.db.number`SELECT max(id) FROM messages WHERE type = 'game'`;
}

/**
 * Reads the game through the list of messages, so the test sees what this person is shown and not
 * what is stored.
 */
const seen = async (who: Person, chat: number, id: number): Promise<GameMedia> =>
  (await who.get<Message<'game'>[]>(`/api/chats/${chat}/messages`)).find((message) => message.id === id)?.media as GameMedia;

test('noughts and crosses: the free place goes to whoever moves first, and only good moves count', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const { id: chat } = await groupOf(anna, boris, vera);
  const id = await begin(anna, chat, 'ttt');
  const move = async (who: Person, cell: unknown, key?: string) =>
    (await who.ask('POST', `/api/messages/${id}/game`, { cell, key })).status;
  // Anna has place 0 and the first turn. The refused move doesn't give Boris the second place yet.
  expect(await move(boris, 0), 'crosses begin').toBe(400);
  // Both requests carry the same key. Were the second taken for a new move, it would be refused,
  // as it is no longer Anna's turn.
  for (const _ of ['the move', 'the same, sent again by the browser']) expect(await move(anna, 0, 'first')).toBe(200);
  expect(await move(anna, 1), 'nobody plays against themselves').toBe(400);
  expect(await move(boris, 0), 'the cell is taken').toBe(400);
  expect(await move(boris, 3)).toBe(200);
  expect(await move(anna, 1)).toBe(200);
  // Both places are taken by now, so Vera is refused for her place, before turns or cells are
  // looked at.
  expect(await move(vera, 4), 'two play').toBe(403);
  // It is Boris's turn, so these are refused for the cell itself. Cell 4 is free, but as a text it
  // doesn't count.
  for (const cell of [9, -1, 'length', '4', 1.5]) expect(await move(boris, cell), `${cell}`).toBe(400);
  await move(boris, 4);
  await move(anna, 2);
  // Crosses went to 0, 1 and 2, noughts to 3 and 4.
  const won = { board: 'xxxoo....', winner: anna.me.id, line: [0, 1, 2], last: 2, players: [anna.me.id, boris.me.id] };
  expect(await seen(vera, chat, id)).toMatchObject(won);
  expect(await move(boris, 5)).toBe(400);

  // Vera can see the game but didn't play in it.
  expect((await vera.ask('POST', `/api/chats/${chat}/game`, { game: 'ttt', rematch_of: id })).status).toBe(403);
  // Boris is first in the new game because the places are swapped, not because he was the one to
  // ask.
  const next = await begin(boris, chat, 'ttt', { rematch_of: id });
  expect(await begin(anna, chat, 'ttt', { rematch_of: id }), 'both ask for it, and get one').toBe(next);
  expect(await seen(anna, chat, next)).toMatchObject({ players: [boris.me.id, anna.me.id], turn: 0 });
  for (const [who, cell] of [
    [boris, 0],
    [anna, 3],
    [boris, 1],
    [anna, 4],
    [boris, 2],
  ] as const)
    await who.post(`/api/messages/${next}/game`, { cell });
  expect(await begin(anna, chat, 'ttt', { rematch_of: id }), 'once that one is over, there is another').toBeGreaterThan(next);
});

test('rock, paper, scissors: no choice is told before both have made one', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: chat } = await anna.chatWith(boris);
  const id = await begin(anna, chat, 'rps');
  const pick = (who: Person, sign: string) => who.ask('POST', `/api/messages/${id}/game`, { pick: sign });
  await pick(boris, 'p');
  // Anna learns that Boris has chosen, but not what.
  expect(await seen(anna, chat, id)).toMatchObject({ picked: [boris.me.id], picks: {} });
  expect((await pick(boris, 'r')).status).toBe(400);
  // Playing on in a copy doesn't reveal it either.
  const { id: notes } = await anna.chatWith(anna);
  const [copy] = await anna.post<Message<'game'>[]>(`/api/messages/${id}/forward`, { chat_ids: [notes] });
  // The copy starts without Boris's choice, so Anna's is the first one there and the round stays
  // open. Had his been kept, hers would end the round and show both.
  await anna.post(`/api/messages/${copy.id}/game`, { pick: 's' });
  expect(await seen(anna, notes, copy.id as number)).toMatchObject({ picked: [anna.me.id], picks: {} });
  await pick(anna, 's');
  // Anna sits at place 0, and scissors beat paper, so the first number of the score goes up.
  expect(await seen(boris, chat, id)).toMatchObject({
    result: anna.me.id,
    score: [1, 0],
    picks: { [anna.me.id]: 's', [boris.me.id]: 'p' },
  });
  // The second request finds a round that is already open and leaves it, so the game is in round 2
  // and not 3.
  for (const who of [anna, boris]) await who.post(`/api/messages/${id}/game/next`);
  expect(await seen(anna, chat, id)).toMatchObject({ round: 2, picked: [], score: [1, 0] });
});

test('dice fall on the service, and nobody sends a value of their own', async () => {
  const anna = await newcomer();
  const { id: chat } = await anna.chatWith(anna);
  // A dice message with a value in it is refused by the ordinary way of sending.
  const own = await anna.ask('POST', `/api/chats/${chat}/messages`, { type: 'dice', media: { emoji: '🎰', value: 64 } });
  expect(own.status).toBe(400);
  expect((await anna.ask('POST', `/api/chats/${chat}/dice`, { emoji: '🧊' })).status).toBe(400);
  const values = new Set<number>();
  // Throws until six different values have come up. A value outside 1 to 6 would take up a place
  // in the set and show in the comparison below.
  while (values.size < 6) values.add((await anna.post<Message<'dice'>>(`/api/chats/${chat}/dice`, { emoji: '🎲' })).media?.value ?? 0);
  expect([...values].sort()).toEqual([1, 2, 3, 4, 5, 6]);
  // The key is the same both times, so the second request gets the first throw back.
  const once = () => anna.post<Message<'dice'>>(`/api/chats/${chat}/dice`, { emoji: '🎰', key: 'one tap' });
  expect(await once(), 'a request that arrives twice is one throw').toEqual(await once());
});

test("a bot's game runs on a page of its own and keeps the best results", async () => {
  // Anna has to listen before she writes to the bot, or its answer could come unheard.
  const [anna, boris] = [await (await newcomer()).listen(), await newcomer()];
  const bot = service.db.number`SELECT id FROM users WHERE username = 'express_bot'`;
  const { id: own } = await anna.post<Chat>('/api/chats/private', { user_id: bot });
  await anna.say(own, '/play');
  const offer = await anna.hear<Message<'game'>>('message', ({ type }) => type === 'game');
  const { id: shared } = await anna.chatWith(boris);
  // The game is played in the forwarded copy, where both are members, so the results belong to the
  // copy's id.
  const [{ id }] = await anna.post<Message[]>(`/api/messages/${offer.id}/forward`, { chat_ids: [shared] });

  // Takes the way of a real player: get the address, open the page, then send the score with
  // nothing but the key from that address.
  const finish = async (who: Person, score: number) => {
    const { url } = await who.post<{ url: string }>(`/api/messages/${id}/game/play`);
    const page = await fetch(service.url + url);
    expect([page.status, page.headers.get('Content-Security-Policy')]).toEqual([200, expect.stringContaining("default-src 'none'")]);
    return (await ask('POST', '/api/games/score', { key: new URL(url, service.url).searchParams.get('key'), score })).body;
  };
  await finish(anna, 120);
  await finish(boris, 300);
  expect(await finish(boris, 90)).toEqual({ best: 300 });
  const { list } = await anna.get<{ list: object[] }>(`/api/messages/${id}/game/scores`);
  expect(list).toMatchObject([
    { position: 1, user: { id: boris.me.id }, score: 300 },
    { position: 2, user: { id: anna.me.id }, score: 120 },
  ]);
  // The best results come with the message itself, without a request for the whole table.
  expect((await seen(anna, shared, id as number)).top?.[0]).toEqual({ name: boris.me.name, score: 300 });
  expect((await ask('POST', '/api/games/score', { key: 'guessed', score: 1 })).status).toBe(404);
});
