import { ignore } from '#core/async';
import type { Slot } from '../media/connection';
import { applySink } from '../voice/prefs';
import type { GroupCall } from './call';

/** How much of their loudness is left to the others while a priority speaker talks. */
const LOWERED = 0.3;

/** Has everybody in a call heard: each voice, and the sound of each shared screen, through a player of its own. */
export class Players {
  private readonly all = new Map<string, { player: HTMLAudioElement; slot: Slot; userId: number }>();
  private readonly call: GroupCall;

  constructor(call: GroupCall) {
    this.call = call;
    call.signal.addEventListener('abort', () => {
      for (const { userId } of this.all.values()) this.forget(userId);
    });
  }

  play(userId: number, slot: Slot, track: MediaStreamTrack): void {
    const key = `${userId} ${slot}`;
    const player = this.all.get(key)?.player ?? new Audio();
    this.all.set(key, { player, slot, userId });
    player.srcObject = new MediaStream([track]);
    this.apply();
    player.play().catch(ignore);
  }

  /** What comes from somebody, or only one thing of it, comes no longer. */
  forget(userId: number, slot?: Slot): void {
    for (const [key, one] of this.all) {
      if (one.userId !== userId || (slot && one.slot !== slot)) continue;
      one.player.srcObject = null;
      this.all.delete(key);
    }
  }

  /** After a change of the device, the volume, of who talks, or of whether the user wants to hear anybody. */
  apply(): void {
    const { call } = this;
    const { deaf, away, peers } = call;
    const lowered = [...peers.values()].some(({ prio, speaking }) => prio && speaking);
    for (const { player, slot, userId } of this.all.values()) {
      applySink(player);
      player.muted = deaf || away || !call.takes(userId, slot);
      if (lowered && slot === 'mic' && !peers.get(userId)?.prio) player.volume *= LOWERED;
    }
  }
}
