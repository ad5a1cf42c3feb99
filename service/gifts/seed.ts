/*
 * Fills the first data with gifts that look bought in the past. It sets the counts of limited
 * editions, then gives the gifts listed in `SHELVES`, and last turns the gift messages already
 * stored into real gifts. Each one goes through `give`, which books the payment and grants the
 * gift with the same time.
 */
import type { GiftMedia } from '#common/types';
import type { Seed } from '../base/seed';
import { peerOf } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import type { MessageRow } from '../messages/tables';
import { book } from '../wallet/books';
import { giftNamed } from './catalog';
import { grantGift, mediaOf } from './shelf';

const DAY = 86_400_000;

/** Further gifts in the first data: for whom, from whom, and how many days ago. */
const SHELVES: [to: string, from: string, gift: string, days: number, message?: string][] = [
  ['ilya', 'kostya', 'lighthouse', 40, 'Чтобы всегда находил дорогу к нашей стоянке'],
  ['anya', 'viktor', 'mandarin', 30, 'С Новым годом, дочка'],
  ['marina', 'lena', 'whale', 26],
  ['anya', 'sonya', 'tea', 21, 'За спасённый макет'],
  ['anya', 'lena', 'bear', 15],
  ['ilya', 'gleb', 'rocket', 14, 'Для твоей горелки'],
  ['anya', 'marina', 'diamond', 11, 'Камень без дырочки. Пока'],
  ['ilya', 'anya', 'cup', 8, 'За полку, которая держится'],
];

/** Copies of limited editions that count as given. */
const ISSUED = { lighthouse: 41, firebird: 18, snow: 12 };

export function seedGifts(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  // This has to come before any gift: the counts go on from here, so the first lighthouse gets
  // number 42. Set afterwards, they would make later copies repeat numbers.
  for (const [gift, issued] of Object.entries(ISSUED)) db.put('editions', { gift, issued });

  const give = (from_id: number, to_id: number, key: string, created_at: number, message?: string, anonymous?: boolean) => {
    // The keys in the seed must exist in the catalogue. Retired ones, such as "mandarin", are
    // found as well.
    const { name: comment, price } = giftNamed(service, key)!;
    // Prices are in rubles and the books in kopecks: 900 rubles move 90000. The two entries add up
    // to zero.
    const sides = [
      { account: from_id, amount: -price * 100, kind: 'gift', other_id: to_id, comment } as const,
      { account: 'sales', amount: price * 100, kind: 'gift', other_id: from_id } as const,
    ];
    book(service, sides, created_at);
    return grantGift(service, to_id, key, 'gift', { from_id, message, anonymous, created_at });
  };
  for (const [to, from, gift, days, message] of SHELVES) give(seed.user(from).id, seed.user(to).id, gift, now - days * DAY, message);

  for (const message of db.all<MessageRow>`SELECT * FROM messages WHERE type = 'gift' ORDER BY id`) {
    const { chat_id, sender_id = 0, text, created_at } = message;
    const { gift = '', anonymous } = message.media as GiftMedia;
    const to = peerOf(db.get('chats', chat_id) as ChatRow, sender_id) as number;
    // The message knew only the key and the anonymity. Its media is replaced by that of the
    // granted gift, with look and serial.
    db.change('messages', message, { media: mediaOf(service, give(sender_id, to, gift, created_at, text || undefined, anonymous)) });
  }
}
