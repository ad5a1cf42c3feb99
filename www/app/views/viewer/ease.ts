import { animate } from '#kit/motion';

/** Changes an element's transform with an animation that starts from its present place, also in the middle of another one. */
export function ease(element: HTMLElement, transform: string, duration = 260): void {
  const from = getComputedStyle(element).transform;
  hold(element);
  element.style.transform = transform;
  animate(element, [{ transform: from }, {}], { duration });
}

/** Stops the animation when a finger takes the element. */
export function hold(element: HTMLElement): void {
  for (const movement of element.getAnimations()) movement.cancel();
}
