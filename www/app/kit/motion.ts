/** Kept, as every new one costs more than to ask this one. */
const reduced = matchMedia('(prefers-reduced-motion: reduce)');

/** Whether the user wants nothing to move. */
export const isStill = (): boolean => document.documentElement.classList.contains('no-anim') || reduced.matches;

/** How a list gets to another place. */
export const smoothly = (): ScrollBehavior => (isStill() ? 'instant' : 'smooth');

/** How what enters comes to rest. */
export const EASE = 'cubic-bezier(.22, 1, .36, 1)';

/** Moves an element on its way to where it stands already. Nothing moves for those who don't want that: then there is no movement. */
export const animate = (
  element: Element,
  frames: Keyframe[] | PropertyIndexedKeyframes,
  options: KeyframeAnimationOptions,
): Animation | null => (isStill() ? null : element.animate(frames, { easing: EASE, ...options }));
