/*
 * Gives the chat lock's screens their names and signatures through `notYet`. `ensureUnlocked`
 * promises its answer and has to be awaited, while `isUnlocked` is typed to answer at once.
 */
import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const ensureUnlocked = notYet<[chat: Chat], Promise<boolean>>('ensureUnlocked');

export const isUnlocked = notYet<[], boolean>('isUnlocked');

export const toggleChatLock = notYet<[chat: Chat, kind: 'locked' | 'hidden']>('toggleChatLock');

export const openChatLockSettings = notYet<[]>('openChatLockSettings');

export const openHiddenChats = notYet<[]>('openHiddenChats');
