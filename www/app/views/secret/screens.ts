import type { User } from '#core/types';

/** Asks whether to begin, and opens the encrypted chat with the person. */
export const startSecretChat = async (user: User): Promise<void> => (await import('./begin')).startSecretChat(user);
