import { native } from '../platform';

/** Whether the device can check a fingerprint or a face. */
export function bioAvailable(): boolean {
  try {
    return window.QuorvexNative?.canBiometric?.() === true;
  } catch {
    return false;
  }
}

/** Asks for a fingerprint or a face. A newer question takes the place of an open one. */
export function askBiometric(prompt: string, yes: () => void): void {
  window.quorvexBiometric = (passed) => {
    if (passed === true) yes();
  };
  native('biometric', prompt);
}
