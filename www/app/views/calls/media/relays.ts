import { api } from '#core/api';

declare global {
  interface Window {
    /** Tells devices their public addresses while the service can't name a server for that. */
    VANTIRO_STUN?: string;
  }
}

/** What the service says once for all calls. One that gave no answer is asked again for the next call. */
function asked<T>(path: string, instead: () => T): () => Promise<T> {
  let known: Promise<T> | undefined;
  return () =>
    (known ??= api<T>('GET', path).catch(() => {
      known = undefined;
      return instead();
    }));
}

const ice = asked<{ iceServers: RTCIceServer[] }>('/api/ice', () => ({
  iceServers: [{ urls: `stun:${window.VANTIRO_STUN || 'stun.vantiro.example'}:19302` }],
}));
const live = asked('/api/live/config', () => ({ livekit: false }));

/** The servers through which devices find each other. */
export const relays = async (): Promise<RTCIceServer[]> => (await ice()).iceServers;

/** Whether calls of many go through a media server. */
export const hasMediaServer = async (): Promise<boolean> => (await live()).livekit === true;
