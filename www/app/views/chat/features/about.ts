/*
 * Supplies the chat menu's general lines: profile or information, management, media, donations and
 * sound. It keeps no state: texts and conditions are worked out from the view's chat, so they
 * follow its type, the membership and the user's role.
 */
import { kindName } from '#common/chats/kindname';
import type { Chat } from '#common/types';
import { toggleSound } from '#core/chats/muting';
import { donate, openChatInfo, openManage, openUser } from '#screens';
import type { Feature } from '../feature';

const isCommunity = ({ type }: Chat): boolean => type === 'group' || type === 'channel';

export const feature: Feature = {
  chatMenu: [
    {
      key: 'info',
      icon: 'info',
      label: ({ chat }) => (chat.type === 'private' ? 'Профиль' : 'Информация'),
      // A private chat without a known peer has no such line, as there is no profile to open.
      when: ({ chat, peer }) => !chat.saved && (chat.type !== 'private' || peer),
      run: ({ id, chat, peer }) => (chat.type === 'private' && peer ? openUser(peer.id) : openChatInfo(id)),
    },
    {
      key: 'manage',
      icon: 'settings',
      label: ({ chat }) => `Управление ${kindName(chat).by}`,
      sub: () => 'Админы, участники, блокировки, разрешения',
      when: ({ chat, isAdmin }) => chat.member && isAdmin && isCommunity(chat),
      run: ({ id }) => openManage(id),
    },
    { key: 'media', icon: 'image', label: 'Медиа и файлы', run: ({ id }) => openChatInfo(id, 'media') },
    {
      key: 'donate',
      icon: 'coins',
      label: ({ chat }) => `Поддержать ${kindName(chat).whom}`,
      sub: () => 'Отправить рубли',
      // Membership isn't asked here, so someone who only looks at a community can donate too; its
      // owner can't.
      when: ({ chat }) => isCommunity(chat) && chat.role !== 'owner',
      run: ({ chat }) => donate({ chat }),
    },
    {
      key: 'mute',
      icon: 'bellOff',
      label: ({ chat }) => (chat.muted ? 'Включить уведомления' : 'Отключить уведомления'),
      when: ({ chat }) => chat.member && !chat.saved,
      run: ({ chat }) => toggleSound(chat),
    },
  ],
};
