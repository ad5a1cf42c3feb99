import type { IceServers } from '#common/records/calls';
import { api } from '#core/api';

declare global {
  interface Window {
    /** Tells devices their public addresses while the service names no server for that. */
    VANTIRO_STUN?: string;
  }
}

/** What the service says once for many calls. One that gave no answer, or whose answer is too old by now, is asked again for the next call. */
function asked<T extends { ttl?: number }>(path: string, instead: T): () => Promise<T> {
  let known!: Promise<T>;
  let until = 0;
  return () => {
    if (Date.now() <= until) return known;
    until = Number.POSITIVE_INFINITY;
    known = api<T>('GET', path).then(
      (answer) => {
        // A call that begins just before the end needs its time, too.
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

/** The servers through which devices find each other. */
export async function relays(): Promise<RTCIceServer[]> {
  const { iceServers } = await ice();
  return iceServers.length ? iceServers : [{ urls: `stun:${window.VANTIRO_STUN || 'stun.vantiro.example'}:19302` }];
}

/** Whether calls of many go through a media server. */
export const hasMediaServer = async (): Promise<boolean> => (await live()).livekit === true;
