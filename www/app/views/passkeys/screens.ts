import type { SignInResult } from '#common/types';
import { opens } from '#kit/opens';

/** The page with the account's passkeys. */
export const passkeysPage = opens(async () => (await import('./page')).passkeysPage);

/**
 * Runs after a change of the password: a passkey made by an intruder would still open the account. The dialog opens
 * without a tap, so a step back isn't meant for it.
 */
export const reviewPasskeys = async (): Promise<void> => (await import('./review')).reviewPasskeys();

/** Signs in with a passkey. Null when the user has cancelled, or after an error, which has been shown. */
export const signInWithPasskey = async (): Promise<SignInResult | null> => (await import('./sign')).signInWithPasskey();
