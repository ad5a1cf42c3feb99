import type { UserProfile } from '#common/types';

/** The open page of a person, or the user's own tab, for its parts. */
export interface Profile {
  readonly id: number;
  readonly own: boolean;
  /** The record as the service gave it last. */
  user: UserProfile;
  /** Fires when the page closes. */
  readonly signal: AbortSignal;
  /** Asks the service again: every change is shown as the service keeps it. */
  reload(): Promise<void>;
  /** Shows one of the parts below. */
  show(part: PartName): void;
}

/** What there is below, in its order. */
export const PARTS = {
  posts: 'Посты',
  photos: 'Фото',
  videos: 'Видео',
  music: 'Музыка',
  gifts: 'Подарки',
} as const;

export type PartName = keyof typeof PARTS;

/** Photos and videos are those of the posts, and hidden with them. */
const hiddenWith = { posts: 'posts', photos: 'posts', videos: 'posts', music: 'music', gifts: 'gifts' } as const;

export const isHidden = ({ own, user }: Profile, part: PartName): boolean => !own && !!user.hidden?.[hiddenWith[part]];
