import type { Chat } from '#common/types';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { showError } from '#kit/actions';
import { stillWanted } from '#kit/pages';
import { openChat } from '#screens';

/** Opens the private chat with a person. The service creates it if needed. */
export async function openPrivate(userId: number): Promise<void> {
  const wanted = stillWanted();
  try {
    const chat = upsertChat(await api.post<Chat>('/api/chats/private', { user_id: userId }));
    if (wanted()) await openChat(chat.id);
  } catch (error) {
    showError(error);
  }
}
