/*
 * Walks one person through the whole check over the API: repeated messages make them a suspect,
 * writing is refused, a wrong answer brings a new puzzle, and a right one lets them write again.
 * The steps share the server's state, so their order matters.
 */
import { expect, test } from 'vitest';
import type { Bot } from '#common/records/bots';
import type { BotCheck, Puzzle } from '#common/records/gates';
import type { Chat } from '#common/types';
import { newcomer, useService } from '../testing';

useService();

test('whoever repeats themselves like a program proves that they are a person, and goes on', async () => {
  const [vera, oleg] = [await newcomer(), await newcomer()];
  const bot = await vera.post<Bot>('/api/mybots', { name: 'Викторина', username: 'quiz_bot' });
  const game = await vera.post<Chat>('/api/chats/private', { user_id: bot.id });
  // Repeats to a bot don't count, since its keyboard sends the same text with each press.
  for (let at = 0; at < 20; at++) await vera.say(game.id, 'Следующий вопрос');
  const { id } = await vera.chatWith(oleg);
  expect(await vera.get('/api/botcheck')).toMatchObject({ required: false });
  for (let at = 0; at < 12; at++) await vera.say(id, 'Купите слона');
  // A different text is refused too, because the suspicion is tied to the person and not to the
  // words.
  const refused = await vera.ask('POST', `/api/chats/${id}/messages`, { type: 'text', text: 'Да что такое' });
  expect(refused).toMatchObject({ status: 403, body: { bot_check: true } });
  await oleg.say(id, 'Не хочу слона');

  let puzzle: Puzzle = await vera.get<BotCheck>('/api/botcheck');
  const answer = (picks: number[]) => vera.ask<{ next: Puzzle }>('POST', '/api/botcheck', { picks });
  // A puzzle has two to four right items, so picking all nine is wrong every time.
  const wrong = await answer([0, 1, 2, 3, 4, 5, 6, 7, 8]);
  expect(wrong).toMatchObject({ status: 403, body: { next: { items: expect.any(Array) } } });
  // The refusal has already replaced the puzzle on the server, so the old items are of no use.
  puzzle = wrong.body.next;
  const kinds: Record<string, string> = {
    животных: '🐶🦊🐼🐸🐱🦉',
    едет: '🚗🚲🚂🚌🛵🚜',
    едят: '🍎🍕🥕🧀🍞🍇',
    инструменты: '🎸🎺🎻🥁🎹🪗',
  };
  const wanted = Object.entries(kinds).find(([word]) => puzzle.prompt.includes(word))![1];
  const picks = puzzle.items.flatMap((item, at) => (wanted.includes(item) ? [at] : []));
  // A right answer that comes too fast counts as wrong, and there is a new puzzle.
  await new Promise((done) => setTimeout(done, 1050));
  // The order of the picks doesn't matter: the server sorts both lists before comparing them.
  expect((await answer(picks.toReversed())).status).toBe(200);
  await vera.say(id, 'Я человек');
});
