/*
 * Offers the bot's game, serves its page and keeps the results. Starting a game from a message
 * gives the player a key for that message, and the page's address carries it. A result is then
 * sent with the key alone, which tells both the player and the message. Results belong to a
 * message, so a forwarded copy has a table of its own.
 */
import type { BotGame, User } from '#common/types';
import * as check from '../base/check';
import { refuse } from '../base/refusal';
import { secret } from '../base/secret';
import type { Service } from '../base/service';
import type { Bot } from '../bots';
import { tellReaders } from '../chats/members';
import { seenMessage } from '../messages/access';
import { messageForEach } from '../messages/records';
import type { MessageRow } from '../messages/tables';
import { faceOf } from '../people/records';
import type { UserRow } from '../people/tables';
import express from './express.html?raw';
import cover from './express.svg?raw';
import type { PlayerRow } from './tables';

export const offer = {
  game: 'bot',
  title: 'Песчаный экспресс',
  description: 'Ведите поезд через дюны и не растеряйте вагоны',
  photo: '/games/express.svg',
};

/** The bot of the game that comes with the service. */
export const EXPRESS: Bot = {
  name: 'Песчаный экспресс',
  username: 'express_bot',
  bio: 'Вожу поезд через дюны. Зовите друзей: рекорды у каждого чата свои',
  bot_commands: [{ command: 'play', description: 'Отправиться в путь' }],
  // Whatever is written to the bot, it answers with the game.
  answer: () => ({ type: 'game', media: offer }),
};

/** The page runs only its own script, and connects only to this service. */
const PAGE = {
  'Content-Type': 'text/html; charset=utf-8',
  'Content-Security-Policy': "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; connect-src 'self'",
  'Cache-Control': 'no-store',
  'Referrer-Policy': 'no-referrer',
};

/**
 * Unlike the page, the cover may be kept by browsers, for a day.
 */
const COVER = { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'max-age=86400' };

/**
 * The highest score that is stored; a larger one is cut down to it.
 */
const MOST = 1_000_000;

type Result = UserRow & Pick<PlayerRow, 'score'>;

/**
 * A player who has started but sent no result yet has a null score and is left out.
 */
const best = ({ db }: Service, message: number, count: number): Result[] =>
  db.all`
    SELECT users.*, score FROM game_players JOIN users ON users.id = user_id
    WHERE message_id = ${message} AND score IS NOT NULL ORDER BY score DESC LIMIT ${count}`;

/**
 * The three best as shown in the message, reduced to name and score, because the rows hold whole
 * users.
 */
export const topOf = (service: Service, message: number): BotGame['top'] =>
  best(service, message, 3).map(({ name, score = 0 }) => ({ name, score }));

/** Requests to start bots' games and to store their results. */
export function botGames(service: Service): void {
  const { db, routes } = service;

  const offered = (id: number, me: UserRow): MessageRow => {
    const { message } = seenMessage(service, id, me);
    return message.type === 'game' ? message : refuse(400, 'Это не игра');
  };

  routes.on('POST /api/messages/:id/game/play', ({ me, id }) => {
    const { title } = offered(id, me).media as BotGame;
    // The key is made at the first start and used again later, so a player has one row for this
    // message however often the game is opened.
    const { key } = db.get('game_players', id, me.id) ?? db.add('game_players', { message_id: id, user_id: me.id, key: secret(18) });
    return { url: `/games/express?key=${key}`, title };
  });

  routes.on('GET /api/messages/:id/game/scores', ({ me, id }): { list: { position: number; user: User; score?: number }[] } => {
    // The id passes through offered first, so results are read only for a game message that this
    // person may see.
    const results = best(service, offered(id, me).id, 100);
    return { list: results.map(({ score, ...user }, at) => ({ position: at + 1, user: faceOf(service, user), score })) };
  });

  routes.open('GET /games/express', ({ response }) => void response.writeHead(200, PAGE).end(express));
  routes.open('GET /games/express.svg', ({ response }) => void response.writeHead(200, COVER).end(cover));

  routes.open('POST /api/games/score', ({ body }) => {
    const player =
      db.one<PlayerRow>`SELECT * FROM game_players WHERE key = ${check.text(body.key, 'Ключ', 60)}` ?? refuse(404, 'Игра не найдена');
    const score = Math.min(check.id(body.score, 'Счёт'), MOST);
    // A result that isn't better changes nothing and tells nobody: after 300, sending 90 returns
    // 300. A first result of 0 isn't stored either.
    if (score <= (player.score ?? 0)) return { best: player.score ?? 0 };
    db.change('game_players', player, { score });
    const message = db.get('messages', player.message_id) as MessageRow;
    // The message row itself hasn't changed. It is sent again because its shown form includes the
    // three best.
    tellReaders(service, message, 'message_edit', messageForEach(service, message));
    return { best: score };
  });
}
