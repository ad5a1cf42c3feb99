/*
 * Holds noughts and crosses and rock, paper, scissors as plain functions from one state to the
 * next. They don't change the state they are given and store nothing, so a refused move leaves the
 * game as it was. The place in the players list ties everything together: it decides the sign, the
 * turn and the position in the score. The second place may stay free until somebody else makes a
 * move.
 */
import type { Crosses, Hand, Hands } from '#common/types';
import { refuse } from '../base/refusal';

/** The rules of games for two. Each move returns the new state of the game, or refuses. */

interface GamePlayer {
  id: number;
  name: string;
}

/** A player's place. Somebody new takes the free one. */
function seat<G extends Crosses | Hands>(game: G, { id, name }: GamePlayer): { place: number; game: G } {
  const place = game.players.indexOf(id);
  if (place >= 0) return { place, game };
  if (game.players.length > 1) refuse(403, 'В этой игре уже двое');
  // The place is taken only in the returned copy. If the move is refused afterwards, the newcomer
  // isn't in the game.
  return { place: 1, game: { ...game, players: [...game.players, id], names: [...game.names, name] } };
}

/**
 * Place 0 has the crosses and begins. The board is nine characters, row by row, with a dot for a
 * free cell.
 */
export const newCrosses = (players: GamePlayer[]): Crosses => ({
  game: 'ttt',
  players: players.map(({ id }) => id),
  names: players.map(({ name }) => name),
  turn: 0,
  board: '.........',
});

/**
 * The three rows, three columns and two diagonals, as cell numbers.
 */
const LINES = ['012', '345', '678', '036', '147', '258', '048', '246'].map((line) => [...line].map(Number));

export function moveTo(before: Crosses, player: GamePlayer, cell: unknown): Crosses {
  if (before.winner) refuse(400, 'Партия уже окончена');
  const { place, game } = seat(before, player);
  if (place !== game.turn) refuse(400, 'Сейчас ход соперника');
  // This also refuses numbers off the board: there the character is undefined, and not a dot.
  if (game.board[cell as number] !== '.') refuse(400, 'Выберите свободную клетку');
  const sign = 'xo'[place];
  const board = [...game.board].with(cell as number, sign).join('');
  const line = LINES.find((cells) => cells.every((at) => board[at] === sign));
  // The line is looked at before the free cells, so a win with the last cell isn't taken for a
  // draw. Undefined means that the game goes on.
  const winner = line ? player.id : board.includes('.') ? undefined : 'draw';
  return { ...game, board, turn: 1 - place, last: cell as number, line, winner };
}

/**
 * Who has chosen is kept apart from what they chose, so that the first can be shown while the
 * second is hidden.
 */
export const newHands = (players: GamePlayer[]): Hands => ({
  game: 'rps',
  players: players.map(({ id }) => id),
  names: players.map(({ name }) => name),
  picked: [],
  picks: {},
  score: [0, 0],
  round: 1,
});

/**
 * The sign on the left beats the one on the right.
 */
const BEATS: Record<Hand, Hand> = { r: 's', s: 'p', p: 'r' };

export function choose(before: Hands, player: GamePlayer, pick: Hand): Hands {
  if (before.result) refuse(400, 'Раунд уже окончен');
  if (before.picked.includes(player.id)) refuse(400, 'Вы уже сделали выбор');
  const { game } = seat(before, player);
  const picks = { ...game.picks, [player.id]: pick };
  const chosen = { ...game, picks, picked: [...game.picked, player.id] };
  if (chosen.picked.length < 2) return chosen;
  // The order is that of the places, not that of choosing. With 's' at place 0 and 'p' at place 1,
  // BEATS.s is 'p', so place 0 wins and the score goes from [0, 0] to [1, 0].
  const [first, second] = game.players.map((id) => picks[id]);
  if (first === second) return { ...chosen, result: 'draw' };
  const won = BEATS[first] === second ? 0 : 1;
  return { ...chosen, result: game.players[won], score: game.score.map((wins, place) => wins + Number(place === won)) };
}

/** Hides what the players have chosen until the round is over. */
export const hideHands = (game: Hands): Hands => (game.result ? game : { ...game, picks: {} });

/** For a forwarded copy: drops the choices of the open round, or playing in the copy would reveal them. */
export const dropHands = (game: Hands): Hands => (game.result ? game : { ...game, picks: {}, picked: [] });

/**
 * An open round is returned unchanged, so when both players ask for the next one, the second
 * request doesn't skip a round.
 */
export const nextRound = (game: Hands): Hands =>
  game.result ? { ...game, result: undefined, picked: [], picks: {}, round: game.round + 1 } : game;
