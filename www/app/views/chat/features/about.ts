import { api } from '#core/api';
import { upsertChat } from '#core/chats';
import type { Chat } from '#core/types';
import { isReady, openChatInfo, openUser } from '#screens';
import type { Feature } from '../feature';

/** The chat itself: who is there, and how loud it is. */
export const feature: Feature = {
  chatMenu: [
    {
      key: 'info',
      icon: 'info',
      label: ({ chat }) => (chat.type === 'private' ? 'Профиль' : 'Информация'),
      when: ({ chat, peer }) => !chat.saved && (chat.type === 'private' ? peer && isReady(openUser) : isReady(openChatInfo)),
      run: ({ id, chat, peer }) => (chat.type === 'private' && peer ? openUser(peer.id) : openChatInfo(id)),
    },
    {
      key: 'mute',
      icon: 'bellOff',
      label: ({ chat }) => (chat.muted ? 'Включить уведомления' : 'Отключить уведомления'),
      when: ({ chat }) => chat.member && !chat.saved,
      run: async ({ id, chat }) => upsertChat(await api.post<Chat>(`/api/chats/${id}/settings`, { muted: !chat.muted })),
    },
  ],
};
