import type { Chat } from '#common/types';
import { opens } from '#kit/opens';

export { isUnlocked } from './window';

/** Whether a protected chat may be opened now; asks for its code if need be. */
export const ensureUnlocked = async (chat: Chat): Promise<boolean> => (await import('./pad')).ensureUnlocked(chat);

/** Asks for the code of protected chats, which the service wants to see once more; null when the user gave up. */
export const askChatCode = async (text: string): Promise<string | null> => (await import('./pad')).askChatsCode({ text });

/** Protects a chat with the code or hides it, or takes that back. */
export const toggleChatLock = async (chat: Chat, kind: 'locked' | 'hidden'): Promise<void> =>
  (await import('./protect')).toggleChatLock(chat, kind);

export const openChatLockSettings = opens(async () => (await import('./settings')).openChatLockSettings);

export const openHiddenChats = opens(async () => (await import('./hidden')).openHiddenChats);
