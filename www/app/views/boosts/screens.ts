import type { BoostTarget, Target } from '#common/records/boosts';
import { opens } from '#kit/opens';

/** The votes of a chat or bot. `onChange` is called whenever the user has changed them. */
export const openBoosts = opens(async () => (await import('./page')).openBoosts);

/** Fills the box with the level of a chat or bot, or removes it when there is none to show. */
export const boostCard = async (box: HTMLElement, type: Target, id: number, target: BoostTarget): Promise<void> =>
  (await import('./card')).boostCard(box, type, id, target);

/** Where the user's own votes are. */
export const openMyBoosts = opens(async () => (await import('./mine')).openMyBoosts);
