import { notYet } from '#core/notyet';
import { opens } from '#kit/opens';

export const startCall = opens(async () => (await import('./one/calling')).startCall);

/** The mode is that of the call that runs there, else "call". */
export const joinGroupCall = opens(async () => (await import('./group/join')).joinGroupCall);

export const openVoiceSettings = notYet<[]>('openVoiceSettings');
