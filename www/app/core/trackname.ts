import type { AudioMedia } from './types';

/** Title and performer of a track: its tags, else what its file name tells. */
export function parseName({ name, title, performer }: Pick<AudioMedia, 'name' | 'title' | 'performer'>): {
  title: string;
  performer: string;
} {
  if (title) return { title, performer: performer ?? '' };
  const bare = (name || 'Аудио').replace(/\.[a-z\d]+$/i, '').replaceAll('_', ' ');
  const at = bare.search(/\s[-–—]\s/);
  return at > 0 ? { title: bare.slice(at + 3).trim(), performer: bare.slice(0, at).trim() } : { title: bare, performer: '' };
}
