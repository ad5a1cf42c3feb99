import { animate } from '#kit/motion';

/** Gives an element another transform, and lets it get there from where it is seen now. */
export function ease(element: HTMLElement, transform: string, duration = 260): void {
  const from = getComputedStyle(element).transform;
  hold(element);
  element.style.transform = transform;
  animate(element, [{ transform: from }, {}], { duration });
}

/** Ends its movement: a finger has taken it. */
export function hold(element: HTMLElement): void {
  for (const movement of element.getAnimations()) movement.cancel();
}
