/*
 * Checks the texts and the available moves of game cards as different users see them. Each case
 * sets state.me, draws a card from plain game data, then reads its status line and counts the
 * buttons that can be pressed. Throws of dice are checked directly through their helper functions.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Crosses, GameMedia, Hands, Message } from '#common/types';
import { state } from '#core/state';
import { $, $$, h } from '#kit/html';
import { gameHtml } from './cards';
import { dartAt, diceText, reelsOf } from './dice';

beforeEach(() => {
  state.me = { id: 1, name: 'Аня' };
});

/**
 * Only media is read from the message, so the cast can leave the rest out.
 */
const draw = (media: GameMedia): HTMLElement => h(gameHtml({ media } as Message<'game'>));
const status = (card: HTMLElement): string => $('[aria-live]', card)?.textContent ?? '';
/**
 * Counts enabled cells or hands. The buttons for another game have the class "btn" and are left
 * out.
 */
const free = (card: HTMLElement): number => $$('button:enabled:not(.btn)', card).length;

test('outcomes of throws in words', () => {
  const outcomes: [emoji: string, value: number, words: string][] = [
    ['🎲', 5, 'Выпало: 5'],
    ['🎯', 6, 'В яблочко! 🎯'],
    ['🎯', 1, 'Очков: 1'],
    ['🏀', 3, 'Мимо'],
    ['⚽', 4, 'Гол! 🎉'],
    ['🎳', 1, 'Сбито кеглей: 0'],
    ['🎳', 5, 'Сбито кеглей: 5'],
    ['🎳', 6, 'Страйк! 🎳'],
    ['🎰', 1, 'Три в ряд! 🎉'],
    ['🎰', 2, '🍇 · BAR · BAR'],
    ['🎰', 64, 'Джекпот! 777'],
  ];
  // Rebuilds whole rows, so a failure shows the emoji and value beside the text.
  expect(outcomes.map(([emoji, value]) => [emoji, value, diceText({ emoji, value })])).toEqual(outcomes);
  // The 64 values must give 64 different sets of reels.
  expect(new Set(Array.from({ length: 64 }, (_, i) => reelsOf(i + 1).join())).size).toBe(64);
  const { x, y } = dartAt(1);
  // The lowest throw lands 42 units from the centre at 50, 50, and a 6 hits it exactly.
  expect(Math.hypot(x - 50, y - 50)).toBeCloseTo(42);
  expect(dartAt(6)).toEqual({ x: 50, y: 50 });
});

test('noughts and crosses from each side', () => {
  // One player has joined and nobody has moved. The next two variants add the first cross, then
  // the second player.
  const game: Crosses = { game: 'ttt', players: [1], names: ['Аня'], turn: 0, board: '.........' };
  const begun = { ...game, board: 'x........', turn: 1 };
  const full = { ...begun, players: [1, 2], names: ['Аня', 'Илья'] };
  const cases: [me: number, media: Crosses, words: string, cells: number][] = [
    [1, game, 'Ваш ход', 9],
    [3, game, 'Ходит Аня', 0],
    [1, begun, 'Ждём соперника — ходит любой участник', 0],
    [3, begun, 'Сделайте ход ноликом, чтобы сыграть', 8],
    [1, full, 'Ход соперника', 0],
    [2, full, 'Ваш ход', 8],
    [3, full, 'Ходит Илья', 0],
    [2, { ...full, winner: 1 }, 'Победа: Аня', 0],
    [1, { ...full, winner: 1 }, 'Вы победили! 🏆', 0],
    [3, { ...full, winner: 'draw' }, 'Ничья 🤝', 0],
  ];
  for (const [id, media, words, cells] of cases) {
    // The same game is seen by player 1, player 2 or onlooker 3. The name may be empty, because
    // cards take names from the game.
    state.me = { id, name: '' };
    const card = draw(media);
    expect([status(card), free(card)]).toEqual([words, cells]);
    // Users 1 and 2 have seats, so the button depends on a winner or a draw; user 3 never gets it.
    expect(!!$('[data-act="rematch"]', card), 'players may ask for another game').toBe(!!media.winner && id < 3);
  }
});

test('rock, paper, scissors: whoever watches a full game can only watch', () => {
  const round: Hands = { game: 'rps', players: [1, 2], names: ['Аня', 'Илья'], picked: [], picks: {}, score: [0, 0], round: 1 };
  const seen = (id: number, media: GameMedia) => {
    state.me = { id, name: '' };
    const card = draw(media);
    return [status(card), free(card)];
  };
  expect(seen(3, round)).toEqual(['Играют двое', 0]);
  expect(seen(3, { ...round, players: [1] })).toEqual(['Сделайте выбор', 3]);
  // With picked undefined, the key 2 in picks has to count as player 2 having chosen.
  const half = { ...round, picked: undefined, picks: { 2: 'r' as const } };
  expect(seen(1, half), 'without a list of who has chosen, the choices tell').toEqual(['Соперник уже выбрал — ваш ход', 3]);
  expect(seen(2, half)).toEqual(['Вы сделали выбор — ждём соперника', 0]);
  // Rock beats scissors, and a decided round offers no hands.
  expect(seen(2, { ...round, picks: { 1: 's', 2: 'r' }, result: 2 })).toEqual(['Вы победили! 🏆', 0]);
});
