import { parseName } from '#core/trackname';
import type { Message } from '#core/types';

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
export const trackKey = ({ trackId, msgId, url }: PlayerTrack): string => (trackId ? `track ${trackId}` : msgId ? `message ${msgId}` : url);

export const trackFromMessage = ({ id, media, __enc }: Message<'audio'>): PlayerTrack => ({
  msgId: id ?? undefined,
  url: media?.url ?? '',
  ...parseName(media ?? {}),
  duration: media?.duration || 0,
  ...(__enc && { secret: true }),
});
