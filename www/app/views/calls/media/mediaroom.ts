import type { User } from '#common/types';
import type { Slot } from './connection';

/** What a room on the media server tells. People are known by their ids. */
export interface RoomEvents {
  came(user: User): void;
  left(userId: number): void;
  /** Something comes in; `show` has an element play it in the quality that its size needs. */
  hear(userId: number, slot: Slot, track: MediaStreamTrack, shared: boolean, show: (video: HTMLVideoElement) => void): void;
  /** It comes no longer. */
  gone(userId: number, slot: Slot, track: MediaStreamTrack): void;
  muted(userId: number, muted: boolean): void;
  /** Everybody who talks at the moment, the user among them. */
  speaking(userIds: number[]): void;
  /** The media server takes more from the user by now, or less. What it takes no longer it has put out by itself. */
  allowed(): void;
  lost(): void;
}

/** A place on the media server where each sends once, and gets what the others send. */
export interface MediaRoom {
  connect(url: string, token: string): Promise<void>;
  /** Sends a track from now on, or nothing. `shared`: the picture is a screen. */
  send(slot: Slot, track: MediaStreamTrack | null, shared: boolean): Promise<void>;
  setMic(on: boolean): void;
  close(): void;
}

export type OpenRoom = (events: RoomEvents) => MediaRoom;

/** The one door to the media server's client, which loads with the first call that needs it. Tests put a stand-in there. */
export const mediaClient = {
  load: async (): Promise<OpenRoom> => (await import('./livekit')).openRoom,
};
