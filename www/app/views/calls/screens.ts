import { notYet } from '#core/notyet';
import type { Chat, User } from '#core/types';

export const startCall = notYet<[user: User, video: boolean]>('startCall');

export const joinGroupCall = notYet<[chat: Chat, video: boolean, mode?: 'call' | 'room' | 'stream']>('joinGroupCall');
