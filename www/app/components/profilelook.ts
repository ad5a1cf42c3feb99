import { own } from '#common/own';
import { PROFILE_THEMES } from '#common/people/profilelook';
import type { Face } from '#common/types';
import { avatar } from '#kit/avatar';
import type { Html } from '#kit/html';
import './profilelook.css';

export { PROFILE_THEMES };

/** The colours of a profile as a gradient for a style; nothing for a key that isn't there. */
export const themeGrad = (theme: string | null | undefined, angle = 135): string => {
  const colours = own(PROFILE_THEMES, theme);
  return colours ? `linear-gradient(${angle}deg, ${colours.join(', ')})` : '';
};

interface Look {
  online?: boolean;
  /** The colours of the profile, which the ring of a subscriber takes over. */
  theme?: string | null;
}

/**
 * The avatar at the head of a profile: with its video, when there is one, and for subscribers in a ring. A frame that
 * somebody has put on stands in the place of the ring.
 */
export function avatarWithVideo(face: Face, size: number, video?: string | null, { online, theme }: Look = {}): Html {
  const moving = video ? { ...face, avatar_video: video } : face;
  if (!face.premium || face.frame) return avatar(moving, size, { online });
  const ring = themeGrad(theme, 0);
  return avatar(ring ? moving : { ...moving, frame: 'frame_premium' }, size, { online, ring });
}
