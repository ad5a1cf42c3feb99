import { api } from '#core/api';
import { isMe } from '#core/state';
import { isReady, reportSheet } from '#screens';
import type { Feature } from '../feature';
import { deleteDialog } from '../menu/delete';
import { startSelect } from '../menu/select';
import type { ChatView } from '../view';

const isPinned = ({ chat }: ChatView, id: number | null): boolean => chat.pinned_message?.id === id;

/** What keeps a conversation in order. */
export const feature: Feature = {
  messageMenu: [
    {
      key: 'pin',
      icon: 'pin',
      label: (view, { id }) => (isPinned(view, id) ? 'Открепить' : 'Закрепить'),
      when: ({ canPin }, { id }) => canPin && id,
      run: (view, { id }) => api.post(`/api/chats/${view.id}/pin`, { message_id: isPinned(view, id) ? null : id }),
    },
    {
      key: 'report',
      icon: 'flag',
      label: 'Пожаловаться',
      when: (_, { id, sender, __enc: secret }) => isReady(reportSheet) && !isMe(sender) && id && !secret,
      run: (_, { id }) => reportSheet('message', id!),
      danger: true,
    },
    { key: 'select', icon: 'checks', label: 'Выбрать', when: (_, { id }) => id, run: (view, { id }) => startSelect(view, id!) },
    {
      key: 'delete',
      icon: 'trash',
      label: 'Удалить',
      when: (_, { id }) => id,
      run: (view, message) => deleteDialog(view, [message]),
      danger: true,
    },
  ],
};
