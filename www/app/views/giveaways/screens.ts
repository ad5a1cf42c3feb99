import { opens } from '#kit/opens';

/** How giveaways are drawn and joined. */
export const giveaways = () => import('./parts');

export const createGiveaway = opens(async () => (await giveaways()).createGiveaway);
