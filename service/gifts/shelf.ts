import type { GiftMedia } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { giftNamed, lookOf, nextSerial } from './catalog';
import type { GiftRow } from './tables';

/** Puts a gift on somebody's shelf. */
export function grantGift(service: Service, user_id: number, key: string, acquired: string, more: Partial<GiftRow> = {}): GiftRow {
  const gift = giftNamed(service, key) ?? refuse(404, 'Такого подарка нет');
  const serial = nextSerial(service, gift);
  return service.db.add('gifts', { user_id, gift: key, acquired, serial, price: gift.price, created_at: Date.now(), ...more });
}

/** What the message carries that tells of a gift. */
export function mediaOf(service: Service, { gift: key, serial, anonymous }: GiftRow): GiftMedia {
  const gift = giftNamed(service, key);
  return { ...(gift && lookOf(gift)), gift: key, serial, anonymous };
}
