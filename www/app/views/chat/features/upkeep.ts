/*
 * Supplies the menu entries that look after a chat and its messages: clearing, leaving, pinning,
 * reporting, selecting and deleting. Each entry's `when` decides from the current chat or message
 * whether it applies, and its `run` hands over to a dialog, a sheet or a request. Only clearing is
 * carried out here step by step; the rest is passed to shared helpers.
 */
import { kindName, ofAllParts } from '#common/chats/kindname';
import { quoted } from '#common/format';
import { codeToLose, leaveAsked } from '#components/leave';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { fetchChat } from '#core/chats/chats';
import { pinMessage } from '#core/chats/setinchat';
import { findMessage } from '#core/messages/loaded';
import { isMe } from '#core/state';
import { confirmDlg } from '#kit/dialog';
import { reportSheet } from '#screens';
import type { Feature } from '../feature';
import { deleteDialog } from '../menu/delete';
import { startSelect } from '../menu/select';
import type { ChatView } from '../view';

/**
 * With nothing pinned the left side is undefined, which isn't equal to null, so a message without
 * an id never counts as pinned.
 */
const isPinned = ({ pinned }: ChatView, id: number | null): boolean => pinned?.id === id;

/**
 * Asks twice at most before anything is sent: first for consent, then for a code through
 * `codeToLose`. Refusing either ends it with the history untouched. If the request fails, neither
 * the reload event nor the fetch below happens.
 */
async function clear({ id, chat }: ChatView): Promise<void> {
  const parts = ofAllParts(chat);
  const all = parts && `${parts} ${quoted(chat.title)}`;
  if (!(await confirmDlg('Очистить историю?', `Сообщения${all} будут удалены только у вас.`, 'Очистить', true))) return;
  const pin = await codeToLose(chat, 'Очистить защищённый чат');
  // Only null stops here. Another empty value goes on to the request as the `pin`.
  if (pin === null) return;
  await api.post(`/api/chats/${id}/clear`, { pin });
  // The service tells only the user's other devices.
  bus.emit('ws:chat_reload', { chat_id: id });
  await fetchChat(id);
}

/**
 * The order of the checks matters: the owner is tested before `isChannel`, so the owner of a
 * channel is offered to delete it, not to unsubscribe.
 */
function leaveLabel({ chat, isChannel }: ChatView): string {
  if (chat.type === 'private' || chat.type === 'secret') return 'Удалить чат';
  if (chat.role === 'owner') return ofAllParts(chat) ? `Удалить ${kindName(chat).whom}` : 'Удалить';
  if (isChannel) return 'Отписаться';
  return `Покинуть ${kindName(chat).whom}`;
}

export const feature: Feature = {
  chatMenu: [
    { key: 'clear', icon: 'brush', label: 'Очистить историю', when: ({ chat }) => chat.member, run: clear },
    { key: 'leave', icon: 'trash', label: leaveLabel, when: ({ chat }) => chat.member, run: ({ chat }) => leaveAsked(chat), danger: true },
  ],
  messageMenu: [
    {
      key: 'pin',
      icon: 'pin',
      label: (view, { id }) => (isPinned(view, id) ? 'Открепить' : 'Закрепить'),
      when: ({ canPin }, { id }) => canPin && id,
      // Passing null in place of a message takes the pin away.
      run: (view, { id }) => pinMessage(view.id, isPinned(view, id) ? null : (findMessage(view.id, id!) ?? null), view.topicId),
    },
    {
      key: 'report',
      icon: 'flag',
      label: 'Пожаловаться',
      // Needs an id to report, and leaves out the user's own messages and those marked `__enc`.
      when: (_, { id, sender, __enc: secret }) => !isMe(sender) && id && !secret,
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
