/*
 * Turns the data of a game into a card for the current user. gameHtml chooses the kind, and for
 * the two duels the seat of the user decides the status text and which buttons are enabled.
 * Nothing is kept here: the card follows from the message and state.me, and the buttons only carry
 * data-act marks for handlers elsewhere.
 */
import { firstWord } from '#common/format';
import { fmt } from '#common/money';
import type { BotGame, Crosses, GameMedia, Hand, Hands, Message } from '#common/types';
import { mediaUrl } from '#core/address';
import { isMe, state } from '#core/state';
import { type Html, html, none } from '#kit/html';
import { icon } from '#kit/icons';
import './games.css';

type Duel = Crosses | Hands;

/**
 * Falls back to 0 while there is no user in the state.
 */
const me = (): number => state.me?.id ?? 0;

/** The name of a player; a free place has none. */
const nameAt = ({ players, names }: Duel, place: number): string => (isMe({ id: players[place] }) ? 'Вы' : (names[place] ?? 'Соперник'));

/** The first word of the name, for narrow boxes. */
const shortAt = (game: Duel, place: number): string => firstWord(nameAt(game, place));

/**
 * Gives 0 or 1 for the players and -1 for an onlooker. In noughts and crosses, place 0 has the
 * crosses.
 */
const seatOf = (game: Duel): number => game.players.indexOf(me());
const isOpen = ({ players }: Duel): boolean => players.length < 2;

/**
 * The winner is a user id, not a place, so it is turned into a place to find the name. With
 * players 1 and 2, winner 2 is at place 1.
 */
const outcome = (game: Duel, winner: number | 'draw'): string => {
  if (winner === 'draw') return 'Ничья 🤝';
  return winner === me() ? 'Вы победили! 🏆' : `Победа: ${nameAt(game, game.players.indexOf(winner))}`;
};

/**
 * The live region lets screen readers announce a changed status.
 */
const status = (text: string, mine: boolean): Html => html`<p class="${mine && 'mine'}" aria-live="polite">${text}</p>`;

/* noughts and crosses */

const cross = (size: number): Html =>
  html`<svg class="game-x" viewBox="0 0 44 44" width="${size}" height="${size}" aria-hidden="true"><path d="M12 12 32 32M32 12 12 32"/></svg>`;
const nought = (size: number): Html =>
  html`<svg class="game-o" viewBox="0 0 44 44" width="${size}" height="${size}" aria-hidden="true"><circle cx="22" cy="22" r="11.5"/></svg>`;

/** Somebody who doesn't play yet may take the free place with the first nought. */
const mayMove = (game: Crosses): boolean =>
  !game.winner && (seatOf(game) < 0 ? isOpen(game) && game.turn === 1 : game.turn === seatOf(game));

/**
 * The order matters: an onlooker who may take the free place also passes mayMove, so the open game
 * is handled before "your move". With players [1] and turn 1, user 1 waits for an opponent and
 * user 3 is invited to play.
 */
function crossesStatus(game: Crosses): string {
  if (game.winner) return outcome(game, game.winner);
  const seat = seatOf(game);
  if (isOpen(game) && game.turn === 1) return seat === 0 ? 'Ждём соперника — ходит любой участник' : 'Сделайте ход ноликом, чтобы сыграть';
  if (mayMove(game)) return 'Ваш ход';
  return seat < 0 ? `Ходит ${nameAt(game, game.turn)}` : 'Ход соперника';
}

function crosses(game: Crosses): Html {
  const { board, line = [], last, winner, turn, players } = game;
  const moves = mayMove(game);
  const player = (place: number) => {
    // After a draw no player matches, so neither side is marked. While the game runs, the mark
    // shows whose turn it is.
    const look = winner ? winner === players[place] && 'won' : turn === place && 'on';
    // Place 0 always shows a name; only the second can be free.
    const name = place && isOpen(game) ? 'Ждём…' : shortAt(game, place);
    return html`<span class="${look}">${place ? nought(20) : cross(20)}<span class="name">${name}</span></span>`;
  };
  const cell = (sign: string, i: number) => {
    const look = [line.includes(i) && 'line', last === i && 'last'].filter(Boolean).join(' ');
    const word = sign === 'x' ? 'Крестик' : sign === 'o' ? 'Нолик' : 'Пусто';
    // A cell can be pressed only if it is empty and the user may move. The label counts from 1 and
    // data-i from 0, so the first cell is "клетка 1" with index 0.
    return html`<button class="${look}" data-act="cell" data-i="${i}" aria-label="${word}, клетка ${i + 1}" ${!(moves && sign === '.') && html`disabled`}>${sign === 'x' ? cross(44) : sign === 'o' ? nought(44) : none}</button>`;
  };
  return html`<header>❌⭕ Крестики-нолики</header>
    <div class="game-duel">${player(0)}vs${player(1)}</div>
    <div class="game-board${winner && ' over'}" role="group" aria-label="Поле крестиков-ноликов">${[...board].map(cell)}</div>
    ${status(crossesStatus(game), moves)}
    ${winner && seatOf(game) >= 0 && html`<button class="btn small wide" data-act="rematch">🔄 Ещё партию</button>`}`;
}

