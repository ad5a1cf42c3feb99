import { opens } from '#kit/opens';

/** Asks whether to begin, and opens the encrypted chat with the person. */
export const startSecretChat = opens(async () => (await import('./begin')).startSecretChat);
