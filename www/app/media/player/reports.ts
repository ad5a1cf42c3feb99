import { api } from '#core/api';
import { debounce, ignore } from '#core/async';
import { bus } from '#core/bus';
import { token } from '#core/net/session';
import type { MusicPlayer } from './machine';
import { trackKey } from './track';

/** Tells the service what is heard: a track of the library counts as played, and a profile shows what plays now. */
export function reportListening(player: MusicPlayer): void {
  const heard = () => (player.playing && !player.current?.secret ? player.current : undefined);
  const tell = (path: string, body?: object, leaving = false) => {
    // Nobody waits for the answer.
    if (token) api.post(path, body, { keepalive: leaving }).catch(ignore);
  };

  /** The other windows of this browser: the user may listen in one of them. */
  const windows = new BroadcastChannel('listening');
  const tellSilence = (leaving?: boolean) => {
    tell('/api/me/now-playing', {}, leaving);
    windows.postMessage(null);
  };
  const tellNow = debounce(1500, () => {
    const track = heard();
    if (!track) return tellSilence();
    tell('/api/me/now-playing', { title: track.title, artist: track.performer, track_id: track.trackId ?? null });
  });
  // Another window has told the service that nothing plays, while something plays here.
  windows.onmessage = () => void (heard() && tellNow());
  // The user may stay connected on another device, where the profile would go on showing what plays.
  addEventListener('pagehide', () => void (heard() && tellSilence(true)));
  let last = '';
  bus.on('player:change', () => {
    const track = heard();
    const key = track ? trackKey(track) : '';
    if (key === last) return;
    last = key;
    tellNow();
  });
  // The service takes a device that was away for silent.
  bus.on('ws:open', () => void (heard() && tellNow()));
  bus.on('player:track', ({ trackId }) => {
    if (trackId) tell(`/api/music/play/${trackId}`);
  });
}
