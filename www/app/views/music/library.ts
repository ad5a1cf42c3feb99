import { pluralForm } from '#common/format';
import { fmt } from '#common/money';
import type { Message } from '#common/types';
import { shareToChats } from '#components/pickers';
import { api } from '#core/api';
import { postText } from '#core/messages/outbox';
import { toast } from '#kit/toast';
import type { PlayerTrack } from '#media/player/track';

/** Adds a track of the library to "Мне нравится", or removes it. */
export const likeTrack = (trackId: number, on: boolean): Promise<unknown> => api.post(`/api/music/like/${trackId}`, { on });

/** Copies somebody else's track into the user's music. */
export const copyTrack = (trackId: number): Promise<unknown> => api.post(`/api/music/copy/${trackId}`);

/** Copies a track from a message into the user's music. */
export async function addToMusic({ id }: Message): Promise<void> {
  await api.post(`/api/music/from-message/${id}`);
  toast('Добавлено в вашу музыку 🎵');
}

export function shareTrack({ url, title, performer, duration }: Pick<PlayerTrack, 'url' | 'title' | 'performer' | 'duration'>): void {
  const media = { url, title, performer, duration: Math.round(duration), name: `${title}.mp3` };
  shareToChats(({ id }) => postText(id, { type: 'audio', media }, { media }));
}

export const tracksCount = (n: number): string => `${fmt(n)} ${pluralForm(n, 'трек', 'трека', 'треков')}`;
