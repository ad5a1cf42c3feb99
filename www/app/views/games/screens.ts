import { opens } from '#kit/opens';

/** The module that draws games and throws, and opens games. */
export const games = () => import('./parts');

export const pickGame = opens(async () => (await games()).pickGame);
