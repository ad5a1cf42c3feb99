import type { User } from '#common/types';
import type { Slot } from './connection';

/** The events of a media server's room. `userId` is the person's id in the application. */
export interface RoomEvents {
  came(user: User): void;
  left(userId: number): void;
  /** A track arrives. `show` plays a video in an element, in the quality that its size needs. */
  onTrack(userId: number, slot: Slot, track: MediaStreamTrack, shared: boolean, show: (video: HTMLVideoElement) => void): void;
  /** A track has ended. */
  gone(userId: number, slot: Slot, track: MediaStreamTrack): void;
  muted(userId: number, muted: boolean): void;
  /** All people who speak right now, including the user. */
  speaking(userIds: number[]): void;
  /** The user's permissions have changed on the media server. Tracks without permission are removed there. */
  allowed(): void;
  lost(): void;
}

/** A room on the media server: each participant sends once, and receives the others from there. */
export interface MediaRoom {
  connect(url: string, token: string): Promise<void>;
  /** Sends a track, or nothing, from now on. `shared`: the picture is a screen. */
  send(slot: Slot, track: MediaStreamTrack | null, shared: boolean): Promise<void>;
  setMic(on: boolean): void;
  close(): void;
}

export type OpenRoom = (events: RoomEvents) => MediaRoom;

/** Loads the media server's client library with the first call that needs it. Tests replace `load`. */
export const mediaClient = {
  load: async (): Promise<OpenRoom> => (await import('./livekit')).openRoom,
};
