/*
 * Holds the actions on the player's current track: sharing, liking and the menu with the rest.
 * They read `player` when called and do nothing if no track is loaded.
 */
import { keepLiked } from '#components/tracks';
import { wish, wished } from '#core/wishes';
import { showError } from '#kit/actions';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { player } from '#media/player/player';
import type { PlayerTrack } from '#media/player/track';
import { copyTrack, likeTrack, shareTrack } from './library';

export function share(): void {
  const { current, total } = player;
  // Secret tracks can't be shared. The menu leaves the entry out as well, but this check covers
  // other callers.
  if (!current || current.secret) return;
  // The player's own total fills in for a track whose duration is missing or 0.
  shareTrack({ ...current, duration: current.duration || total });
}

const heartOf = ({ trackId }: PlayerTrack) => `like track ${trackId}`;
/**
 * A wish made under this key outweighs `track.liked`, which may come from an older list.
 */
export const isLiked = (track: PlayerTrack): boolean => wished(heartOf(track), !!track.liked);

/** Adds the current track to "Мне нравится", or removes it. `draw` updates the heart. */
export async function like(draw: () => void): Promise<void> {
  const track = player.current;
  if (!track) return;
  const { trackId } = track;
  if (!trackId) return void toast('Этот трек нельзя добавить в «Мне нравится»');
  // Starts from what the heart shows, so a second tap asks for the opposite of the first.
  const to = !isLiked(track);
  const send = async () => {
    await likeTrack(trackId, to);
    // Runs after the server has agreed; a failed request skips both this and the message.
    keepLiked(trackId, to);
    toast(to ? 'Добавлено в «Мне нравится» ❤️' : 'Убрано из «Мне нравится»');
  };
  try {
    await wish(heartOf(track), { from: !!track.liked, to, send, show: draw });
  } catch (error) {
    showError(error);
  }
}

/** The menu of the current track. */
export async function offerMore({ toArtist, showQueue }: { toArtist(): void; showQueue(): void }): Promise<void> {
  const { current } = player;
  if (!current) return;
  const { trackId, performer, secret, title } = current;
  const copy = async () => {
    // The cast holds because the menu offers this entry only with a `trackId`.
    await copyTrack(trackId as number);
    toast('Добавлено в вашу музыку 🎵');
  };
  const run = await actionSheet<() => unknown>(
    [
      !secret && { label: 'Отправить в чат', icon: 'send', value: share },
      !!trackId && { label: 'Добавить в мою музыку', icon: 'plus', value: copy },
      !!performer && { label: 'Перейти к исполнителю', icon: 'user', value: toArtist },
      { label: 'Очередь', icon: 'queue', value: showQueue },
    ],
    title,
  );
  try {
    // A dismissed menu gives nothing to run.
    await run?.();
  } catch (error) {
    showError(error);
  }
}
