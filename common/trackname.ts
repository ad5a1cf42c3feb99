import type { AudioMedia } from './types';

/** Title and performer of a track, from its tags or else from its file name. */
export function parseName({ name, title, performer }: Pick<AudioMedia, 'name' | 'title' | 'performer'>): {
  title: string;
  performer: string;
} {
  if (title) return { title, performer: performer ?? '' };
  const bare = (name ?? '').replace(/\.[a-z\d]+$/i, '').replaceAll('_', ' ');
  const at = bare.search(/\s[-–—]\s/);
  const [before, after] = at > 0 ? [bare.slice(0, at).trim(), bare.slice(at + 3).trim()] : ['', bare];
  return { title: after.trim() ? after : 'Аудио', performer: before };
}
