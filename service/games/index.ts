/*
 * Connects dice and games to chats. A request is first checked for the right to write, then the
 * rules in duels work out the new state, and show stores it in the message's media and tells the
 * readers. What readers get is passed through the kind's own show, which hides open choices and
 * adds the best results. The same rules play the sample games for the first data.
 */
import { randomInt } from 'node:crypto';
import type { Crosses, GameMedia, Hands } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import type { Body, OwnCall } from '../base/routes';
import { secret } from '../base/secret';
import type { Area, Service } from '../base/service';
import { mayWrite, ownChat } from '../chats/access';
import { tellReaders } from '../chats/members';
import { ownMessage } from '../messages/access';
import { messageForEach } from '../messages/records';
import { say } from '../messages/saying';
import { sentFor } from '../messages/sending';
import type { MessageRow } from '../messages/tables';
import type { UserRow } from '../people/tables';
import { botGames, EXPRESS, offer, topOf } from './botgames';
import { choose, dropHands, hideHands, moveTo, newCrosses, newHands, nextRound } from './duels';
import { steps } from './tables';

/** Dice and games in chats. The service rolls the dice and checks every move. */

/** What can be thrown, with the number of results. */
const THROWS: Record<string, number> = { '🎲': 6, '🎯': 6, '🏀': 6, '⚽': 6, '🎳': 6, '🎰': 64 };

/** Results of the bot's game in the first data. */
const RESULTS = { timur: 412, lena: 368, kostya: 207, sonya: 95 };

function start(service: Service): void {
  const { db, events, routes } = service;
  botGames(service);

  // An empty key becomes undefined, so messages sent without one don't share an empty text as
  // their key.
  const keyOf = ({ key }: Body): string | undefined => check.text(key, 'Ключ', 60) || undefined;

  // Returns the id of the new message, from which the route below builds the answer.
  const toss = ({ me, id, body }: OwnCall & { id: number }): number => {
    const { chat, member } = ownChat(service, id, me);
    const topic_id = mayWrite(service, chat, member, body.topic_id);
    const emoji = check.oneOf(body.emoji, Object.keys(THROWS), 'Бросок');
    // randomInt leaves out its upper bound, so a 6 gives 0 to 5, and adding one makes it 1 to 6.
    const media = { emoji, value: randomInt(THROWS[emoji]) + 1 };
    return say(service, { chat, member }, { chat_id: id, sender_id: me.id, type: 'dice', media, topic_id, key: keyOf(body) }).id;
  };
  routes.keyed('POST /api/chats/:id/dice', toss, (id, { me }) => sentFor(service, id, me));

  /** The message of a game in which this person can make a move. */
  const gameOf = (id: number, me: UserRow): MessageRow & { media: GameMedia } => {
    const { message, chat, member } = ownMessage(service, id, me);
    // A move counts as writing: whoever may read the chat but not write in its topic can't play.
    mayWrite(service, chat, member, message.topic_id);
    if (message.type !== 'game') refuse(400, 'Это не игра');
    return message as MessageRow & { media: GameMedia };
  };
  // The state is stored first, and the message that goes out is built from the changed row.
  const show = (message: MessageRow, media: GameMedia) =>
    tellReaders(service, message, 'message_edit', messageForEach(service, db.change('messages', message, { media })));

  // When messages get new ids, the links to rematches inside the media have to follow. The last
  // condition matters: without it, a link to a message that kept its id would be set to null.
  events.on('moved', ({ chat_id }) => {
    db.run`
      UPDATE messages SET media = json_set(media, '$.rematch', (SELECT new FROM moved WHERE old = media ->> 'rematch'))
      WHERE chat_id = ${chat_id} AND type = 'game' AND media ->> 'rematch' IN (SELECT old FROM moved)`;
  });

  routes.keyed('POST /api/chats/:id/game', ({ me, id, body }) => {
    const { chat, member } = ownChat(service, id, me);
    const topic_id = mayWrite(service, chat, member, body.topic_id);
    if (chat.type === 'channel') refuse(400, 'Играть вдвоём можно в группах и личных чатах');
    const game = check.oneOf(body.game, ['ttt', 'rps'], 'Игра');
    let players = [{ id: me.id, name: me.name }];
    // A rematch needs the right to play in the old game as well, since gameOf checks its chat.
    const last = body.rematch_of ? gameOf(check.id(body.rematch_of, 'Партия'), me) : undefined;
    if (last) {
      const { players: ids = [], names = [], rematch } = last.media;
      if (!ids.includes(me.id)) refuse(403, 'Ещё одну партию начинают игроки');
      // Both players may ask for a rematch, and get the same one.
      const next = db.get('messages', rematch);
      // The earlier rematch counts if it is in this chat and has no winner yet; a draw is a winner
      // here too. Then nothing is created, and both players end up in the same game.
      if (next?.chat_id === id && !(next.media as GameMedia).winner) return;
      // In a rematch, the other player begins.
      players = ids.map((player, place) => ({ id: player, name: names[place] })).reverse();
    }
    const media = game === 'ttt' ? newCrosses(players) : newHands(players);
    const draft = { chat_id: id, sender_id: me.id, type: 'game' as const, media, topic_id, key: keyOf(body) };
    const message = say(service, { chat, member }, draft);
    // The link can be set only now, because the new message gets its id by being sent.
    if (last) db.change('messages', last, { media: { ...last.media, rematch: message.id } });
  });

  routes.keyed('POST /api/messages/:id/game', ({ me, id, body }) => {
    const message = gameOf(id, me);
    const { media } = message;
    // A refused move throws before show is called, so nothing is stored or sent.
    if (media.game === 'ttt') return show(message, moveTo(media as Crosses, me, check.id(body.cell, 'Клетка')));
    if (media.game !== 'rps') refuse(400, 'Ходы здесь не нужны');
    show(message, choose(media as Hands, me, check.oneOf(body.pick, ['r', 'p', 's'], 'Выбор')));
  });

  routes.keyed('POST /api/messages/:id/game/next', ({ me, id }) => {
    const message = gameOf(id, me);
    // A person who hasn't taken a place yet can't start a round, even as a member of the chat.
    if (!message.media.players?.includes(me.id) || message.media.game !== 'rps') refuse(403, 'Следующий раунд начинают игроки');
    show(message, nextRound(message.media as Hands));
  });
}

