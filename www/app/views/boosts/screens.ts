import type { BoostTarget, Target } from './types';

/** The votes of a chat or bot. `onChange` is called whenever the user has changed them. */
export const openBoosts = async (type: Target, id: number, target?: BoostTarget, onChange?: () => void): Promise<void> =>
  (await import('./page')).openBoosts(type, id, target, onChange);

/** Fills the box with the level of a chat or bot, or removes it when there is none to show. */
export const boostCard = async (box: HTMLElement, type: Target, id: number, target: BoostTarget): Promise<void> =>
  (await import('./card')).boostCard(box, type, id, target);

/** Where the user's own votes are. */
export const openMyBoosts = async (): Promise<void> => (await import('./mine')).openMyBoosts();
