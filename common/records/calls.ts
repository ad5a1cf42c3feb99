import type { CallMode, User, WatchState } from '../types';

/** What two devices tell each other to connect, as it travels between those who call one another. */
export type CallSignal =
  { type: 'offer' | 'answer'; sdp: RTCSessionDescriptionInit | string } | { type: 'ice'; candidate: RTCIceCandidateInit | null };

/** The same in a call of many. */
export type GroupSignal = { description: RTCSessionDescriptionInit } | { candidate: RTCIceCandidateInit | null };

/** What somebody in a call sends, as far as others draw it. */
export interface MediaState {
  /** A camera or a screen. */
  video: boolean;
  screen: boolean;
  muted: boolean;
  deaf: boolean;
  /** They record what everybody says. */
  recording?: boolean;
}

/** What somebody has switched off, whatever else keeps it off. It stays so when they go on in another window, or with another device. */
export interface SwitchedOff {
  mic: boolean;
  /** They hear nobody. */
  sound: boolean;
  camera: boolean;
}

/** Through which servers devices find each other, and for how many seconds that may be relied on. */
export interface IceServers {
  iceServers: { urls: string[]; username?: string; credential?: string }[];
  ttl?: number;
}

export type CallEnd =
  'hangup' | 'error' | 'failed' | 'busy' | 'timeout' | 'privacy' | 'unavailable' | 'lost' | 'answered_elsewhere' | (string & {});

interface InChat {
  /** A server's voice channel has an id below 0. */
  chat_id: number;
}

/** What somebody may do in a call. What isn't false is allowed. */
export interface CallRights {
  can_speak?: boolean;
  /** False: only push-to-talk. */
  can_vad?: boolean;
  can_video?: boolean;
  can_stream?: boolean;
  /** In the chat beside a stream or a voice room. */
  can_write?: boolean;
  /** Moderators have silenced the user for a while. */
  timeout?: boolean;
}

/** The answer to whoever joins. It comes again when their rights have changed. */
export interface Joined extends InChat, CallRights {
  mode: CallMode;
  host?: number;
  participants: ({ user: User; viewer?: boolean } & Partial<MediaState>)[];
  watch?: WatchState | null;
  /** The user was in it already, maybe in another window. */
  off?: SwitchedOff;
  /** The service's clock, in ms. */
  now: number;
}

declare module '../types' {
  interface Chat {
    can_stream?: boolean;
    can_video?: boolean;
    can_vad?: boolean;
  }

  interface ClientFrames {
    'call:start': { call_id: string; to: number; video: boolean };
    'call:ringing': { call_id: string };
    'call:accept': { call_id: string };
    'call:signal': { call_id: string; data: CallSignal };
    'call:end': { call_id: string; reason: CallEnd };

    /** `again`: the call runs already. `back`: the user was in it, in this window. */
    'gcall:join': InChat & { video: boolean; mode: CallMode; lk: boolean; again?: boolean; back?: boolean };
    'gcall:leave': InChat;
    'gcall:signal': InChat & { to: number; data: GroupSignal };
    'gcall:media': InChat & MediaState & { off: SwitchedOff };
    'gcall:speak': InChat & { on: boolean };
    'watch:set': InChat & ({ src: null } | Pick<WatchState, 'kind' | 'src' | 'title'>);
    /** `id`: which video it was, as another may have begun meanwhile. */
    'watch:ctl': InChat & { id: string; playing: boolean; pos: number };
    'live:chat': InChat & { text: string };
    'live:react': InChat & { emoji: string };
  }

  interface ServerFrames {
    'call:incoming': { call_id: string; from: User; video: boolean };
    'call:ringing': { call_id: string };
    'call:accepted': { call_id: string };
    'call:signal': { call_id: string; data: CallSignal };
    'call:end': { call_id: string; reason: CallEnd };

    'gcall:ring': InChat & { mode: CallMode; title: string; from: User; video: boolean };
    'gcall:joined': Joined;
    'gcall:peer_joined': InChat & { user: User; video: boolean; viewer?: boolean } & Partial<MediaState>;
    'gcall:peer_left': InChat & { user_id: number };
    'gcall:signal': InChat & { from: number; data: GroupSignal };
    'gcall:media': InChat & { user_id: number } & MediaState;
    'gcall:speak': InChat & { user_id: number; on: boolean };
    'gcall:move': InChat & { server_id: number; to: number };
    'gcall:forcemute': InChat;
    'gcall:forcedeaf': InChat;
    'gcall:novideo': InChat;
    'gcall:noscreen': InChat;
    'gcall:error': InChat & { error: string };
    'gcall:ended': InChat & { reason?: string };
    'watch:state': InChat & { watch: WatchState | null; now: number; action?: string; by?: User };
    'live:chat': InChat & { user: User; text: string };
    'live:react': InChat & { emoji: string };
    /** Rubles. */
    'live:tip': InChat & { from: User; to: User; amount?: number };
  }
}
