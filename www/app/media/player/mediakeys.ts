/*
 * Links the player and the system's media controls in both directions: their actions call the
 * player, and the player's events on the bus update the title, state and position they show.
 * Without `mediaSession`, nothing is connected.
 */
import { mediaUrl } from '#core/address';
import { bus } from '#core/bus';
import type { MusicPlayer } from './machine';

/** Connects the player with the media keys, the lock screen and the system's media controls. */
export function connectMediaKeys(player: MusicPlayer): void {
  const session = navigator.mediaSession;
  if (!session) return;

  const on = (action: MediaSessionAction, run: MediaSessionActionHandler) => {
    try {
      session.setActionHandler(action, run);
    } catch {
      // This browser doesn't know the action.
    }
  };
  on('play', () => player.resume());
  on('pause', () => player.pause());
  on('nexttrack', () => void player.next());
  on('previoustrack', () => player.prev());
  // Compared with undefined because 0 is a valid target, the start of the track.
  on('seekto', ({ seekTime }) => seekTime !== undefined && player.moveTo(seekTime));
  on('seekbackward', ({ seekOffset }) => player.moveTo(Math.max(0, player.time - (seekOffset || 10))));
  // An unknown length is 0, which as a limit would send every jump to the start, so infinity
  // replaces it.
  on('seekforward', ({ seekOffset }) =>
    player.moveTo(Math.min(player.total || Number.POSITIVE_INFINITY, player.time + (seekOffset || 10))),
  );

  const tellPlace = () => {
    const { total: duration, time } = player;
    // The position is capped because browsers throw when it exceeds the duration. Without a
    // length, the call clears the state.
    session.setPositionState?.(duration ? { duration, position: Math.min(duration, time), playbackRate: 1 } : undefined);
  };
  bus.on('player:time', tellPlace);
  bus.on('player:track', ({ title, performer, cover }) => {
    const artwork = cover ? [{ src: mediaUrl(cover), sizes: '512x512' }] : [];
    session.metadata = new MediaMetadata({ title, artist: performer || 'Vantiro', artwork });
    tellPlace();
  });
  bus.on('player:change', () => {
    if (!player.current) session.metadata = null;
    session.playbackState = player.current ? (player.playing ? 'playing' : 'paused') : 'none';
  });
}
