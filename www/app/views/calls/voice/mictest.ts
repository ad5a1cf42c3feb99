import { ignore } from '#core/async';
import { openDevices, stopAll } from '../media/devices';
import { levelOf } from './level';
import { applySink, audioConstraints } from './prefs';

/** The meter shows so many times the measured volume. */
const DRAWN = 6;

/** Opens the microphone until the signal fires, and passes its volume to `show`. The returned player lets the user hear themselves. */
export async function testMic(show: (level: number) => void, signal: AbortSignal): Promise<HTMLAudioElement> {
  const stream = await openDevices({ audio: audioConstraints() }, signal);
  const player = new Audio();
  player.muted = true;
  player.srcObject = stream;
  applySink(player);
  player.play().catch(ignore);
  signal.addEventListener('abort', () => {
    stopAll(stream.getTracks());
    player.srcObject = null;
    show(0);
  });
  const level = levelOf(stream.getAudioTracks()[0], 512);
  const draw = () => {
    if (signal.aborted) return;
    show(Math.min(1, DRAWN * level()));
    requestAnimationFrame(draw);
  };
  draw();
  return player;
}
