import type { Chat, Face, User } from '#core/types';
import type { Reported } from './types';

/** Blocks a person after a question, or frees them. Answers how it stands now, null when nothing changed. */
export const toggleBlock = async (user: Face, blocked: boolean): Promise<boolean | null> =>
  (await import('./blocks')).toggleBlock(user, blocked);

/** Everybody whom the user has blocked. */
export const blacklistPage = async (): Promise<void> => (await import('./blocks')).blacklistPage();

/** Tells the moderators of the service what is wrong with something, or somebody. */
export const reportSheet = async (kind: Reported, id: number, title?: string): Promise<void> =>
  (await import('./report')).reportSheet(kind, id, title);

/** An administrator forbids a member of a group to write for a while, or allows it again. */
export const muteMember = async (chat: Chat, member: User): Promise<void> => (await import('./mute')).muteMember(chat, member);
