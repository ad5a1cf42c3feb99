import { ignore } from '#core/async';
import type { Slot } from '../media/connection';
import { applySink } from '../voice/prefs';
import type { GroupCall } from './call';

/** The others' volume while a priority speaker talks. */
const LOWERED = 0.3;

/** Plays the voices of all participants and the sound of shared screens, each with its own `<audio>`. */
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

  /** Stops the sound of a participant, or only one track of it. */
  forget(userId: number, slot?: Slot): void {
    for (const [key, one] of this.all) {
      if (one.userId !== userId || (slot && one.slot !== slot)) continue;
      one.player.srcObject = null;
      this.all.delete(key);
    }
  }

  /** Sets output device, volume and mute of all players. Called when any of these may have changed. */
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
