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

/** How long a tap on the phone's call screen waits for the call that it belongs to, in ms. */
const WAITS = 30_000;

/** The latest private call, also after it has ended. */
let last: OneScreen | undefined;
/** A tap on the phone's call screen that came before the call itself. */
let early: { action: string; at: number } | null = null;

/** Applies an early tap to the call that has just arrived, and forgets it. */
function catchUp(run: (action: string) => void, signal?: AbortSignal): void {
  const { action, at } = early ?? { action: '', at: 0 };
  early = null;
  if (Date.now() - at < WAITS) after(300, () => run(action), signal);
}

export async function startCall(peer: User, video: boolean): Promise<void> {
  if (running.one) return last?.restore();
  const devices: MediaDevices | undefined = navigator.mediaDevices;
  if (!isSecureContext) {
    // Asking for the microphone opens the explanation of `start/insecure.ts`.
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

/** Handles `call:incoming`. The service repeats the frame after a lost connection. */
export function takeRing({ call_id: id, from, video }: ServerFrames['call:incoming']): void {
  const peer = checkUser(from);
  if (!peer || last?.call.id === id) return;
  const mine = running.one && last?.call;
  // Two people call each other at the same moment: that counts as accepting.
  const meet = !!mine?.outgoing && !mine.agreed && mine.peer.id === peer.id;
  if (mine && !meet) return socket.send('call:end', { call_id: id, reason: 'busy' });
  // Of the two calls, the one from the person with the smaller id stays. A call that doesn't ring yet always gives way.
  if (mine && mine.stage !== 'opening' && state.me!.id < peer.id) return;
  mine?.end();
  last = new OneScreen(id, peer, mine ? mine.video : !!video, false);
  if (mine) return void last.act('accept');
  const { call } = last;
  call.ring();
  catchUp(answer, call.signal);
}

/** Handles the buttons of the phone's own call screen: "answer" accepts, any other word declines. */
export function answer(action: string): void {
  const call = running.one && last?.call;
  if (call && !call.outgoing && !call.agreed) void last!.act(action === 'answer' ? 'accept' : 'decline');
  else if (call || phone.rings) forGroup(action);
  else early = { action, at: Date.now() };
}

const forGroup = (action: string): void => bus.emit('native:call', action);
bus.on('ws:gcall:ring', () => catchUp(forGroup));
