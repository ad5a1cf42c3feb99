/*
 * Gives the sample users a money history that agrees with their written dialogues. The notes turn
 * short values from the dialogues into `transfer` messages, and `seedWallets` reads such messages
 * back from the database, so they have to be stored before it runs. It books top-ups first, then
 * these transfers, and at last two decided withdrawals, made with the same functions that serve
 * real requests.
 */
import type { MediaOf } from '#common/types';
import type { Seed } from '../base/seed';
import type { Area } from '../base/service';
import { peerOf } from '../chats/members';
import type { ChatRow } from '../chats/tables';
import type { MessageRow } from '../messages/tables';
import { book } from './books';
import { decide, holdWithdrawal } from './withdrawals';

const DAY = 86_400_000;

/** Payments into the accounts, in rubles. */
const SAVED = { anya: 12_000, ilya: 8500, marina: 4000, timur: 2500, kostya: 2000, lena: 2000, oksana: 800, dina: 500 };

export const notes: Area['notes'] = {
  transfer: (_, amount) => ['transfer', { amount: Number(amount) }],
  // "100 Вечерний город"
  support: (_, value) => {
    // Only the first word is the sum; the rest is joined again because a title may contain spaces.
    const [amount, ...target] = value.split(' ');
    return ['transfer', { amount: Number(amount), donate: true, target: target.join(' ') }];
  },
};

/** Books the transfers that the written dialogues mention. */
export function seedWallets(seed: Seed): void {
  const { service, now } = seed;
  const { db } = service;
  const topup = (name: string, rubles: number, at: number) =>
    book(
      service,
      [
        { account: 'outside', amount: -rubles * 100, kind: 'topup' },
        { account: seed.user(name).id, amount: rubles * 100, kind: 'topup', comment: 'С карты' },
      ],
      at,
    );
  // Must come before the transfers: they draw on this money, and the table rejects a user's
  // balance below zero.
  for (const [name, rubles] of Object.entries(SAVED)) topup(name, rubles, now - 12 * DAY);

  for (const { chat_id, sender_id = 0, media, text: comment, created_at } of db.all<MessageRow>`
    SELECT * FROM messages WHERE type = 'transfer' ORDER BY id`) {
    const { amount = 0, donate } = media as MediaOf['transfer'];
    // The message doesn't name the receiver, who is the other member of the private chat.
    const to = peerOf(db.get('chats', chat_id) as ChatRow, sender_id) as number;
    const kind = donate ? 'donate' : 'transfer';
    const sides = [
      { account: sender_id, amount: -amount * 100, kind, other_id: to, comment } as const,
      { account: to, amount: amount * 100, kind, other_id: sender_id, comment } as const,
    ];
    book(service, sides, created_at);
  }

  const { id: user_id } = seed.user('anya');
  const card = { user_id, method: 'card', card: '2200 7001 5532 4410', holder: 'ANNA VETROVA' } as const;
  const phone = { user_id, method: 'phone', card: '+7 921 555-18-04' } as const;
  // 150 000 kopecks, or 1500 rubles, leave for good, while the 300 rubles of the next request come
  // back with its rejection.
  decide(service, holdWithdrawal(service, { ...card, amount: 150_000, created_at: now - 9 * DAY }).id, 'paid', { at: now - 8 * DAY });
  const wrong = holdWithdrawal(service, { ...phone, amount: 30_000, created_at: now - 5 * DAY });
  decide(service, wrong.id, 'rejected', { comment: 'оператор не нашёл номер', at: now - 4 * DAY });
}
