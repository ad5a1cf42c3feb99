import { native } from '../platform';

/** Whether the device can tell its owner by a finger or a face. */
export function bioAvailable(): boolean {
  try {
    return window.QuorvexNative?.canBiometric?.() === true;
  } catch {
    return false;
  }
}

/** Has the device look for its owner. Only the latest question gets an answer. */
export function askBiometric(prompt: string, yes: () => void): void {
  window.quorvexBiometric = (passed) => {
    if (passed === true) yes();
  };
  native('biometric', prompt);
}
