/*
 * Checks the ribbon text of gifts, how a card treats odd values in its data, and the size of a
 * film on it.
 */
import '/www/styles/index.css';
import { expect, test } from 'vitest';
import { $, h } from '#kit/html';
import { type GiftFace, giftCard, giftRibbon } from './gift';

test('a ribbon says what is rare about a gift', () => {
  // The order of precedence shows where fields meet: `left` and `serial` each win over `limit`,
  // and `serial` wins over `tier`.
  const cases: [gift: GiftFace, text: string | undefined][] = [
    [{ limit: 100, left: 0 }, 'нет'],
    [{ limit: 100, left: 7 }, '7 шт'],
    [{ limit: 100, serial: 12 }, '#12'],
    [{ limit: 100 }, 'лимит'],
    [{ serial: 5, tier: 'epic' }, '#5'],
    [{ tier: 'epic' }, 'эпик'],
    [{ tier: 'common' }, undefined],
    [{}, undefined],
  ];
  expect(cases.map(([gift]) => giftRibbon(gift))).toEqual(cases.map(([, text]) => text));
});

test('a gift of a stranger changes neither looks nor markup', () => {
  // `toString` is found on every plain object through its prototype, so a bare lookup by tier
  // would return a function. The semicolon in the colour would begin a second declaration in a
  // style attribute.
  const card = h(giftCard({ name: '<b>Кот</b>', tier: 'toString' as 'rare', bg: ['red;position:fixed', '#00ff00'] }));
  expect(card.textContent).toContain('<b>Кот</b>');
  expect([...card.classList]).toEqual(['gift', 'common']);
  expect(card.style.getPropertyValue('--a')).toBe('#ffe7b0');
});

test('a film fills the place of the picture, also when the emoji behind it has gone', () => {
  const card = h(giftCard({ media: '/fire.webm', media_type: 'video' }, { size: 56 }));
  document.body.append(card);
  const film = $('.gift-film', card)!;
  film.classList.add('plays');
  // Comparing whole rectangles covers position as well as size.
  expect($('video', film)!.getBoundingClientRect()).toEqual(film.getBoundingClientRect());
  expect(film.offsetWidth).toBe(56);
  card.remove();
});
