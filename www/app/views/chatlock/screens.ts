import type { Chat } from '#common/types';
import { opens } from '#kit/opens';

export { isUnlocked } from './window';

/** Returns whether a protected chat may be opened, after asking for the code if necessary. */
export const ensureUnlocked = async (chat: Chat): Promise<boolean> => (await import('./pad')).ensureUnlocked(chat);

/** Asks for the code to send it to the service with a request; null when the user cancels. */
export const askChatCode = async (text: string): Promise<string | null> => (await import('./pad')).askChatsCode({ text });

/** Protects or hides a chat, or undoes that. */
export const toggleChatLock = async (chat: Chat, kind: 'locked' | 'hidden'): Promise<void> =>
  (await import('./protect')).toggleChatLock(chat, kind);

export const openChatLockSettings = opens(async () => (await import('./settings')).openChatLockSettings);

export const openHiddenChats = opens(async () => (await import('./hidden')).openHiddenChats);
