import type { Face } from '#common/types';
import { opens } from '#kit/opens';

/** Blocks a person after a confirmation, or unblocks them. Resolves with the new state, or null when nothing has changed. */
export const toggleBlock = async (user: Face, blocked: boolean): Promise<boolean | null> =>
  (await import('./blocks')).toggleBlock(user, blocked);

/** The page with the people whom the user has blocked. */
export const blacklistPage = opens(async () => (await import('./blocks')).blacklistPage);

/** Reports a message, person or chat to the service's moderators. */
export const reportSheet = opens(async () => (await import('./report')).reportSheet);

/** Mutes a member of a group for a while, or unmutes them. */
export const muteMember = opens(async () => (await import('./mute')).muteMember);
