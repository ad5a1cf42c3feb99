import type { SignInResult } from '#common/types';
import { opens } from '#kit/opens';

/** The functions of the sign-in screen that the panel uses. */
export interface SignInScreen {
  /** Replaces the form. The returned signal fires when the step closes. */
  showStep(step: HTMLElement): AbortSignal;
  closeStep(): void;
  done(result: SignInResult): void;
}

/** Shows a QR code on the sign-in screen. */
export const openAuthQr = async (screen: SignInScreen): Promise<void> => (await import('./panel')).openAuthQr(screen);

/** Asks whether the device with the code of a link may sign in. */
export const confirmLink = opens(async () => (await import('./confirm')).confirmLink);

/** Scans the code of another device and asks whether it may sign in. */
export const scanAndConfirm = opens(async () => (await import('./scan')).scanAndConfirm);
