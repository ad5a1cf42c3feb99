/*
 * Adds polls and quizzes as a kind of message: it checks a new poll, stores votes in a table of
 * their own and builds the view that each reader gets. The poll itself lies in the message's media
 * without any votes; `pollFor` joins the two at reading time and decides whether the right answer
 * may be shown. A vote goes through `choose`, is stored or deleted, and is then sent to the chat's
 * readers as an edited message.
 */
import { LENGTHS, MOST_OF } from '#common/limits';
import type { PollMedia } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body } from '../base/routes';
import type { Area, Service } from '../base/service';
import type { Step } from '../base/steps';
import { mayMeet } from '../chats/access';
import { tellReaders } from '../chats/members';
import { ownMessage } from '../messages/access';
import { numberNow } from '../messages/moving';
import { messageFor, messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';

/** Polls and quizzes. */

interface VoteRow {
  /**
   * One row per person and message, however many options they chose.
   */
  message_id: number;
  user_id: number;
  /** Positions of the chosen options. */
  choices: number[];
}

declare module '../base/database' {
  interface Tables {
    votes: VoteRow;
  }
}

const steps: Step[] = [
  `CREATE TABLE votes (
     message_id INTEGER NOT NULL REFERENCES messages ON DELETE CASCADE,
     user_id INTEGER NOT NULL,
     choices JSON NOT NULL,
     PRIMARY KEY (message_id, user_id)
   ) WITHOUT ROWID;`,
];

/**
 * `in` tests an array's positions, so with three options 0, 1 and 2 pass, while -1, 3, 1.5 and '1'
 * are refused.
 */
const place = (value: unknown, options: unknown[]): number =>
  Number.isInteger(value) && (value as number) in options ? (value as number) : refuse(400, 'Такого варианта нет');

function checkPoll(_: Service, sent: Body): PollMedia {
  const texts = check.list(sent.options, 'Варианты', MOST_OF.answers).map((option) => check.text(option, 'Вариант', LENGTHS.answer, 1));
  if (texts.length < 2) refuse(400, 'Нужно хотя бы два варианта');
  // Only a literal true makes a quiz, and a quiz never takes several answers. Anonymity is the
  // reverse: it holds unless false is sent.
  const quiz = sent.quiz === true;
  return {
    question: check.text(sent.question, 'Вопрос', LENGTHS.question, 1),
    options: texts.map((text) => ({ text })),
    anonymous: sent.anonymous !== false,
    multiple: !quiz && sent.multiple === true,
    ...(quiz && {
      quiz,
      correct: place(sent.correct, texts),
      explanation: check.text(sent.explanation, 'Пояснение', LENGTHS.explanation) || undefined,
    }),
  };
}

/** The stored media. A forwarded quiz knows the original in `copy_of`. */
interface KeptPoll extends PollMedia {
  /**
   * The id of the message first copied, which stays the same when a copy is forwarded again.
   */
  copy_of?: number;
}

function pollFor({ db }: Service, message: MessageRow, reader: number): PollMedia {
  const { correct, explanation, options = [], copy_of, ...media } = message.media as KeptPoll;
  // Sorted by choice: in order of the votes, the made-up ids of an anonymous poll would reveal who has voted when.
  const votes = db.all<VoteRow>`SELECT * FROM votes WHERE message_id = ${message.id} ORDER BY choices`;
  // In an anonymous poll others get negative ids from their place in the list: with three votes,
  // the second being the reader's, the ids are -1, the reader's own, -3. A person with several
  // choices has the same id under each of them.
  const voters = votes.map(({ user_id, choices }, at) => ({ choices, id: media.anonymous && user_id !== reader ? -at - 1 : user_id }));
  const votesFor = (option: number) => voters.filter(({ choices }) => choices.includes(option)).map(({ id }) => id);
  // Whoever forwards a quiz isn't its author, and doesn't see the answer.
  const wrote = message.sender_id === reader && !message.forward_from;
  const answered = votes.some(({ user_id }) => user_id === reader);
  // Answering a copy doesn't reveal the answer to somebody who can still answer the original.
  const first = answered && copy_of ? db.get('messages', numberNow({ db }, copy_of)) : undefined;
  // True for a member of the original's chat who neither wrote the original nor voted there. If
  // the original no longer exists, answering the copy is enough.
  const waits = first && first.sender_id !== reader && !!db.get('members', first.chat_id, reader) && !db.get('votes', first.id, reader);
  const knows = wrote || (answered && !waits);
  // Without the right to know, both keys are absent from the record, so a client can't find the
  // answer in it.
  return { ...media, options: options.map(({ text }, at) => ({ text, votes: votesFor(at) })), ...(knows && { correct, explanation }) };
}

/** The new choice. With several answers, `on` and `off` change it; otherwise the last one counts. */
function choose({ quiz, multiple }: PollMedia, before: number[], on: number[], off: number[]): number[] {
  // Sending the same answer again is allowed: after [1], another [1] passes and [2] is refused.
  if (quiz && before.length && on.some((one) => !before.includes(one))) refuse(400, 'Вы уже ответили');
  // The last of several new answers wins, so [0, 2] gives [2]. `off` has no effect here: without a
  // new answer the earlier vote stays.
  if (!multiple) return on.length ? on.slice(-1) : before;
  // From [0, 2] with 0 taken off and 1 put on comes [1, 2]. An option in both lists stays chosen,
  // since `on` is added last.
  return [...new Set([...before.filter((one) => !off.includes(one)), ...on])].sort();
}

function start(service: Service): void {
  const { db, routes } = service;
  routes.on('POST /api/messages/:id/vote', ({ me, id, body }) => {
    const { message, chat, member } = ownMessage(service, id, me);
    mayMeet(service, chat, member);
    if (message.type !== 'poll') refuse(400, 'Это не опрос');
    const media = message.media as PollMedia;
    const before = db.get('votes', id, me.id)?.choices ?? [];
    // Positions are checked against the stored options, not against anything in the request.
    const placeOf = (value: unknown) => place(value, media.options ?? []);
    const { on, off } = check.choices(body, 'option', MOST_OF.answers, placeOf, (one) => before.includes(one));
    const choices = choose(media, before, on, off);
    // Taking off the last answer of a multiple poll leaves nothing, and the row goes, so the
    // person counts as not having voted.
    if (choices.length) db.put('votes', { message_id: id, user_id: me.id, choices });
    else db.delete('votes', id, me.id);
    // Readers can't share one record: the ids of voters and the right answer depend on who is
    // looking.
    tellReaders(service, message, 'message_edit', messageForEach(service, message));
    return messageFor(service, message, me.id);
  });
}

/** Votes in the first data: who has chosen the first option, the second, and so on. */
const SEEDED: Record<string, string[]> = {
  'Что берём на завтрак в первый день?': ['gleb timur kostya', 'lena sonya marina', 'ilya'],
  'Какая самая большая глубина Ладоги?': ['timur sonya', 'gleb lena ilya', 'marina'],
};

export default {
  needs: ['messages'],
  steps,
  start,
  kinds: {
    poll: {
      check: checkPoll,
      show: pollFor,
      // The spread comes second on purpose: media that already has a `copy_of` overrides the new
      // id, so a chain of forwards leads back to the first message.
      copied: ({ id, media }) => ({ copy_of: id, ...(media as KeptPoll) }),
    },
  },
  notes: {
    // The note 'Where? | Here | There' becomes a question with two options. Voters are shown,
    // unlike in a poll sent without that setting.
    poll: (_, value) => {
      const [question, ...options] = value.split(' | ');
      return ['poll', { question, options, anonymous: false }];
    },
    // The right answer has a plus.
    quiz: (_, value) => {
      const [question, explanation, ...answers] = value.split(' | ');
      const options = answers.map((answer) => answer.replace(/^\+/, ''));
      // Searched in the raw answers, before the plus is removed: 'a | +b | c' gives position 1.
      const correct = answers.findIndex((answer) => answer.startsWith('+'));
      return ['poll', { question, explanation, options, correct, quiz: true }];
    },
  },
  seed(seed) {
    const { db } = seed.service;
    // Needs the messages to be there already. A poll whose question isn't listed in `SEEDED` gets
    // no votes.
    for (const { id, media } of db.all<MessageRow>`SELECT * FROM messages WHERE type = 'poll'`)
      (SEEDED[(media as PollMedia).question ?? ''] ?? []).forEach((names, option) => {
        // The place of a group of names in the list is the option they chose.
        for (const name of names.split(' ')) db.add('votes', { message_id: id, user_id: seed.user(name).id, choices: [option] });
      });
  },
} satisfies Area;
