/*
 * Runs polls, quizzes and checklists through the HTTP API with fresh users for every test. A
 * message is put into a chat, people vote or tick, and its media is then read back as one
 * particular person, because the same poll looks different to its author, a voter and an onlooker.
 * The requests that should be refused go through ask, which gives the status; post and get hand
 * over the body directly.
 */
import { expect, test } from 'vitest';
import type { ChecklistMedia, Message, PollMedia } from '#common/types';
import { groupOf, newcomer, type Person, useService } from '../testing';

useService();

const put = async (who: Person, chat: number, type: 'poll' | 'checklist', media: object): Promise<number> =>
  (await who.post<Message>(`/api/chats/${chat}/messages`, { type, media })).id as number;

/**
 * Reads through the chat's message list, so the result is what this person is shown, not what the
 * service stores.
 */
const seen = async <M>(who: Person, chat: number, id: number): Promise<M> =>
  (await who.get<Message[]>(`/api/chats/${chat}/messages`)).find((message) => message.id === id)?.media as M;

/**
 * The option is unknown on purpose, so that malformed values can be sent as well.
 */
const vote = (who: Person, id: number, option: unknown) => who.ask<Message<'poll'>>('POST', `/api/messages/${id}/vote`, { option });

const votes = ({ options = [] }: PollMedia) => options.map((option) => option.votes);

test('an anonymous poll tells how many voted, and nobody but oneself by name', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const { id: chat } = await groupOf(anna, boris, vera);
  const id = await put(anna, chat, 'poll', { question: 'Когда?', options: ['Утром', 'Днём', 'Вечером'], multiple: true });
  // Sent together, so no vote may overwrite another. Boris votes twice, which makes three votes by
  // two people.
  await Promise.all([vote(vera, id, 2), vote(boris, id, 0), vote(boris, id, 2)]);

  const own = votes(await seen(boris, chat, id));
  expect(own[0]).toEqual([boris.me.id]);
  expect(own[2]).toHaveLength(2);
  expect(own[2]).toContain(boris.me.id);
  const others = votes(await seen(anna, chat, id)) as number[][];
  expect(new Set(others.flat()).size).toBe(2);
  expect(others.flat().every((voter) => voter < 0)).toBe(true);

  await vote(boris, id, 0);
  expect(votes(await seen(boris, chat, id))[0], 'several answers are taken back one by one').toEqual([]);
  const choose = (on: number[], off: number[]) => boris.post(`/api/messages/${id}/vote`, { on, off });
  // With on and off the wanted state is named, not flipped, so the second round changes nothing.
  // Boris had option 2 left and ends with option 1 alone.
  for (const _ of [1, 2]) await choose([1], [2]);
  expect(votes(await seen(boris, chat, id)).map((some) => some?.includes(boris.me.id))).toEqual([false, true, false]);
  // With three options the valid indexes are 0 to 2, and they must be whole numbers, not strings.
  for (const option of [3, -1, '1', 0.5]) expect((await vote(anna, id, option)).status, `${option}`).toBe(400);
  // To someone outside the chat the message doesn't exist, hence 404 and not 403.
  expect((await vote(await newcomer(), id, 0)).status).toBe(404);
});

test('an open poll has one vote of each, and the last one counts', async () => {
  const [anna, boris] = [await newcomer(), await newcomer()];
  const { id: chat } = await anna.chatWith(boris);
  const id = await put(anna, chat, 'poll', { question: 'Чай?', options: ['Да', 'Нет'], anonymous: false });
  // The second 1 repeats the choice and doesn't take it back, unlike in a poll with several
  // answers.
  for (const option of [0, 1, 1]) await vote(boris, id, option);
  expect(votes(await seen(anna, chat, id))).toEqual([[], [boris.me.id]]);
  const [copy] = await anna.post<Message<'poll'>[]>(`/api/messages/${id}/forward`, { chat_ids: [chat] });
  expect(votes(copy.media as PollMedia), 'passed on, it begins anew').toEqual([[], []]);
});

