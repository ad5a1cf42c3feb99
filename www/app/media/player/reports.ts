import { api } from '#core/api';
import { debounce, ignore } from '#core/async';
import { bus } from '#core/bus';
import { token } from '#core/net/session';
import type { MusicPlayer } from './machine';
import { trackKey } from './track';

/** Tells the service what the user listens to, for play counts and profiles. */
export function reportListening(player: MusicPlayer): void {
  const audible = () => (player.playing && !player.current?.secret ? player.current : undefined);
  const report = (path: string, body?: object, leaving = false) => {
    if (token) api.post(path, body, { keepalive: leaving }).catch(ignore);
  };

  /** The other windows of this browser, which may play something. */
  const windows = new BroadcastChannel('listening');
  const reportSilence = (leaving?: boolean) => {
    report('/api/me/now-playing', {}, leaving);
    windows.postMessage(null);
  };
  const reportNow = debounce(1500, () => {
    const track = audible();
    if (!track) return reportSilence();
    report('/api/me/now-playing', { title: track.title, artist: track.performer, track_id: track.trackId ?? null });
  });
  // Another window has reported that nothing plays, but something plays here.
  windows.onmessage = () => void (audible() && reportNow());
  // The user may stay online on another device, and their profile would go on showing this track.
  addEventListener('pagehide', () => void (audible() && reportSilence(true)));
  let last = '';
  bus.on('player:change', () => {
    const track = audible();
    const key = track ? trackKey(track) : '';
    if (key === last) return;
    last = key;
    reportNow();
  });
  // When a device loses its connection, the service forgets its track.
  bus.on('ws:open', () => void (audible() && reportNow()));
  bus.on('player:track', ({ trackId }) => {
    if (trackId) report(`/api/music/play/${trackId}`);
  });
}
