import { animate } from '#kit/motion';

/** Shakes a form after an error, again with every call. */
export const shake = (form: HTMLElement): void => {
  const x = (px: number) => ({ transform: `translateX(${px}px)` });
  animate(form, [x(0), x(-8), x(7), x(-5), x(3), x(0)], { duration: 450, easing: 'ease-out' });
};
