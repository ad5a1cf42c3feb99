import { hasNative, native } from '#core/platform';
import { settings } from '#core/settings';

/** Vibrates for a time in ms, or in a pattern of vibrations and pauses. */
export function haptic(ms: number | number[] = 10): void {
  if (!settings.vibrate) return;
  if (hasNative('vibrate')) return native('vibrate', Array.isArray(ms) ? ms[0] : ms);
  // Before the first touch, browsers refuse and log a warning.
  if (navigator.userActivation?.hasBeenActive) navigator.vibrate?.(ms);
}
