import type { CallMode } from '#common/types';
import { bus } from './bus';
import { inOneTab } from './device/onetab';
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

/** A call with one person and one with many may run at once, and of each kind there is one in a window. */
export const running: { one: RunningCall | null; group: RunningGroupCall | null } = { one: null, group: null };
type Kind = keyof typeof running;

/** Both, as far as they run. */
export const callsNow = (): RunningCall[] => [running.one, running.group].filter((call) => !!call);

/** When the user turned to a call, in ms. It is also the name of a lock that they hold for as long as they are in it. */
interface Turn {
  at: number;
  /** Gives the lock back. */
  end(): void;
}

const turns = new Map<Kind, Turn>();
/** The same of the other windows in this browser. */
const elsewhere = new Set<number>();
const windows = new BroadcastChannel('calls');
const lockOf = (at: number): string => `call-${at}`;

/** When the user last turned to a call, in whichever window; 0 when they are in none. */
export const lastTurn = (): number => Math.max(0, ...elsewhere, ...[...turns.values()].map(({ at }) => at));

/** The user has one microphone, and is in one conversation: the one to which they turned last. The others wait for them. */
function settle(): void {
  const last = lastTurn();
  for (const [kind, { at }] of turns) {
    if (at === last) running[kind]?.goOn();
    else running[kind]?.hold();
  }
}

/** The user turns to a call, and all others wait for them, in every window: what is said to one isn't for many. */
export function turnTo(kind: Kind): void {
  const at = Math.max(Date.now(), lastTurn()) + Math.random();
  // The lock of the turn before goes with this one: others would take it for the end of the call.
  const before = turns.get(kind);
  const ended = new Promise<void>((done) => {
    const end = () => {
      before?.end();
      done();
    };
    turns.set(kind, { at, end });
  });
  settle();
  void inOneTab(lockOf(at), () => {
    windows.postMessage(at);
    return ended;
  });
}

windows.onmessage = ({ data: at }: MessageEvent<number>) => {
  elsewhere.add(at);
  settle();
  // The lock is free as soon as that call is over, or its window is gone.
  void inOneTab(lockOf(at), async () => {
    elsewhere.delete(at);
    settle();
  });
};

/** A call begins, or is over. Until the user turns to it, it runs beside what they do. */
export function setRunning<K extends Kind>(kind: K, call: (typeof running)[K]): void {
  running[kind] = call;
  const turn = turns.get(kind);
  if (!call) {
    turn?.end();
    turns.delete(kind);
  } else if (!turn) turns.set(kind, { at: lastTurn(), end() {} });
  // It may have taken the place of a call that waits.
  if (turn) settle();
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
