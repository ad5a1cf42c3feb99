import { notYet } from '#core/notyet';
import type { Chat, ChatMember } from '#core/types';

export const rolesPage = notYet<[chat: Chat, onChange?: () => void]>('rolesPage');

export const pickRole = notYet<[chat: Chat, member: ChatMember, onDone?: () => void]>('pickRole');

export const adminEditor = notYet<[chat: Chat, member: ChatMember, onDone?: () => void]>('adminEditor');
