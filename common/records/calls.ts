import type { CallMode, User, WatchState } from '../types';

/** What two devices exchange to connect (WebRTC). */
export type CallSignal =
  { type: 'offer' | 'answer'; sdp: RTCSessionDescriptionInit | string } | { type: 'ice'; candidate: RTCIceCandidateInit | null };

/** `CallSignal` for group calls. */
export type GroupSignal = { description: RTCSessionDescriptionInit } | { candidate: RTCIceCandidateInit | null };

/** What a participant sends, as others see it. */
export interface MediaState {
  /** A camera or a shared screen. */
  video: boolean;
  screen: boolean;
  muted: boolean;
  deaf: boolean;
  /** They record the call. */
  recording?: boolean;
}

/** What a participant has switched off themselves. It stays off when they change to another window or device. */
export interface SwitchedOff {
  mic: boolean;
  /** They have muted all others. */
  sound: boolean;
  camera: boolean;
}

/** STUN and TURN servers, valid for `ttl` seconds. */
export interface IceServers {
  iceServers: { urls: string[]; username?: string; credential?: string }[];
  ttl?: number;
}

export type CallEnd =
  'hangup' | 'error' | 'failed' | 'busy' | 'timeout' | 'privacy' | 'unavailable' | 'lost' | 'answered_elsewhere' | (string & {});

interface InChat {
  /** Negative for a server's voice channel. */
  chat_id: number;
}

/** What the user may do in a call. Missing fields count as allowed. */
export interface CallRights {
  can_speak?: boolean;
  /** False: only push-to-talk. */
  can_vad?: boolean;
  can_video?: boolean;
  can_stream?: boolean;
  /** In the chat of a stream or voice room. */
  can_write?: boolean;
  /** Moderators have silenced the user for some time. */
  timeout?: boolean;
}

/** The answer to `gcall:join`. It is sent again when the user's rights change. */
export interface Joined extends InChat, CallRights {
  mode: CallMode;
  host?: number;
  participants: ({ user: User; viewer?: boolean } & Partial<MediaState>)[];
  watch?: WatchState | null;
  /** Set if the user was in the call already, maybe in another window. */
  off?: SwitchedOff;
  /** The service's time, in ms. */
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

    /** `again`: don't begin a new call if this one is over. `back`: this window was in the call before. */
    'gcall:join': InChat & { video: boolean; mode: CallMode; lk: boolean; again?: boolean; back?: boolean };
    'gcall:leave': InChat;
    'gcall:signal': InChat & { to: number; data: GroupSignal };
    'gcall:media': InChat & MediaState & { off: SwitchedOff };
    'gcall:speak': InChat & { on: boolean };
    'watch:set': InChat & ({ src: null } | Pick<WatchState, 'kind' | 'src' | 'title'>);
    /** `id` names the video: another one may have begun meanwhile. */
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
