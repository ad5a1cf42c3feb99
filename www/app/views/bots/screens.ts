import { notYet } from '#core/notyet';
import type { Chat, User } from '#core/types';

/** The user's own bots. */
export const myBotsPage = notYet<[]>('myBotsPage');

/** The bots of a group or channel. */
export const botsPage = notYet<[chat: Chat, onChange?: () => void]>('botsPage');

export const configureBot = notYet<[chat: Chat, bot: User, onDone?: () => void]>('configureBot');

export const addBotToChat = notYet<[bot: User, kind: 'group' | 'channel']>('addBotToChat');
