/*
 * Keeps the user's Premium state in step with `ws:premium` events and announces a subscription
 * that the user didn't buy.
 */
import { keepMe } from '#core/account/me';
import { bus } from '#core/bus';
import { state } from '#core/state';
import { toast } from '#kit/toast';
import { isOwnPurchase } from './ownpurchase';

bus.on('ws:premium', ({ until }) => {
  const { me } = state;
  if (!me) return;
  const premium = until > Date.now();
  // `me` still holds the old state here, so a renewal brings no toast.
  if (premium && !me.premium && !isOwnPurchase()) toast('⭐ Вам подарили Vantiro Premium!');
  keepMe({ ...me, premium, premium_until: until });
});
