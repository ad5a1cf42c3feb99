/*
 * Adds the message menu entries that take a message elsewhere: a reminder, another chat, the feed,
 * the clipboard or its comments. The conditions mostly test `id`, as these actions refer to the
 * message by it. Comments can be reached from the menu and from the bubble, by the same call.
 */
import { shareToChats } from '#components/pickers';
import { SITE } from '#core/net/servers';
import { copyText } from '#kit/clipboard';
import { openMessageComments, remindAbout, repost } from '#screens';
import type { Feature } from '../feature';
import { forward, isForwardable } from '../menu/forward';

/** Reminders, forwarding, reposts, links and comments. */
export const feature: Feature = {
  messageActs: { comments: ({ chat }, message) => openMessageComments(message, chat) },
  messageMenu: [
    {
      key: 'remind',
      icon: 'clock',
      label: 'Напомнить',
      when: (_, { id }) => id,
      run: (_, message) => remindAbout(message),
    },
    {
      key: 'forward',
      icon: 'forward',
      label: 'Переслать',
      when: (_, message) => isForwardable(message),
      // `forward` takes a list, so the single message is wrapped in one.
      run: (_, message) => shareToChats((target) => forward([message], target.id)),
    },
    {
      key: 'repost',
      icon: 'share',
      label: 'Репост в ленту',
      when: ({ isChannel }, { id }) => isChannel && id,
      run: (_, message) => repost(message),
    },
    {
      key: 'link',
      icon: 'link',
      label: 'Копировать ссылку',
      // The link is built from the channel's username, so a channel without one gets no entry. A
      // price of 0 or none passes, while a price of 50 hides it.
      when: ({ chat, isChannel }, { id, price }) => isChannel && chat.username && id && !((price ?? 0) > 0),
      run: ({ chat }, { id }) => copyText(`${SITE}/@${chat.username}/${id}`),
    },
    {
      key: 'comments',
      icon: 'comment',
      label: 'Комментарии',
      when: ({ isChannel }, { id }) => isChannel && id,
      run: ({ chat }, message) => openMessageComments(message, chat),
    },
  ],
};
