import type { Face } from '#common/types';
import { opens } from '#kit/opens';

/** Blocks a person after a question, or frees them. Answers how it stands now, null when nothing changed. */
export const toggleBlock = async (user: Face, blocked: boolean): Promise<boolean | null> =>
  (await import('./blocks')).toggleBlock(user, blocked);

/** Everybody whom the user has blocked. */
export const blacklistPage = opens(async () => (await import('./blocks')).blacklistPage);

/** Tells the moderators of the service what is wrong with something, or somebody. */
export const reportSheet = opens(async () => (await import('./report')).reportSheet);

/** An administrator forbids a member of a group to write for a while, or allows it again. */
export const muteMember = opens(async () => (await import('./mute')).muteMember);
