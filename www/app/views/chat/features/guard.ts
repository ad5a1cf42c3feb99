/*
 * Offers locking, hiding, blocking and reporting in the chat menu, and closes a protected
 * conversation when the bus calls for it. The menu's actions change the chat through the toggles
 * from `#screens`; hiding and blocking then look at the outcome before they touch the page or the
 * stored chat. The listeners end with the view's signal.
 */
import { bus } from '#core/bus';
import { fetchChat, upsertChat } from '#core/chats/chats';
import { state } from '#core/state';
import { closePanels } from '#kit/overlays';
import { closeAllPages, isDesk } from '#kit/pages';
import { reportSheet, toggleBlock, toggleChatLock } from '#screens';
import type { Feature } from '../feature';
import type { ChatView } from '../view';

async function hide({ id, chat, entry }: ChatView): Promise<void> {
  await toggleChatLock(chat, 'hidden');
  // The state is read again because the same action also brings a hidden chat back, and then the
  // page must stay open.
  if (state.chats.get(id)?.hidden && !isDesk()) entry.close();
}

async function block({ id, chat, peer }: ChatView): Promise<void> {
  // The menu line appears only with a peer, and the `peer!` here relies on that.
  const blocked = await toggleBlock(peer!, !!chat.i_blocked);
  // Any result but a boolean leaves the chat as it was. If the chat can't be fetched, only the
  // flag is written to the stored copy.
  if (typeof blocked === 'boolean') await fetchChat(id).catch(() => upsertChat({ id, i_blocked: blocked }));
}

/** Closes a protected chat and everything that could still lead into it: panels, and the pages above. */
function shut({ chat, entry }: ChatView): void {
  // The event reaches every open conversation, so those neither locked nor hidden have to drop out
  // before anything is closed.
  if (!chat.locked && !chat.hidden) return;
  closePanels();
  closeAllPages();
  // A document with unsaved changes stays open above, but the conversation beneath it is closed.
  entry.close(true);
}

/**
 * Secret chats count as personal too, so they can be blocked, and a report from them names the
 * person.
 */
const isPersonal = ({ type }: ChatView['chat']): boolean => type === 'private' || type === 'secret';

/** Chat lock, hidden chats, blocking and reports. */
export const feature: Feature = {
  onOpen(view) {
    const { signal } = view;
    bus.on('chatlock:shut', () => shut(view), { signal });
    bus.on('applock:opened', () => view.reading.mark(), { signal });
  },
  chatMenu: [
    {
      key: 'lock',
      icon: 'lock',
      label: ({ chat }) => (chat.locked ? 'Снять пароль с чата' : 'Защитить паролем'),
      sub: ({ chat }) => (chat.locked ? '' : 'Чат будет открываться по коду'),
      when: ({ chat }) => chat.member,
      run: ({ chat }) => toggleChatLock(chat, 'locked'),
    },
    {
      key: 'hide',
      icon: 'eyeOff',
      label: ({ chat }) => (chat.hidden ? 'Показать в списке чатов' : 'Скрыть чат'),
      sub: ({ chat }) => (chat.hidden ? '' : 'Убрать из списка — найти по коду'),
      when: ({ chat }) => chat.member && !chat.saved,
      run: hide,
    },
    {
      key: 'block',
      icon: 'block',
      label: ({ chat }) => (chat.i_blocked ? 'Разблокировать' : 'Заблокировать'),
      when: ({ chat, peer }) => isPersonal(chat) && !chat.saved && peer && !peer.is_bot,
      run: block,
      danger: true,
    },
    {
      key: 'report',
      icon: 'flag',
      label: 'Пожаловаться',
      when: ({ chat }) => !chat.saved && chat.role !== 'owner',
      // A report names the user by the peer's id in a personal chat, and otherwise the chat by its
      // own id. A personal chat without a peer also falls to the second case.
      run: ({ id, chat, peer }) =>
        isPersonal(chat) && peer ? reportSheet('user', peer.id, chat.title) : reportSheet('chat', id, chat.title),
      danger: true,
    },
  ],
};
