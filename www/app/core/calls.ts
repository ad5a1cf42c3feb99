import type { CallMode } from '#common/types';
import { bus } from './bus';
import { holdingServer } from './net/servers';
import { socket } from './net/socket';

/** A call that runs on this device, as far as the rest of the application needs it. */
export interface RunningCall {
  /** Leaves it and tells the others. */
  end(): void;
  /** The user is in the other call now: nothing of theirs goes out, and they hear nobody here. */
  hold(): void;
  /** They are back, and all is as it was before. */
  goOn(): void;
  /** The voice settings of this device have changed. Answers whether the new microphone could be had. */
  switchMic(): Promise<boolean>;
  /** The same for where the others are heard, and how loud. */
  applySinks(): void;
}

export interface RunningGroupCall extends RunningCall {
  /** Below 0 for a server's voice channel. */
  readonly chatId: number;
  readonly title: string;
  readonly mode: CallMode;
  /** The user is the one who is seen and heard in a stream. */
  readonly isHost: boolean;
  /** The others don't hear the user, whatever the reason. */
  readonly muted: boolean;
  readonly deaf: boolean;
  /** The user talks while a key or a button is held. */
  readonly ptt: boolean;
  /** The user may only listen. */
  readonly noSpeak: boolean;
  readonly sharing: boolean;
  readonly selfSpeaking: boolean;
  /** Does what the control of this name does: `mute`, `deaf`, `screen`, `leave` and others. */
  action(name: string): Promise<void>;
  /** Shows its window again. */
  restore(): void;
  /** Leaves only its bar. */
  minimize(): void;
  /** The settings of push-to-talk and the hotkeys have changed. */
  applyKeys(): void;
}

/** A call with one person and one with many may run at once, and of each kind there is one. */
export const running: { one: RunningCall | null; group: RunningGroupCall | null } = { one: null, group: null };

/** Both, as far as they run. */
export const callsNow = (): RunningCall[] => [running.one, running.group].filter((call) => !!call);

const otherOf = (kind: keyof typeof running): RunningCall | null => (kind === 'one' ? running.group : running.one);

/** The user turns to one of the two calls, and the other waits for them: what is said to one isn't for many. */
export function turnTo(kind: keyof typeof running): void {
  otherOf(kind)?.hold();
  running[kind]?.goOn();
}

/** A call begins, or is over. */
export function setRunning<K extends keyof typeof running>(kind: K, call: (typeof running)[K]): void {
  running[kind] = call;
  if (!call) otherOf(kind)?.goOn();
  const talking = running.one || running.group;
  if (talking) holdingServer.add('call');
  else holdingServer.delete('call');
  if (kind === 'group') bus.emit('gcall:changed');
}

function endAll(): void {
  running.one?.end();
  running.group?.end();
}

// Whoever signs out, here or in another window, leaves no microphone open.
bus.on('page:end', endAll);
addEventListener('pagehide', () => {
  socket.leave();
  running.one?.end();
  // A stream goes on when its host only loads the page anew: the service keeps their place for a while.
  if (!running.group?.isHost) running.group?.end();
});
