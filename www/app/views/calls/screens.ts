import { opens } from '#kit/opens';

export const startCall = opens(async () => (await import('./one/calling')).startCall);

/** The mode is that of the call that runs there, else "call". */
export const joinGroupCall = opens(async () => (await import('./group/join')).joinGroupCall);

/** Goes into a voice or video channel of a server, also from another one. */
export const joinVoice = opens(async () => (await import('./group/channel')).joinVoice);

/** The microphone, the speakers and the keys of calls on this device. Calls that go on take each change over at once. */
export const openVoiceSettings = opens(async () => (await import('./voice/settings')).openVoiceSettings);
