/*
 * Lets a channel's owner set the price of a subscription to it.
 */
import { coins } from '#common/money';
import { setChannelPrice } from '#screens';
import type { Feature } from '../feature';

export const feature: Feature = {
  chatMenu: [
    {
      key: 'subscription',
      icon: 'star',
      label: 'Платная подписка',
      // A price of 0 or none reads as switched off.
      sub: ({ chat }) => (chat.sub_price ? `${coins(chat.sub_price)} в месяц` : 'Выключена'),
      when: ({ chat, isChannel }) => isChannel && chat.member && chat.role === 'owner',
      run: ({ chat }) => setChannelPrice(chat),
    },
  ],
};
