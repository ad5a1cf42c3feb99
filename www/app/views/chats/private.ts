import { api } from '#core/api';
import { latest } from '#core/async';
import { upsertChat } from '#core/chats';
import type { Chat } from '#core/types';
import { showError } from '#kit/actions';
import { stack } from '#kit/pages';
import { openChat } from '#screens';

const begin = latest();

/** Opens the private chat with a person; the service makes it when there is none. */
export async function openPrivate(userId: number): Promise<void> {
  const current = begin();
  const before = new Set(stack);
  try {
    const chat = upsertChat(await api.post<Chat>('/api/chats/private', { user_id: userId }));
    // Whoever has opened something else meanwhile wants that.
    if (current() && stack.every((page) => before.has(page))) await openChat(chat.id);
  } catch (error) {
    showError(error);
  }
}