/* rock, paper, scissors */

const HANDS: [sign: Hand, emoji: string, word: string][] = [
  ['r', '✊', 'Камень'],
  ['s', '✌️', 'Ножницы'],
  ['p', '✋', 'Бумага'],
];
/**
 * A missing or unknown sign gives an empty text.
 */
const handOf = (sign: Hand | undefined): string => HANDS.find(([known]) => known === sign)?.[1] ?? '';

/**
 * Uses the list of who has chosen if there is one, else the keys of picks. Those keys are strings
 * and must become numbers, or a comparison with user ids would fail.
 */
const pickedIn = ({ picked, picks }: Hands): number[] => picked ?? Object.keys(picks ?? {}).map(Number);

/**
 * The user's own choice is checked before the opponent's, as picked may hold both. The last text
 * is for onlookers of a full game.
 */
function handsStatus(game: Hands, mayPick: boolean): string {
  if (game.result) return outcome(game, game.result);
  const picked = pickedIn(game);
  if (picked.includes(me())) return 'Вы сделали выбор — ждём соперника';
  if (picked.length && mayPick) return 'Соперник уже выбрал — ваш ход';
  return mayPick ? 'Сделайте выбор' : 'Играют двое';
}

function hands(game: Hands): Html {
  const { players, picks = {}, result, score = [], round = 1 } = game;
  const picked = pickedIn(game);
  const seated = seatOf(game) >= 0;
  // An onlooker may choose only while a place is free, and nobody chooses twice in a round.
  const mayPick = !result && !picked.includes(me()) && (seated || isOpen(game));
  const won = (place: number) => !!result && result === players[place];
  const player = (place: number) => {
    const name = place && isOpen(game) ? 'Ждём…' : shortAt(game, place);
    // A free place has no id, so its index is checked first. The mark tells that a player has
    // chosen, not what.
    const ready = !result && place < players.length && picked.includes(players[place]);
    const parts = [html`<span class="name">${name}${ready && html`<small>✓ выбрал</small>`}</span>`, html`<b>${score[place] ?? 0}</b>`];
    // The second side is reversed so that both scores stand next to the colon, as in "Аня 2:1
    // Илья".
    return html`<span class="${won(place) && 'won'}">${place ? parts.reverse() : parts}</span>`;
  };
  // Shows a choice once the round is decided. After a draw, neither side is marked as won or lost.
  const hand = (place: number) =>
    html`<span class="${result !== 'draw' && (won(place) ? 'won' : 'lost')}"><i>${handOf(picks[players[place]])}</i>${shortAt(game, place)}</span>`;
  return html`<header>✊✌️✋ Камень, ножницы, бумага</header>${round > 1 && html`<small>раунд ${round}</small>`}
    <div class="game-duel">${player(0)}:${player(1)}</div>
    ${
      result
        ? html`<div class="game-clash">${hand(0)}VS${hand(1)}</div>`
        : html`<div class="game-hands">${HANDS.map(([sign, emoji, word]) => html`<button data-act="hand" data-pick="${sign}" ${!mayPick && html`disabled`}><span>${emoji}</span>${word}</button>`)}</div>`
    }
    ${status(handsStatus(game, mayPick), mayPick)}
    ${result && seated && html`<button class="btn small wide" data-act="round">🔄 Ещё раунд</button>`}`;
}

/* games of bots */

const MEDALS = ['🥇', '🥈', '🥉'];

/**
 * Every field may be missing: title and top have defaults, an icon replaces the photo, and the
 * other blocks are left out. Only the first three scores are listed, one for each medal.
 */
const botGame = ({ photo, title = 'Игра', description, top = [] }: Partial<BotGame>): Html =>
  html`<span class="game-cover">${photo ? html`<img src="${mediaUrl(photo)}" alt="" loading="lazy" decoding="async">` : icon('sparkles', 48)}</span>
    <header>${title}</header>
    ${description && html`<p class="about">${description}</p>`}
    ${top.length > 0 && html`<ol class="game-top">${top.slice(0, 3).map(({ name, score }, i) => html`<li>${MEDALS[i]} <span class="name">${name}</span><b>${fmt(score)}</b></li>`)}</ol>`}
    <button class="btn small wide primary" data-act="play">Играть</button><button class="btn small wide" data-act="scores">Рекорды</button>`;

/** The card of a game, with the moves that the user may make. */
export function gameHtml({ media }: Message<'game'>): Html {
  const game: GameMedia = media ?? {};
  // Both duels look players and names up by place, so they are drawn only if both are arrays.
  // Otherwise, a plain card with a title and no buttons appears.
  const sound = Array.isArray(game.players) && Array.isArray(game.names);
  if (game.game === 'ttt' && sound) return html`<div class="game">${crosses(game as Crosses)}</div>`;
  if (game.game === 'rps' && sound) return html`<div class="game">${hands(game as Hands)}</div>`;
  return html`<div class="game">${game.game === 'bot' ? botGame(game) : html`<header>Игра</header>`}</div>`;
}
