import { own } from '#common/own';
import { PROFILE_THEMES } from '#common/people/profilelook';
import type { Face } from '#common/types';
import { avatar } from '#kit/avatar';
import type { Html } from '#kit/html';
import './profilelook.css';

export { PROFILE_THEMES };

/** The gradient of a profile theme, or "" for an unknown one. */
export const themeGrad = (theme: string | null | undefined, angle = 135): string => {
  const colours = own(PROFILE_THEMES, theme);
  return colours ? `linear-gradient(${angle}deg, ${colours.join(', ')})` : '';
};

interface Look {
  online?: boolean;
  /** The theme of the profile, which colours a subscriber's ring. */
  theme?: string | null;
}

/** The avatar in a profile, with its video. Subscribers have a ring around it, unless they wear a frame. */
export function avatarWithVideo(face: Face, size: number, video?: string | null, { online, theme }: Look = {}): Html {
  const moving = video ? { ...face, avatar_video: video } : face;
  if (!face.premium || face.frame) return avatar(moving, size, { online });
  const ring = themeGrad(theme, 0);
  return avatar(ring ? moving : { ...moving, frame: 'frame_premium' }, size, { online, ring });
}
