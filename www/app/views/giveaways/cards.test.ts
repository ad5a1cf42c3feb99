/*
 * Checks the texts and styles of the giveaway cards without opening a screen: the markup is turned
 * into elements or plain words and compared.
 */
import { expect, test } from 'vitest';
import type { GiveawayMedia, User } from '#common/types';
import { $, $$, type Html, h } from '#kit/html';
import { giveawayHtml, giveawayResultHtml, timeLeft } from './cards';

const words = (card: Html): string => h(card).textContent!.replace(/\s+/g, ' ');
const people = (count: number): User[] => Array.from({ length: count }, (_, i) => ({ id: i, name: `№ ${i + 1}` }));

test('the time until a draw', () => {
  const hour = 3_600_000;
  // Exactly 24 hours still counts in hours, while one millisecond more is rounded up to 2 days.
  // The same holds at one hour, and a time that has passed still reads as 1 minute.
  const left = [24 * hour, 24 * hour + 1, hour + 1, hour, 61_000, 0, -5].map((ms) => timeLeft(1e12 + ms, 1e12));
  expect(left).toEqual(['24 часа', '2 дня', '2 часа', '60 минут', '2 минуты', '1 минута', '1 минута']);
});

test('a giveaway in words, from its beginning to its end', () => {
  const card = (giveaway: GiveawayMedia) => words(giveawayHtml(giveaway, 'none'));
  expect(card({ winners: 1, prize: 12.5 })).toContain('1 победитель получит 12,5 рубля');
  expect(card({ winners: 3, kind: 'premium', prize_info: { months: 3 } })).toContain('3 победителя получат Premium на 3 месяца');
  expect(card({ winners: 5, kind: 'gift', prize_info: { name: 'Комета' } })).toContain('5 победителей получат Подарок «Комета»');
  expect(card({ status: 'done' })).toContain('Участников не было');
  // Fourth place gets a general medal on this card, but the number 4 in the list of results below.
  expect($$('i', h(giveawayHtml({ status: 'done', result: people(4) }))).map((medal) => medal.textContent)).toEqual([
    '🥇',
    '🥈',
    '🥉',
    '🏅',
  ]);
  const result = giveawayResultHtml({ winners_list: people(4), entries: 21 });
  expect(words(result)).toContain('21 участник · 4 победителя');
  expect($$('button > i', h(result)).at(-1)?.textContent).toBe('4');
});

test('only colours of a gift reach the style', () => {
  const head = (bg: string[]) => $('.prize-head', h(giveawayHtml({ kind: 'gift', prize_info: { bg } })))!.getAttribute('style');
  expect(head(['#112233', '#445566'])).toBe('--gv:#112233,#445566');
  // One unusable colour drops the whole style, as a single remaining colour is not enough.
  expect(head(['#112233', 'red;background:url(//evil.example)'])).toBeNull();
});
