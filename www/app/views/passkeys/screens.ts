import type { SignInResult } from '#core/types';

/** The keys by which the user signs in without a password. */
export const passkeysPage = async (): Promise<void> => (await import('./page')).passkeysPage();

/** Signs in with a key of this device. Null when the user gave up; why it failed has been said by then. */
export const signInWithPasskey = async (): Promise<SignInResult | null> => (await import('./sign')).signInWithPasskey();
