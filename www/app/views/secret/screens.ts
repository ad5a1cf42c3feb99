import { opens } from '#kit/opens';

/** Starts a secret chat with a person, after a confirmation. */
export const startSecretChat = opens(async () => (await import('./begin')).startSecretChat);
