/*
 * Feeds the tails of start addresses to `parseStart` and compares the whole link, so a field too
 * many fails as well.
 */
import { expect, test } from 'vitest';
import { parseStart } from './startlink';

// Order and length decide the close cases. The 15 in `#join/15` is shorter than the six characters
// of a code, so it reads as the name `join` with message 15. In `?join=Ab12cd#marina` the name
// overwrites the invitation.
test.each([
  ['', null],
  ['?source=pwa', null],
  ['#+Ab12cd', { name: '+Ab12cd' }],
  ['#join/123456', { name: '+123456' }],
  ['#join/15', { name: 'join/15' }],
  ['?join=Ab12cd', { name: '+Ab12cd' }],
  ['?join=short', null],
  ['#@marina/15', { name: 'marina/15' }],
  ['#marina', { name: 'marina' }],
  ['#ab', null],
  ['?u=@marina', { name: 'marina' }],
  ['?join=Ab12cd#marina', { name: 'marina' }],
  ['#qr=ab-cd-12', { name: 'qr:ABCD12' }],
  ['#theme=night_sky', { theme: 'night_sky' }],
  ['#chat=42', { chat: 42 }],
  ['#chat=42/15', { chat: 42, message: 15 }],
  ['#chat=42x', null],
  ['#tab=chats', { tab: 'chats' }],
  ['#saved', { saved: true }],
  ['?title=Маршрут&url=https://a.example/r#share', { share: 'Маршрут\nhttps://a.example/r' }],
  ['#marina"><img>', null],
])('start address %s', (tail, link) => {
  expect(parseStart(`https://chat.example/web/${tail}`)).toEqual(link);
});
