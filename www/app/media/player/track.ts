import { parseName } from '#common/trackname';
import type { Message } from '#common/types';

/** A track. Those of the music library have a `trackId`, those of a conversation a `msgId`, those of posts neither. */
export interface PlayerTrack {
  trackId?: number;
  msgId?: number;
  url: string;
  title: string;
  performer: string;
  /** In seconds, 0 when unknown. Corrected once the file has loaded. */
  duration: number;
  cover?: string | null;
  liked?: boolean;
  /** From a secret chat: neither its name nor its address may leave the device. */
  secret?: boolean;
}

/** Identifies a track. The same song in two places has two keys. */
export const trackKey = ({ trackId, msgId, url }: Pick<PlayerTrack, 'trackId' | 'msgId' | 'url'>): string =>
  trackId ? `track ${trackId}` : msgId ? `message ${msgId}` : url;

/** How long a double click may take, in ms. Its second click must not pause the track that the first has started. */
const DOUBLE = 500;
let tapped = { key: '', at: 0 };

/** Whether a tap on a track is the second half of a double click. Call it once for each tap. */
export function isSecondTap(track: Pick<PlayerTrack, 'trackId' | 'msgId' | 'url'>): boolean {
  const { key, at } = tapped;
  tapped = { key: trackKey(track), at: Date.now() };
  return key === tapped.key && tapped.at - at < DOUBLE;
}

export const trackFromMessage = ({ id, media, __enc }: Message<'audio'>): PlayerTrack => ({
  msgId: id ?? undefined,
  url: media?.url ?? '',
  ...parseName(media ?? {}),
  duration: media?.duration || 0,
  ...(__enc && { secret: true }),
});
