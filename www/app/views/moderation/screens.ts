import { notYet } from '#core/notyet';
import type { Chat, Face, User } from '#core/types';

export const toggleBlock = notYet<[user: Face, blocked: boolean], Promise<boolean | null>>('toggleBlock');

export const blacklistPage = notYet<[]>('blacklistPage');

export const reportSheet = notYet<[kind: 'user' | 'chat' | 'message' | 'post', id: number, title?: string]>('reportSheet');

export const muteMember = notYet<[chat: Chat, member: User]>('muteMember');
