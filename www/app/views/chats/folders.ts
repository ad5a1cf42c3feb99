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

/** A folder holds the chats that the user has put there and those that match one of its rules. */
export const inFolder = (chat: Chat, folder: Folder): boolean =>
  folder.chats.includes(chat.id) || folder.types.some((rule) => RULES[rule]?.(chat));

/** The folders that the service got last. While several changes are on their way, the next one is compared with these. */
let known: Folder[] | undefined;

/** Saves all folders. If the service refuses, the old folders come back and the caller gets the error. */
export async function saveFolders(folders: Folder[]): Promise<void> {
  known ??= myFolders();
  const send = async () => {
    const saved = await api.put<{ folders: Folder[] }>('/api/me/folders', { folders, seen: { folders: known } });
    known = folders;
    if (!state.me) return;
    state.me = { ...state.me, folders: saved.folders };
    ls.set('me', state.me);
  };
  try {
    await wish('folders', { from: state.me?.folders ?? [], to: folders, send, show: () => bus.emit('folders') });
  } finally {
    if (!wished('folders', null)) known = undefined;
  }
}
