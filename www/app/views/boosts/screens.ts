import type { BoostTarget, Target } from '#common/records/boosts';
import { opens } from '#kit/opens';

/** The page with the votes of a chat or bot. `onChange` runs after the user has changed them. */
export const openBoosts = opens(async () => (await import('./page')).openBoosts);

/** Fills the box with the level of a chat or bot, or removes the box if there is none. */
export const boostCard = async (box: HTMLElement, type: Target, id: number, target: BoostTarget): Promise<void> =>
  (await import('./card')).boostCard(box, type, id, target);

/** Lists the user's votes. */
export const openMyBoosts = opens(async () => (await import('./mine')).openMyBoosts);
