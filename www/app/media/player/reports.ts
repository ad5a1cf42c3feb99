import { api } from '#core/api';
import { debounce } from '#core/async';
import { bus } from '#core/bus';
import { token } from '#core/session';
import type { Player } from './machine';
import { trackKey } from './track';

/** Tells the service what is heard: a track of the library counts as played, and a profile shows what plays now. */
export function reportListening(player: Player): void {
  const heard = () => (player.playing && !player.current?.secret ? player.current : undefined);
  const tell = (path: string, body?: object) => {
    // Nobody waits for the answer.
    if (token) api.post(path, body).catch(() => {});
  };

  const tellNow = debounce(1500, () => {
    const track = heard();
    tell('/api/me/now-playing', track ? { title: track.title, artist: track.performer, track_id: track.trackId ?? null } : {});
  });
  let last = '';
  bus.on('player:change', () => {
    const track = heard();
    const key = track ? trackKey(track) : '';
    if (key === last) return;
    last = key;
    tellNow();
  });
  bus.on('player:track', ({ trackId }) => {
    if (trackId) tell(`/api/music/play/${trackId}`);
  });
}
