import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const openChatInfo = notYet<[chatId: number]>('openChatInfo');

export const editChat = notYet<[chat: Chat, onSaved?: () => void]>('editChat');
