/*
 * Shows the menu of a chat and carries out what is chosen there. `chatMenu` builds one action per
 * entry, and the value of the chosen entry is the key of its action, so both lists must use the
 * same names. Errors of the actions end in one place, as a message to the user. The folder entry
 * leads to a second sheet, which changes the folders or goes on to the folder editor.
 */
import { kindName } from '#common/chats/kindname';
import type { Chat } from '#common/types';
import { leaveAsked } from '#components/leave';
import { hasRoom } from '#components/offerpremium';
import { myFolders } from '#core/account/me';
import { api } from '#core/api';
import { toggleSound } from '#core/chats/muting';
import { readAll } from '#core/chats/reading';
import { setInChat } from '#core/chats/setinchat';
import { state } from '#core/state';
import { showError } from '#kit/actions';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { toggleChatLock } from '#screens';
import { folderName } from './filters';
import { editFolder } from './foldereditor';
import { saveFolders } from './folders';

/**
 * The order of the checks matters: the role is looked at before the type, so the owner of a
 * channel is offered to delete it, while others are offered to unsubscribe.
 */
function leaveLabel(chat: Chat): string {
  const { type, role } = chat;
  if (type === 'private' || type === 'secret') return 'Удалить чат';
  const { whom } = kindName(chat);
  if (role === 'owner') return `Удалить ${whom}`;
  return type === 'channel' ? 'Отписаться' : `Покинуть ${whom}`;
}

async function toFolder(chat: Chat): Promise<void> {
  const choice = await actionSheet(
    [
      ...myFolders().map((folder) => ({
        label: folderName(folder),
        sub: folder.chats.includes(chat.id) ? 'Уже в папке — нажмите, чтобы убрать' : undefined,
        icon: 'folder' as const,
        value: folder.id,
      })),
      { label: 'Новая папка', icon: 'plus' as const, value: 'new folder' },
    ],
    'Папка',
  );
  // This value shares its field with the folder ids, so it is handled before the choice is taken
  // for a folder.
  if (choice === 'new folder') return editFolder(null, [chat.id]);
  if (!choice) return;
  // Choosing a folder toggles the chat: for chat 5, [3, 5] becomes [3], and [3] becomes [3, 5].
  const chats = (old: number[]) => (old.includes(chat.id) ? old.filter((id) => id !== chat.id) : [...old, chat.id]);
  // The folders are read again, as they may have changed while the sheet was open. The chosen one
  // is copied, not altered, because `saveFolders` needs the old lists in case the service refuses.
  await saveFolders(myFolders().map((folder) => (folder.id === choice ? { ...folder, chats: chats(folder.chats) } : folder)));
  toast('Готово');
}

/** The menu that a long press on a chat opens. */
export async function chatMenu({ id }: Chat): Promise<void> {
  const chat = state.chats.get(id);
  if (!chat) return;
  // These values are taken before the sheet opens, so an action does what its label said, even if
  // the chat changes meanwhile.
  const { pinned, archived, muted, locked } = chat;
  // The state keeps the value itself, but the service gets a boolean: a pin of rank 3 is sent as
  // true.
  const change = (key: 'pinned' | 'archived', to: number | boolean, path: string) =>
    setInChat(id, key, to as boolean, () => api.post(`/api/chats/${id}/${path}`, { [key]: !!to }));
  const acts = {
    pin: async () => {
      // Chats without a pin give 0 or NaN and drop out. With ranks 1 and 4, two pins count towards
      // the limit and the new one gets 4 + 1 = 5; the first pin of all gets 1. Unpinning stores 0
      // and skips the limit.
      const others = [...state.chats.values()].flatMap((one) => Number(one.pinned) || []);
      if (pinned || hasRoom('pinned', others.length)) await change('pinned', pinned ? 0 : Math.max(0, ...others) + 1, 'pin-chat');
    },
    archive: async () => {
      await change('archived', !archived, 'archive');
      toast(archived ? 'Чат возвращён' : 'Чат перенесён в архив');
    },
    mute: () => toggleSound(chat),
    folder: () => toFolder(chat),
    read: () => readAll(id),
    lock: () => toggleChatLock(chat, 'locked'),
    hide: () => toggleChatLock(chat, 'hidden'),
    leave: () => leaveAsked(chat),
  };
  const choice = await actionSheet<keyof typeof acts>(
    [
      { label: pinned ? 'Открепить' : 'Закрепить', icon: 'pin', value: 'pin' },
      { label: archived ? 'Вернуть из архива' : 'В архив', icon: 'archive', value: 'archive' },
      { label: muted ? 'Включить уведомления' : 'Без звука', icon: muted ? 'bell' : 'bellOff', value: 'mute' },
      { label: 'Добавить в папку', icon: 'folder', value: 'folder' },
      !!chat.unread && { label: 'Отметить прочитанным', icon: 'checks', value: 'read' },
      { label: locked ? 'Снять пароль' : 'Защитить паролем', icon: locked ? 'unlock' : 'lock', value: 'lock' },
      !chat.saved && { label: 'Скрыть чат', icon: 'eyeOff', value: 'hide' },
      { label: leaveLabel(chat), icon: 'trash', value: 'leave', danger: true },
    ],
    chat.title,
  );
  if (!choice) return;
  try {
    // Without `await`, a rejected action would get past the `catch`.
    await acts[choice]();
  } catch (error) {
    showError(error);
  }
}
