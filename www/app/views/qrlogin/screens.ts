import type { SignInResult } from '#common/types';
import { opens } from '#kit/opens';

/** What the panel with the code needs of the sign-in screen that it stands in. */
export interface SignInScreen {
  /** Puts it in the place of the form. The signal fires when it leaves. */
  showStep(step: HTMLElement): AbortSignal;
  closeStep(): void;
  done(result: SignInResult): void;
}

/** Shows a code on the sign-in screen, for a phone to scan. */
export const openAuthQr = async (screen: SignInScreen): Promise<void> => (await import('./panel')).openAuthQr(screen);

/** Asks whether the device that shows this code may sign in. */
export const confirmCode = opens(async () => (await import('./confirm')).confirmCode);

/** Reads the code of another device and asks whether it may sign in. */
export const scanAndConfirm = opens(async () => (await import('./scan')).scanAndConfirm);
