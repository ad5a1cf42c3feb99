/*
 * Plugs a made-up area of riddles into a running service and plays it through with two people, to
 * show that an area can bring its own table, message kind, bot, routes, timer and frames. Posting
 * a riddle adds a row to `test_riddles` and sets a timer. A right guess adds the reader to
 * `solved_by`, and from then on that list decides who is shown the answer. The same list feeds the
 * count in a user's bio.
 */
import { expect, test } from 'vitest';
import type { Chat, Message, PollMedia, User } from '#common/types';
import * as check from './base/check';
import { refuse } from './base/refusal';
import type { Body } from './base/routes';
import type { Area, Service } from './base/service';
import { sendFile } from './base/web';
import { tellReaders } from './chats/members';
import { seenMessage } from './messages/access';
import { post } from './messages/posting';
import { messageFor, messageForEach } from './messages/records';
import type { MessageRow } from './messages/tables';
import { newcomer, service, useService } from './testing';

/**
 * One row per riddle. `id` is the id of the message itself, so the row goes when the message is
 * deleted.
 */
interface Riddle {
  id: number;
  solved_by: number[];
}

declare module './base/database' {
  interface Tables {
    test_riddles: Riddle;
  }
}

declare module './base/timers' {
  interface Due {
    'test riddle ends': { id: number };
  }
}

/** An area that uses everything an area can have: riddles whose answer shows only to those who have guessed it. */
const riddles = {
  needs: ['messages', 'bots'],
  steps: [
    'CREATE TABLE test_riddles (id INTEGER PRIMARY KEY REFERENCES messages ON DELETE CASCADE)',
    `ALTER TABLE test_riddles ADD COLUMN solved_by JSON NOT NULL DEFAULT '[]'`,
  ],
  kinds: {
    riddle: {
      // The sender's `answer` is stored as `explanation`, the field that `show` hides and that a
      // guess is compared with.
      check: (_: Service, sent: Body) => ({
        question: check.text(sent.question, 'Загадка', 100, 1),
        explanation: check.text(sent.answer, 'Ответ', 100, 1),
      }),
      // Builds the media for one reader. An `undefined` field is dropped from JSON, so whoever
      // hasn't solved the riddle gets no `explanation` at all.
      show: ({ db }: Service, { id, media }: MessageRow, reader: number) =>
        db.get('test_riddles', id)?.solved_by.includes(reader) ? media : { ...media, explanation: undefined },
    },
  },
  bots: [{ name: 'Сфинкс', username: 'sphinx_bot', answer: (_, text, user) => `${user.name}, ${text.toLowerCase()}?` }],
  start(service) {
    const { db, events, realtime, routes, timers } = service;
    events.on('posted', ({ message }) => {
      // The event also tells of messages of other kinds. The cast lets the type be compared with a
      // kind that this test made up.
      if ((message.type as string) !== 'riddle') return;
      db.add('test_riddles', { id: message.id, solved_by: [] });
      timers.set('test riddle ends', Date.now() + 50, { id: message.id });
    });
    timers.on('test riddle ends', ({ id }) => {
      // The message may have been deleted before the timer ran out. Then nothing is posted.
      const message = db.get('messages', id);
      if (message) post(service, { chat_id: message.chat_id, type: 'system', text: 'Время вышло' });
    });
    routes.on('POST /api/riddles/:id', ({ me, id, body }) => {
      const { message } = seenMessage(service, id, me);
      const riddle = db.get('test_riddles', id) ?? refuse(404, 'Загадки нет');
      db.change('test_riddles', riddle, { solved_by: [...riddle.solved_by, me.id] });
      // The refusal also undoes the change above.
      if (body.answer !== (message.media as PollMedia).explanation) refuse(400, 'Не угадали');
      // Comes after the change to `solved_by`, so the solver's copy already has the answer while
      // the copies of others still lack it.
      tellReaders(service, message, 'message_edit', messageForEach(service, message));
      return messageFor(service, message, me.id);
    });
    routes.openAsync('GET /api/riddles/sound', (call) => sendFile(call, import.meta.filename, { 'Content-Type': 'audio/mpeg' }));
    realtime.hear('riddle hint', ({ me, body }) => {
      realtime.send([check.id(body.to, 'Кому')], 'notify', { kind: 'hint', text: me.name });
    });
    events.on('user record', ({ record, user }) => {
      // `json_each` gives one row for each id in a list: with the lists [7, 9] and [7], user 7
      // gets 2.
      record.bio = `Разгадано: ${db.number`SELECT count(*) FROM test_riddles, json_each(solved_by) WHERE value = ${user.id}`}`;
    });
  },
} as Area;

// Areas in folders are named after their folder. This one has none, so the name is added here.
useService({ areas: [{ ...riddles, name: 'riddles' }] });

test('an area brings a kind of message that looks different to each reader, with timers, frames, a bot and fields for others', async () => {
  const [anna, boris] = [await (await newcomer()).listen(), await (await newcomer()).listen()];
  const { id: chat } = await anna.chatWith(boris);
  const media = { question: 'Висит груша', answer: 'Лампочка' };
  expect((await anna.ask('POST', `/api/chats/${chat}/messages`, { type: 'riddle', media: { question: 5 } })).status).toBe(400);
  const { id } = await anna.post<Message>(`/api/chats/${chat}/messages`, { type: 'riddle', media });
  expect((await boris.hear<Message>('message')).media).toEqual({ question: 'Висит груша' });

  expect((await boris.ask('POST', `/api/riddles/${id}`, { answer: 'Груша' })).status).toBe(400);
  expect(await boris.post(`/api/riddles/${id}`, { answer: 'Лампочка' })).toMatchObject({ media: { explanation: 'Лампочка' } });
  expect((await boris.hear<Message>('message_edit')).media).toHaveProperty('explanation');
  expect((await anna.hear<Message>('message_edit')).media).not.toHaveProperty('explanation');
  // Boris guessed wrong once and right once. A 2 here would mean that the refused guess had left
  // its change behind.
  expect(await anna.get<User>(`/api/users/${boris.me.id}`)).toMatchObject({ bio: 'Разгадано: 1' });
  expect(await anna.hear('message', ({ type }: Message) => type === 'system')).toMatchObject({ text: 'Время вышло' });

  boris.send('riddle hint', { to: anna.me.id });
  expect(await anna.hear('notify')).toEqual({ kind: 'hint', text: boris.me.name });
  const sphinx = service.db.number`SELECT id FROM users WHERE username = 'sphinx_bot'`;
  const { id: temple } = await anna.post<Chat>('/api/chats/private', { user_id: sphinx });
  await anna.say(temple, 'Кто утром');
  expect(await anna.hear('message', ({ sender }: Message) => sender?.id === sphinx)).toMatchObject({ text: `${anna.me.name}, кто утром?` });

  // Both ends of a range count, so 0-5 asks for six bytes, the length of `import`. The route sends
  // this very source file, so the result depends on how the file begins.
  const part = await fetch(`${service.url}/api/riddles/sound`, { headers: { Range: 'bytes=0-5' } });
  expect([part.status, await part.text()]).toEqual([206, 'import']);
});
