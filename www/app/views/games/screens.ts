import { opens } from '#kit/opens';

/** How throws and games are drawn, and what a tap on them opens. */
export const games = () => import('./parts');

export const pickGame = opens(async () => (await games()).pickGame);
