import { notYet } from '#core/notyet';
import type { Chat } from '#core/types';
import { opens } from '#kit/opens';

export const startCall = opens(async () => (await import('./one/calling')).startCall);

/** The mode is that of the call that runs there, else "call". */
export const joinGroupCall = notYet<[chat: Chat, video: boolean, mode?: 'call' | 'room' | 'stream']>('joinGroupCall');

export const openVoiceSettings = notYet<[]>('openVoiceSettings');
