/*
 * Lets users ask to be reminded of a message, and sends the reminder as a bot's message in their
 * private chat with it. A request becomes a timer that holds only ids and a note; when it is due,
 * `remind` looks the message up again and quotes it as far as the user may see it then. When
 * messages move to other ids, both waiting timers and the buttons of reminders already sent are
 * changed to match.
 */
import { LENGTHS } from '#common/limits';
import { labelOf } from '#common/messages/kinds';
import { plainText } from '#common/messages/plaintext';
import * as check from '../base/check';
import { Refusal, refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { privateChat } from '../chats/members';
import { pairOf } from '../chats/tables';
import { seenMessage } from '../messages/access';
import { type Draft, post } from '../messages/posting';
import { userByName } from '../people/names';
import type { UserRow } from '../people/tables';
import { momentIn } from './moment';

/**
 * The declaration of the bot and the lookups by name share this, and must agree for reminders to
 * be sent.
 */
const BOT = 'reminders_bot';
/**
 * Five years at 366 days each, 1830 days in milliseconds, so leap days never make the limit too
 * short.
 */
const YEARS = 5 * 366 * 86_400_000;

/**
 * What a timer keeps until it is due. It is stored as JSON, and the handler of `moved` changes
 * `message_id` in it by that name.
 */
interface Reminder {
  user_id: number;
  message_id: number;
  note: string;
}

declare module '../base/timers' {
  interface Due {
    reminder: Reminder;
  }
}

/** A quote of the message, if the user can still see it. */
function quoteOf(service: Service, id: number, user: UserRow): Pick<Draft, 'text' | 'reply_markup'> {
  // Throws a Refusal if the user can't see the message, which `remind` turns into a plain
  // sentence.
  const { message, chat, member } = seenMessage(service, id, user);
  const writer = service.db.get('users', message.sender_id)?.name ?? chat.title;
  // Cut to 300 characters first; of these, at most six lines are quoted.
  const words = labelOf(message, plainText(message.text)).slice(0, 300);
  const url = `vantiro://chat/${chat.id}/${id}`;
  // The reminder appears in a chat without a code, so it must not quote a protected one.
  const quote = member?.locked || member?.hidden ? ['🔒 Сообщение из защищённого чата'] : [`**${writer}**`, ...words.split('\n', 6)];
  return {
    text: quote.map((line) => `> ${line}`).join('\n'),
    reply_markup: { inline_keyboard: [[{ text: 'Показать сообщение', url }]] },
  };
}

/** Sends a reminder as a message of the bot, so that it reaches all devices and isn't lost. */
export function tellInTime(service: Service, user_id: number, words: Pick<Draft, 'text' | 'reply_markup'>): void {
  // Without the bot's account nothing is sent, and no error is raised.
  const bot = userByName(service.db, BOT);
  if (bot) post(service, { ...words, chat_id: privateChat(service, bot.id, user_id).id, sender_id: bot.id, type: 'text' });
}

function remind(service: Service, { user_id, message_id, note }: Reminder): void {
  const user = service.db.get('users', user_id);
  if (!user) return;
  let quote: Partial<Draft>;
  try {
    quote = quoteOf(service, message_id, user);
  } catch (error) {
    // Only a refusal means that the message can't be shown. Other errors go on, so that a fault
    // isn't reported to the user as a deleted message.
    if (!(error instanceof Refusal)) throw error;
    quote = { text: 'Самого сообщения уже нет' };
  }
  const text = [`⏰ ${note || 'Вы просили напомнить'}`, quote.text].join('\n');
  // `text` comes after the spread, so the full text replaces the bare quote while the button, if
  // there is one, stays.
  tellInTime(service, user_id, { ...quote, text });
}

function start(service: Service): void {
  const { db, events, routes, timers } = service;
  timers.on('reminder', (reminder) => remind(service, reminder));
  events.on('moved', ({ chat_id }) => {
    // The ids in the buttons of earlier reminders are updated, too.
    const bot = userByName(db, BOT)?.id as number;
    const link = `vantiro://chat/${chat_id}/`;
    // Reminders about this chat lie in its members' private chats with the bot, so only those are
    // searched.
    const pairs = db.values<number>`SELECT user_id FROM members WHERE chat_id = ${chat_id}`.map((id) => pairOf(bot, id));
    // With 12 moved to 40, a link that ends in `/12` then ends in `/40`. The last condition
    // matters: for a button without a moved message the inner SELECT gives NULL, which would wipe
    // its link.
    db.run`
      UPDATE messages SET reply_markup = json_set(reply_markup, '$.inline_keyboard[0][0].url', ${link} || (
        SELECT new FROM moved WHERE ${link} || old = reply_markup ->> '$.inline_keyboard[0][0].url'))
      WHERE chat_id IN (SELECT id FROM chats WHERE pair IN (SELECT value FROM json_each(${pairs})))
        AND reply_markup ->> '$.inline_keyboard[0][0].url' IN (SELECT ${link} || old FROM moved)`;
    // Waiting reminders need the new id as well, or they would look for the message under the old
    // one when due.
    db.run`
      UPDATE timers SET data = json_set(data, '$.message_id', (SELECT new FROM moved WHERE old = data ->> 'message_id'))
      WHERE name = 'reminder' AND data ->> 'message_id' IN (SELECT old FROM moved)`;
  });

  routes.keyed('POST /api/reminders', ({ me, body }) => {
    const now = Date.now();
    // Whether the user can see the message is checked now and once more when the reminder is due,
    // as access may end in between.
    const { message } = seenMessage(service, check.id(body.message_id, 'Сообщение'), me);
    const at = check.id(body.at, 'Время');
    if (at <= now || at > now + YEARS) refuse(400, 'Выберите время в будущем');
    const note = check.text(body.note, 'Заметка', LENGTHS.reminder);
    timers.set('reminder', at, { user_id: me.id, message_id: message.id, note });
    // `tz` is passed on unchecked, because `momentIn` takes any value and counts what isn't a
    // usable offset as zero.
    return { when: momentIn(at, now, body.tz) };
  });
}

export default {
  needs: ['messages', 'bots'],
  start,
  bots: [
    {
      name: 'Напоминания',
      username: BOT,
      bio: 'Возвращаю к сообщениям вовремя',
      verified: true,
      answer: () => 'Удерживайте любое сообщение и выберите «Напомнить»: я пришлю его сюда в нужное время',
    },
  ],
  talks: [{ file: 'reminders', type: 'private', who: `anya ${BOT}` }],
  seed(seed) {
    const { db, timers } = seed.service;
    // The sample reminder needs a file message in the chat of these two users, so that chat has to
    // be filled before this runs.
    const tickets = db.number`SELECT id FROM messages WHERE type = 'file' AND chat_id = ${
      privateChat(seed.service, seed.user('anya').id, seed.user('marina').id).id
    }`;
    timers.set('reminder', seed.now + 3 * 86_400_000, {
      user_id: seed.user('anya').id,
      message_id: tickets,
      note: 'Проверить обратные билеты',
    });
  },
} satisfies Area;
