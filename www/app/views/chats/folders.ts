import type { Chat, Folder, FolderRule } from '#common/types';
import { myFolders } from '#core/account/me';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { state } from '#core/state';
import { wish, wished } from '#core/wishes';

const RULES: Record<FolderRule, (chat: Chat) => boolean> = {
  private: (chat) => chat.type === 'private' && !chat.peer?.is_bot,
  group: (chat) => chat.type === 'group',
  channel: (chat) => chat.type === 'channel',
  bot: (chat) => !!chat.peer?.is_bot,
  unread: (chat) => (chat.unread ?? 0) > 0,
};

/** A folder holds the chats that it names and those that one of its rules accepts. */
export const inFolder = (chat: Chat, folder: Folder): boolean =>
  folder.chats.includes(chat.id) || folder.types.some((rule) => RULES[rule]?.(chat));

/** What the service was told last, while changes follow each other: the next one counts from there. */
let told: Folder[] | undefined;

/** Saves the list as it was made from `myFolders`; a refusal reaches the caller and changes nothing here. */
export async function saveFolders(folders: Folder[]): Promise<void> {
  told ??= myFolders();
  const send = async () => {
    const saved = await api.put<{ folders: Folder[] }>('/api/me/folders', { folders, seen: { folders: told } });
    told = folders;
    if (!state.me) return;
    state.me = { ...state.me, folders: saved.folders };
    ls.set('me', state.me);
  };
  try {
    await wish('folders', { from: state.me?.folders ?? [], to: folders, send, show: () => bus.emit('folders') });
  } finally {
    if (!wished('folders', null)) told = undefined;
  }
}
