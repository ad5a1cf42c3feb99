/*
 * Starts the bots area: adds the users of the built-in bots, connects the requests of the
 * neighbouring modules, and answers private messages to built-in bots. A posted message shows
 * typing at once and sets a timer; when it is due, the bot's `answer` makes the text and `post`
 * sends it. That post raises `posted` again, which marks the chat as read for the bot. The
 * exported area also holds the database steps, the renewal of sealed tokens and the first data.
 */
import type { Area, Service } from '../base/service';
import { peerOf } from '../chats/members';
import { post } from '../messages/posting';
import { readChat } from '../messages/reading';
import { userByName } from '../people/names';
import type { UserRow } from '../people/tables';
import { seedAudience } from './audience';
import { type Bot, builtInBot, draftOf } from './bot';
import { buttons } from './buttons';
import { bookNamed, CRICKET, keysOf } from './cricket';
import { mine, sealedToken } from './mine';
import { places } from './places';
import { type OwnBotRow, steps } from './tables';

export type { Bot } from './bot';

declare module '../base/timers' {
  interface Due {
    'bot answers': { chat_id: number; bot: string; user_id: number; text: string };
  }
}

/** A person's bot in the first data. Its script is in its project. */
const MUG = { name: 'Где кружка', username: 'kruzhka_bot', bio: 'Знаю, где кружка Тимура. Почти всегда', is_bot: true };

/**
 * Answers any message with the same directions and keeps no conversation.
 */
const FATHER: Bot = {
  name: 'Vantiro Father',
  username: 'botfather',
  bio: 'Здесь появляются на свет боты',
  verified: true,
  answer: () =>
    'Здравствуйте! Ботов создают в приложении: **Настройки → «Мои боты»**. Там же их имя, команды, токен и студия, в которой можно написать бота без своего сервера.',
};

/** Creates the service's own bots, and answers messages to them after the time that typing would take. */
function start(service: Service): void {
  const { areas, db, events, realtime, timers } = service;
  // A bot whose username exists is skipped, so a restart adds no second one. It also means that a
  // changed name or bio here doesn't reach a user already stored.
  for (const { name, username, avatar, bio, bot_commands, verified } of areas.flatMap(({ bots = [] }) => bots))
    if (!userByName(db, username))
      db.add('users', { name, username, avatar, bio, bot_commands, verified, is_bot: true, color: 3, last_seen: 0 });
  buttons(service);
  mine(service);
  places(service);

  // When a bot writes, it has read the messages before.
  events.on('posted', ({ chat, message: { id, sender_id } }) => {
    const member = db.get('users', sender_id)?.is_bot && db.get('members', chat.id, sender_id);
    if (member) readChat(service, chat, member, id);
  });

  events.on('posted', ({ chat, message }) => {
    const { sender_id: user_id, text = '', type, via_bot } = message;
    // Messages found through an inline bot get no answer, nor do system messages, which would
    // otherwise look like words to the bot.
    if (chat.type !== 'private' || !user_id || type === 'system' || via_bot) return;
    // The bot's own answer passes here too, but then the peer is the person, not the bot.
    const bot = db.get('users', peerOf(chat, user_id));
    if (!bot || !builtInBot(service, bot)?.answer) return;
    realtime.send([user_id], 'typing', { chat_id: chat.id, user_id: bot.id });
    // The timer keeps plain values and no rows, so the bot and the user are looked up again when
    // it is due.
    timers.set('bot answers', Date.now() + 700, { chat_id: chat.id, bot: bot.username, user_id, text });
  });

  timers.on('bot answers', ({ chat_id, bot: name, user_id, text }) => {
    const bot = userByName(db, name);
    const answer = builtInBot(service, bot)?.answer?.(service, text, db.get('users', user_id) as UserRow);
    // No post is made if the bot has nothing to say.
    if (answer) post(service, { ...draftOf(answer), chat_id, sender_id: bot?.id });
  });
}

export default {
  needs: ['messages'],
  steps,
  start,
  sealed: {
    table: 'own_bots',
    column: 'token',
    renew(db, sealing) {
      // Each bot gets a newly made token, not the old one sealed again, so tokens given out before
      // stop working. Owners find the new one in the record of their bot.
      for (const row of db.all<OwnBotRow>`SELECT * FROM own_bots`) db.change('own_bots', row, { token: sealedToken(sealing, row).sealed });
    },
  },
  bots: [FATHER, CRICKET],
  seed(seed) {
    // The owner makes this a person's bot, which `start` doesn't create.
    const mug = seed.service.db.add('users', { ...MUG, owner_id: seed.user('anya').id, color: 3, last_seen: 0 });
    seedAudience(seed.service, mug);
  },
  talks: [{ file: 'bot', type: 'private', who: 'anya cricket_bot' }],
  notes: {
    // `book`: buttons below a book that the bot has sent. `found`: below one that somebody has sent by an inline query.
    book: (_, title) => ['text', undefined, { reply_markup: keysOf(bookNamed(title)) }],
    // The sender here is a person, so `via_bot` is what leads a press to the bot.
    found: (seed, title) => {
      const { id, username } = seed.user('cricket_bot');
      return ['text', undefined, { reply_markup: keysOf(bookNamed(title)), via_bot: { id, username } }];
    },
  },
} satisfies Area;
