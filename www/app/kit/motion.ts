/** Whether the user wants nothing to move. */
export const isStill = (): boolean =>
  document.documentElement.classList.contains('no-anim') || matchMedia('(prefers-reduced-motion: reduce)').matches;

/** How a list gets to another place. */
export const smoothly = (): ScrollBehavior => (isStill() ? 'instant' : 'smooth');

/** Moves an element on its way to where it stands already. Nothing moves for those who don't want that; answers whether it does. */
export function animate(element: Element, frames: Keyframe[] | PropertyIndexedKeyframes, options: KeyframeAnimationOptions): boolean {
  const moves = !isStill();
  if (moves) element.animate(frames, { easing: 'cubic-bezier(.22, 1, .36, 1)', ...options });
  return moves;
}
