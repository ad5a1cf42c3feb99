/*
 * Switches the two kinds of protection of a chat on or off. `toggleChatLock` obtains what the
 * change needs, and `setProtection` sends it, stores the returned chat and confirms it to the
 * user.
 */
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { upsertChat } from '#core/chats/chats';
import { showError } from '#kit/actions';
import { toast } from '#kit/toast';
import { ensurePin } from './code';
import { askChatsCode } from './pad';
import { protecting } from './window';

/**
 * These values are also the names of the fields in `Chat` and in the request.
 */
type Kind = 'locked' | 'hidden';

const DONE: Record<Kind, [on: string, off: string]> = {
  locked: ['Чат защищён паролем 🔒', 'Защита снята'],
  hidden: ['Чат скрыт. Найти его: Настройки → Безопасность → Скрытые чаты', 'Чат снова в списке'],
};
const TAKES_OFF: Record<Kind, string> = { locked: 'Снять защиту с чата', hidden: 'Вернуть чат в общий список' };

/** Protects a chat or removes the protection. Removing it needs the code. */
export async function setProtection({ id }: Chat, kind: Kind, on: boolean, pin?: string): Promise<void> {
  // Done before the request, so the id is already registered when `upsertChat` stores the
  // protected chat.
  if (on) protecting.add(id);
  upsertChat(await api.post<Chat>('/api/chatlock/chat', { chat_id: id, [kind]: on, pin }));
  toast(DONE[kind][on ? 0 : 1], on ? 4000 : undefined);
}

/** Protects or hides a chat, or undoes that. Other protected chats stay locked. */
export async function toggleChatLock(chat: Chat, kind: Kind): Promise<void> {
  const on = !chat[kind];
  const pin = on ? undefined : await askChatsCode({ text: TAKES_OFF[kind] });
  // Switching on requires that the account has a code, switching off that the user has entered it.
  // Cancelling either sends nothing.
  if (on ? await ensurePin() : pin) await setProtection(chat, kind, on, pin ?? undefined).catch(showError);
}
