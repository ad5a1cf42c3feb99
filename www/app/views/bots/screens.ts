import { notYet } from '#core/notyet';
import type { Chat, User } from '#core/types';
import { opens } from '#kit/opens';

/** The user's own bots. */
export const myBotsPage = opens(async () => (await import('./page')).myBotsPage);

/** The bots of a group or channel. */
export const botsPage = notYet<[chat: Chat, onChange?: () => void]>('botsPage');

export const configureBot = notYet<[chat: Chat, bot: User, onDone?: () => void]>('configureBot');

export const addBotToChat = notYet<[bot: User, kind: 'group' | 'channel']>('addBotToChat');
