import type { IceServers } from '#common/records/calls';
import { api } from '#core/api';

declare global {
  interface Window {
    /** A STUN server for when the service names none. */
    VANTIRO_STUN?: string;
  }
}

/** Remembers an answer of the service for later calls. After a failure, or when the answer has expired, the next call asks again. */
function asked<T extends { ttl?: number }>(path: string, instead: T): () => Promise<T> {
  let known!: Promise<T>;
  let until = 0;
  return () => {
    if (Date.now() <= until) return known;
    until = Number.POSITIVE_INFINITY;
    known = api<T>('GET', path).then(
      (answer) => {
        // Half of the lifetime, so that a call that starts shortly before the end can still connect.
        until = Date.now() + (answer.ttl ?? Number.POSITIVE_INFINITY) * 500;
        return answer;
      },
      () => {
        until = 0;
        return instead;
      },
    );
    return known;
  };
}

const ice = asked<IceServers>('/api/ice', { iceServers: [] });
const live = asked<{ livekit: boolean; ttl?: number }>('/api/live/config', { livekit: false });

/** The STUN and TURN servers for connections between devices. */
export async function relays(): Promise<RTCIceServer[]> {
  const { iceServers } = await ice();
  return iceServers.length ? iceServers : [{ urls: `stun:${window.VANTIRO_STUN || 'stun.vantiro.example'}:19302` }];
}

/** Whether group calls use a media server. */
export const hasMediaServer = async (): Promise<boolean> => (await live()).livekit === true;
