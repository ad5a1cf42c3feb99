import type { ServerFrames, User } from '#common/types';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { running } from '#core/calls';
import { socket } from '#core/net/socket';
import { checkUser } from '#core/records';
import { state } from '#core/state';
import { toast } from '#kit/toast';
import { noCalls } from '../media/connection';
import { stopAll } from '../media/devices';
import { phone } from '../phone';
import { OneScreen } from './screen';

/** How long a tap on the phone's own screen waits for the call that it was meant for, in ms. */
const WAITS = 30_000;

/** The last call of two, which may be over. */
let last: OneScreen | undefined;
/** What was tapped before the call had come. */
let early: { action: string; at: number } | null = null;

/** Does it for the call that has come now, and for no later one. */
function catchUp(run: (action: string) => void, signal?: AbortSignal): void {
  const { action, at } = early ?? { action: '', at: 0 };
  early = null;
  if (Date.now() - at < WAITS) after(300, () => run(action), signal);
}

export async function startCall(peer: User, video: boolean): Promise<void> {
  if (running.one) return last?.restore();
  const devices: MediaDevices | undefined = navigator.mediaDevices;
  if (!isSecureContext) {
    // Asking for the microphone shows what is missing (`start/insecure.ts`).
    devices?.getUserMedia?.({ audio: true }).then(
      (stream) => stopAll(stream.getTracks()),
      () => {},
    );
    return;
  }
  const refused = noCalls() || (!socket.connected && 'Нет соединения с сервером');
  if (refused) return void toast(refused);
  const id = Math.random().toString(36).slice(2) + Date.now().toString(36);
  last = new OneScreen(id, peer, video, true);
  await last.call.place();
}

/** Somebody calls. After a lost line the service tells it again. */
export function takeRing({ call_id: id, from, video }: ServerFrames['call:incoming']): void {
  const peer = checkUser(from);
  if (!peer || last?.call.id === id) return;
  const mine = running.one && last?.call;
  // Two who call each other at the same moment want to talk.
  const meet = !!mine?.outgoing && !mine.agreed && mine.peer.id === peer.id;
  if (mine && !meet) return socket.send('call:end', { call_id: id, reason: 'busy' });
  // Both have called each other: the call of the one with the smaller id stays. A call that doesn't ring yet always gives way.
  if (mine && mine.stage !== 'opening' && state.me!.id < peer.id) return;
  mine?.end();
  last = new OneScreen(id, peer, mine ? mine.video : !!video, false);
  if (mine) return void last.act('accept');
  const { call } = last;
  call.ring();
  catchUp(answer, call.signal);
}

/** What was tapped on the phone's own screen of a call: "answer", or another word to decline. */
export function answer(action: string): void {
  const call = running.one && last?.call;
  if (call && !call.outgoing && !call.agreed) void last!.act(action === 'answer' ? 'accept' : 'decline');
  else if (call || phone.rings) forGroup(action);
  else early = { action, at: Date.now() };
}

const forGroup = (action: string): void => bus.emit('native:call', action);
bus.on('ws:gcall:ring', () => catchUp(forGroup));
