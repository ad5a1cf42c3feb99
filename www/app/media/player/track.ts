import { parseName } from '#common/trackname';
import type { Message } from '#common/types';

/** One thing to listen to. Tracks of the music library have a `trackId`, those of a conversation a `msgId`, those of posts neither. */
export interface PlayerTrack {
  trackId?: number;
  msgId?: number;
  url: string;
  title: string;
  performer: string;
  /** Seconds, 0 when unknown. The sound itself corrects it. */
  duration: number;
  cover?: string | null;
  liked?: boolean;
  /** From a secret chat: neither its name nor its address leaves the device. */
  secret?: boolean;
}

/** Tells tracks apart. Two that are the same song in two places are two. */
export const trackKey = ({ trackId, msgId, url }: Pick<PlayerTrack, 'trackId' | 'msgId' | 'url'>): string =>
  trackId ? `track ${trackId}` : msgId ? `message ${msgId}` : url;

/** In ms, as long as systems wait for the second half. Whoever is used to double clicks means one thing by both: to hear the track. */
const DOUBLE = 500;
let tapped = { key: '', at: 0 };

/** Whether a tap on a track is the second half of a double click. To be asked once for each tap. */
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
