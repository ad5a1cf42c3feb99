/*
 * Puts a new copy of a gift on somebody's shelf and describes it for a message.
 */
import type { GiftMedia } from '#common/types';
import { refuse } from '../base/refusal';
import type { Service } from '../base/service';
import { giftNamed, lookOf, nextSerial } from './catalog';
import type { GiftRow } from './tables';

/** Gives somebody a gift. */
export function grantGift(service: Service, user_id: number, key: string, acquired: string, more: Partial<GiftRow> = {}): GiftRow {
  const gift = giftNamed(service, key) ?? refuse(404, 'Такого подарка нет');
  const serial = nextSerial(service, gift);
  // `more` comes last, so a caller can replace the price or the time, as giveaways and the seed
  // do.
  return service.db.add('gifts', { user_id, gift: key, acquired, serial, price: gift.price, created_at: Date.now(), ...more });
}

/** The media of the message about a gift. */
export function mediaOf(service: Service, { gift: key, serial, anonymous }: GiftRow): GiftMedia {
  const gift = giftNamed(service, key);
  // `lookOf` drops the key, so it is added back. If the kind is gone, the look is simply missing.
  return { ...(gift && lookOf(gift)), gift: key, serial, anonymous };
}
