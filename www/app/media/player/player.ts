import { mediaBlobUrl } from '#core/address';
import { after } from '#core/async';
import { bus } from '#core/bus';
import { socket } from '#core/net/socket';
import { toast } from '#kit/toast';
import { MusicPlayer } from './machine';
import { connectMediaKeys } from './mediakeys';
import { reportListening } from './reports';

function silentOne(): HTMLAudioElement {
  const audio = new Audio();
  audio.muted = true;
  audio.preload = 'auto';
  return audio;
}

const audio = new Audio();
audio.preload = 'auto';

/** Plays all music of the application, on whatever screen the user is. */
export const player = new MusicPlayer({
  audio,
  ahead: silentOne(),
  clock: { now: () => performance.now(), after },
  copyOf: mediaBlobUrl,
  online: () => navigator.onLine && socket.connected,
  toast,
});

bus.on('ws:open', () => player.reconnect());
// After a short break in the network, the realtime channel may still stand, and `ws:open` doesn't come.
addEventListener('online', () => player.reconnect());
connectMediaKeys(player);
reportListening(player);
