/*
 * Answers inline queries and sends the chosen result into a chat. Two kinds of bots meet here:
 * built-in ones, whose find runs at once, and people's own bots, which are asked through askMade
 * and answer later. Both give the client a query_id, from which the send route gets back to the
 * bot and the result through choice. The client never supplies the message itself, only the ids.
 */
import { folded } from '#common/messages/plaintext';
import type { InlineAnswer } from '#common/records/chat';
import { needUnbanned } from '../auth/sessions';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Area, Service } from '../base/service';
import { askMade, chosenFrom } from '../botapi/inline';
import { builtInBot, draftOf, type Found } from '../bots/bot';
import { mayWrite, ownChat } from '../chats/access';
import { say } from '../messages/saying';
import { userByName } from '../people/names';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';

const PAGE = 6;

/** Inline bots: people ask a bot from any chat, and send one of its results there. */
function start(service: Service): void {
  const { db, routes } = service;

  // Runs a built-in bot's search on the trimmed and folded words. An unknown name and a bot
  // without find are refused alike.
  const ask = (name: string, words: string): { bot: UserRow; found: Found[]; placeholder?: string } => {
    const bot = userByName(db, name);
    const mind = builtInBot(service, bot);
    if (!bot || !mind?.find) refuse(404, 'Этот бот не отвечает в других чатах');
    return { bot, found: mind.find(service, folded(words.trim())), placeholder: mind.placeholder };
  };

  // Looks among the answers of people's own bots first. Otherwise the query is a built-in bot's
  // username and the words, so "coffee_bot two cups" splits at the first space, the search runs
  // again, and the result is picked by its id.
  const choice = (me: UserRow, query: string, result: unknown): { bot: UserRow; chosen: Found } => {
    const made = chosenFrom(query, me, result);
    const maker = made && db.get('users', made.bot);
    if (maker) return { bot: maker, chosen: made.chosen };
    const [name, ...words] = query.split(' ');
    const { bot, found } = ask(name, words.join(' '));
    return { bot, chosen: found.find(({ id }) => id === result) ?? refuse(404, 'Этого бот уже не находит. Спросите его ещё раз') };
  };

  routes.on('GET /api/inline', ({ me, query }): InlineAnswer | (() => Promise<InlineAnswer>) => {
    ownChat(service, check.number(query.get('chat_id'), 0), me);
    const words = check.text(query.get('q'), 'Запрос', 500);
    const made = userByName(db, query.get('bot') ?? '');
    const settings = made?.owner_id ? db.get('own_bots', made.id) : undefined;
    // A built-in bot takes the other way even if it has settings of its own.
    if (made && settings?.inline && !builtInBot(service, made)) {
      needUnbanned(db, made.id);
      const { id, findings } = askMade(service, made, me, words, query.get('offset') ?? '');
      // The bot's answer is still on its way, so the route returns a function that waits for it.
      return async () => {
        const { found, next } = await findings;
        // The message behind a result stays on the server, and the client gets only what it needs
        // to show the choice.
        const results = found.map(({ message: _, ...result }) => result);
        return { bot: faceOf(service, made), results, placeholder: settings.inline_placeholder, next_offset: next, query_id: id };
      };
    }
    const { bot, found, placeholder } = ask(query.get('bot') ?? '', words);
    // The offset is a position in the whole list. With 14 results the pages start at 0, 6 and 12,
    // and the last has no next_offset because 14 isn't more than 18.
    const from = check.number(query.get('offset'), 0);
    return {
      bot: faceOf(service, bot),
      results: found.slice(from, from + PAGE).map(({ message: _, ...result }) => result),
      placeholder,
      next_offset: found.length > from + PAGE ? String(from + PAGE) : undefined,
      // The same words find the same results again, so nothing has to be stored until the choice.
      query_id: `${bot.username} ${words}`,
    };
  });

  routes.keyed('POST /api/inline/send', ({ me, body }) => {
    const { chat, member } = ownChat(service, check.id(body.chat_id, 'Чат'), me);
    const topic_id = mayWrite(service, chat, member, body.topic_id);
    // The limit is higher than the 500 for the words, because a built-in bot's query_id has its
    // username in front of them.
    const { bot, chosen } = choice(me, check.text(body.query_id, 'Запрос', 600), body.result_id);
    const draft = {
      ...draftOf(chosen.message),
      chat_id: chat.id,
      sender_id: me.id,
      topic_id,
      via_bot: { id: bot.id, username: bot.username },
    };
    say(service, { chat, member }, draft, body);
  });
}

export default { needs: ['bots'], start } satisfies Area;
