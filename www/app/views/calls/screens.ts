import { notYet } from '#core/notyet';
import type { Chat, User } from '#core/types';

export const startCall = notYet<[user: User, video: boolean]>('startCall');

/** The mode is that of the call that runs there, else "call". */
export const joinGroupCall = notYet<[chat: Chat, video: boolean, mode?: 'call' | 'room' | 'stream']>('joinGroupCall');

export const openVoiceSettings = notYet<[]>('openVoiceSettings');