test('the right answer of a quiz is known to its author and to those who have answered', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await (await newcomer()).listen()];
  const { id: chat } = await groupOf(anna, boris, vera);
  // Asks for several answers too, yet the last line of this test expects a quiz to accept just
  // one.
  const quiz = { question: 'Два и два?', options: ['Три', 'Четыре'], quiz: true, correct: 1, explanation: 'По пальцам', multiple: true };
  const id = await put(anna, chat, 'poll', quiz);
  const secret = { correct: 1, explanation: 'По пальцам' };
  expect(await seen(anna, chat, id)).toMatchObject(secret);
  expect(await seen(boris, chat, id)).not.toHaveProperty('correct');
  const { id: notes } = await boris.chatWith(boris);
  const [copy] = await boris.post<Message<'poll'>[]>(`/api/messages/${id}/forward`, { chat_ids: [notes] });
  expect(copy.media, 'whoever passes it on learns nothing').not.toHaveProperty('correct');
  // A vote on the copy must not reveal the answer, or forwarding would be a way to peek before
  // answering the original.
  expect((await vote(boris, copy.id as number, 0)).body.media, 'nor by trying it out there').not.toHaveProperty('correct');

  expect((await vote(boris, id, 0)).body.media).toMatchObject(secret);
  // Once Boris has answered the original, his earlier copy shows the answer as well.
  expect(await seen(boris, notes, copy.id as number)).toMatchObject(secret);
  // Vera hasn't answered. The edit sent to her after Boris's vote has the new count, but must not
  // carry the answer.
  const told = await vera.hear<Message<'poll'>>('message_edit');
  expect(votes(told.media as PollMedia)[0]).toHaveLength(1);
  expect(told.media).not.toHaveProperty('correct');
  // The same answer again is accepted without being taken back; a different one is refused.
  expect((await vote(boris, id, 0)).status, 'a request may come twice').toBe(200);
  expect((await vote(boris, id, 1)).status, 'one answer is all').toBe(400);
});

// In order: a blank question, a single option, a blank option, eleven options, a quiz without its
// answer, and an answer index of 2 where only 0 and 1 exist.
test.each([
  [{ question: ' ', options: ['Да', 'Нет'] }],
  [{ question: 'Что?', options: ['Да'] }],
  [{ question: 'Что?', options: ['Да', ' '] }],
  [{ question: 'Что?', options: Array(11).fill('Да') }],
  [{ question: 'Что?', options: ['Да', 'Нет'], quiz: true }],
  [{ question: 'Что?', options: ['Да', 'Нет'], quiz: true, correct: 2 }],
])('%o is no poll', async (media) => {
  const anna = await newcomer();
  const { id } = await anna.chatWith(anna);
  expect((await anna.ask('POST', `/api/chats/${id}/messages`, { type: 'poll', media })).status).toBe(400);
});

test('a checklist is kept together, as far as its author allows it', async () => {
  const [anna, boris, vera] = [await newcomer(), await newcomer(), await newcomer()];
  const { id: chat } = await groupOf(anna, boris, vera);
  const change = (who: Person, id: number, body: object) => who.ask('POST', `/api/messages/${id}/checklist`, body);
  const id = await put(anna, chat, 'checklist', { title: '', items: ['Палатка', 'Котёл'] });
  // The explicit done makes the request repeatable. Without it, as further below, toggle flips the
  // item.
  const tick = { action: 'toggle', item: 1, done: true };
  // Both tick the same item, and neither undoes it.
  await Promise.all([change(boris, id, tick), change(vera, id, tick)]);
  await change(vera, id, { action: 'add', text: 'Спички' });
  // Either of the two may be recorded as the one who did it, so only the types of done_by and
  // done_name are checked. The empty title has become the default one, and the added item got the
  // next id, 3.
  const { title, items } = await seen<ChecklistMedia>(anna, chat, id);
  expect(title).toBe('Список дел');
  expect(items).toEqual([
    { id: 1, text: 'Палатка', done_by: expect.any(Number), done_name: expect.any(String) },
    { id: 2, text: 'Котёл' },
    { id: 3, text: 'Спички' },
  ]);
  await change(anna, id, { action: 'toggle', item: 1 });
  expect((await seen<ChecklistMedia>(anna, chat, id)).items?.[0]).toEqual({ id: 1, text: 'Палатка' });

  // Starts with fifty items, so that the author's own attempt to add one more meets the limit and
  // not a missing right.
  const own = await put(anna, chat, 'checklist', { items: Array(50).fill('Дело'), others_mark: false, others_add: false });
  for (const body of [tick, { action: 'add', text: 'Ещё' }]) expect((await change(boris, own, body)).status).toBe(403);
  // This tick also matters for the copy below, whose first item must come out undone.
  expect((await change(anna, own, tick)).status).toBe(200);
  expect((await change(anna, own, { action: 'add', text: 'Ещё' })).status, 'fifty is the end').toBe(400);
  const [copy] = await boris.post<Message<'checklist'>[]>(`/api/messages/${own}/forward`, { chat_ids: [(await boris.chatWith(boris)).id] });
  expect(copy.media?.items?.[0], 'what is done stays in its chat').toEqual({ id: 1, text: 'Дело' });
});
