import { opens } from '#kit/opens';

/** The module that draws giveaways and handles joining. */
export const giveaways = () => import('./parts');

export const createGiveaway = opens(async () => (await giveaways()).createGiveaway);
