import type { CallMode } from '#common/types';
import { bus } from './bus';
import { inOneTab } from './device/onetab';
import { holdingServer } from './net/servers';
import { socket } from './net/socket';

/** A call on this device, as the rest of the application sees it. */
export interface RunningCall {
  /** Hangs up. */
  end(): void;
  /** The user has turned to another call: this one is silent in both directions. */
  hold(): void;
  /** The user is back: microphone, camera and sound are as they were before `hold`. */
  goOn(): void;
  /** Takes the microphone and the voice settings of this device. Returns false when the microphone can't be had. */
  switchMic(): Promise<boolean>;
  /** Takes the loudspeaker and the volume. */
  applySinks(): void;
}

export interface RunningGroupCall extends RunningCall {
  /** Negative for a server's voice channel. */
  readonly chatId: number;
  readonly title: string;
  readonly mode: CallMode;
  /** Whether the user hosts this stream. */
  readonly isHost: boolean;
  /** Whether the others can't hear the user, for any reason. */
  readonly muted: boolean;
  readonly deaf: boolean;
  /** Push-to-talk. */
  readonly ptt: boolean;
  readonly noSpeak: boolean;
  readonly sharing: boolean;
  readonly selfSpeaking: boolean;
  /** Does what the control of this name does: `mute`, `deaf`, `screen`, `leave` … */
  action(name: string): Promise<void>;
  restore(): void;
  /** Leaves only the bar of the call. */
  minimize(): void;
  /** Takes the settings of push-to-talk and hotkeys. */
  applyKeys(): void;
}

/** The calls of this window: at most one with a single person, and one group call. */
export const running: { one: RunningCall | null; group: RunningGroupCall | null } = { one: null, group: null };
type Kind = keyof typeof running;

export const callsNow = (): RunningCall[] => [running.one, running.group].filter((call) => !!call);

/** The user's turn to a call. While it lasts, this window holds the lock `lockOf(at)`, on which the other windows wait. */
interface Turn {
  at: number;
  /** Releases the lock. */
  end(): void;
}

const turns = new Map<Kind, Turn>();
/** The turns in other windows of this browser. */
const elsewhere = new Set<number>();
const windows = new BroadcastChannel('calls');
const lockOf = (at: number): string => `call-${at}`;

/** When the user last turned to a call, in any window; 0 outside calls. */
export const lastTurn = (): number => Math.max(0, ...elsewhere, ...[...turns.values()].map(({ at }) => at));

/** Goes on with the call to which the user turned last, and holds the other one. */
function settle(): void {
  const last = lastTurn();
  for (const [kind, { at }] of turns) {
    if (at === last) running[kind]?.goOn();
    else running[kind]?.hold();
  }
}

/** Makes this the call that the user talks in. All others are held, in every window. */
export function turnTo(kind: Kind): void {
  const at = Math.max(Date.now(), lastTurn()) + Math.random();
  // The lock of the last turn is kept until this one ends: other windows take a free lock for the end of the call.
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
  // The lock is free when that call has ended or its window was closed.
  void inOneTab(lockOf(at), async () => {
    elsewhere.delete(at);
    settle();
  });
};

/** Notes that a call has begun, or with null that it is over. It is silent until `turnTo`, if the user is in another one. */
export function setRunning<K extends Kind>(kind: K, call: (typeof running)[K]): void {
  running[kind] = call;
  const turn = turns.get(kind);
  if (!call) {
    turn?.end();
    turns.delete(kind);
  } else if (!turn) turns.set(kind, { at: lastTurn(), end() {} });
  // The call may have replaced one that was held.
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

bus.on('page:end', endAll);
addEventListener('pagehide', () => {
  socket.leave();
  running.one?.end();
  // When the host of a stream reloads the page, the stream goes on: the service keeps their place for a while.
  if (!running.group?.isHost) running.group?.end();
});
