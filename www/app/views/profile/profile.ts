import type { UserProfile } from '#common/types';

/** An open profile, for its parts: a person's page or the user's own tab. */
export interface Profile {
  readonly id: number;
  readonly own: boolean;
  /** The last record from the service. */
  user: UserProfile;
  readonly signal: AbortSignal;
  /** Loads the profile again. */
  reload(): Promise<void>;
  /** Opens one of the tabs. */
  show(part: PartName): void;
}

/** The tabs in their order. */
export const PARTS = {
  posts: 'Посты',
  photos: 'Фото',
  videos: 'Видео',
  music: 'Музыка',
  gifts: 'Подарки',
} as const;

export type PartName = keyof typeof PARTS;

/** Photos and videos belong to posts, and are hidden with them. */
const hiddenWith = { posts: 'posts', photos: 'posts', videos: 'posts', music: 'music', gifts: 'gifts' } as const;

export const isHidden = ({ own, user }: Profile, part: PartName): boolean => !own && !!user.hidden?.[hiddenWith[part]];
