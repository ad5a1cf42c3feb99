import { api } from '#core/api';

declare global {
  interface Window {
    /** Tells devices their public addresses while the service can't name a server for that. */
    VANTIRO_STUN?: string;
  }
}

let known: Promise<RTCIceServer[]> | undefined;

/** The servers through which devices find each other. A service that gave no list is asked again for the next call. */
export function relays(): Promise<RTCIceServer[]> {
  known ??= api
    .get<{ iceServers: RTCIceServer[] }>('/api/ice')
    .then(({ iceServers }) => iceServers)
    .catch(() => {
      known = undefined;
      return [{ urls: `stun:${window.VANTIRO_STUN || 'stun.vantiro.example'}:19302` }];
    });
  return known;
}
