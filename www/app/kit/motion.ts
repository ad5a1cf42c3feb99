const reduced = matchMedia('(prefers-reduced-motion: reduce)');

/** Whether the user wants no animations. */
export const isStill = (): boolean => document.documentElement.classList.contains('no-anim') || reduced.matches;

export const smoothly = (): ScrollBehavior => (isStill() ? 'instant' : 'smooth');

export const EASE = 'cubic-bezier(.22, 1, .36, 1)';

/** Animates an element to where it already is. Without animations, returns undefined. */
export const animate = (
  element: Element,
  frames: Keyframe[] | PropertyIndexedKeyframes,
  options: KeyframeAnimationOptions,
): Animation | null => (isStill() ? null : element.animate(frames, { easing: EASE, ...options }));
