import type { SignInResult } from '#common/types';
import { opens } from '#kit/opens';

/** The keys by which the user signs in without a password. */
export const passkeysPage = opens(async () => (await import('./page')).passkeysPage);

/**
 * After a change of the password: keys that somebody else may have made would go on opening the account. No tap asks for it, so a
 * step back meanwhile is meant for what is open.
 */
export const reviewPasskeys = async (): Promise<void> => (await import('./review')).reviewPasskeys();

/** Signs in with a key of this device. Null when the user gave up; why it failed has been said by then. */
export const signInWithPasskey = async (): Promise<SignInResult | null> => (await import('./sign')).signInWithPasskey();
