import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';

export const openOwnership = notYet<[chat: Chat, onDone?: () => void]>('openOwnership');
