import { opens } from '#kit/opens';

export const startCall = opens(async () => (await import('./one/calling')).startCall);

/** Without `mode`, the call has the mode of the running one, or "call". */
export const joinGroupCall = opens(async () => (await import('./group/join')).joinGroupCall);

/** Joins a voice or video channel of a server, leaving the one that the user is in. */
export const joinVoice = opens(async () => (await import('./group/channel')).joinVoice);

/** Settings for microphone, speakers and hotkeys on this device. Running calls follow each change at once. */
export const openVoiceSettings = opens(async () => (await import('./voice/settings')).openVoiceSettings);