export default {
  needs: ['messages', 'bots'],
  steps,
  start,
  kinds: {
    game: {
      // Crosses are copied with their board as it stands. An open round of hands loses its
      // choices, since a copy could otherwise be played to its end to see them.
      copied: ({ media }) => ((media as GameMedia).game === 'rps' ? dropHands(media as Hands) : media) as GameMedia,
      show: (service, message) => {
        const media = message.media as GameMedia;
        if (media.game === 'rps') return hideHands(media as Hands);
        // The best results are read anew whenever the message is shown and aren't part of the
        // stored media.
        return media.game === 'bot' ? { ...media, top: topOf(service, message.id) } : media;
      },
    },
  },
  bots: [EXPRESS],
  notes: {
    // The value holds the emoji and the outcome, as in '🎲 5', so nothing is rolled here.
    dice: (_, value) => {
      const [emoji, outcome] = value.split(' ');
      return ['dice', { emoji, value: Number(outcome) }];
    },
    // The two players, and their moves by turns.
    crosses: (seed, value) => {
      // Two usernames and a row of cells: with '031', the first player takes 0, the second 3 and
      // the first 1. The moves go through moveTo, so a row that breaks the rules is refused.
      const [first, second, moves] = value.split(' ');
      const players = [first, second].map((name) => seed.user(name));
      const game = [...moves].reduce((now, cell, turn) => moveTo(now, players[turn % 2], Number(cell)), newCrosses(players));
      return ['game', game];
    },
    express: () => ['game', offer],
  },
  seed(seed) {
    const { db } = seed.service;
    // Every message that offers the bot's game gets the same results, with a new key for each
    // player in each message. The messages must have been added before.
    const offered = db.values<number>`SELECT id FROM messages WHERE type = 'game' AND json_extract(media, '$.game') = 'bot'`;
    for (const message_id of offered)
      for (const [name, score] of Object.entries(RESULTS))
        db.add('game_players', { message_id, user_id: seed.user(name).id, key: secret(18), score });
  },
} satisfies Area;
