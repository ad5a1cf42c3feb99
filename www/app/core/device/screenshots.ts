import { native } from '../platform';

let keepers = 0;

/** Forbids screenshots, where the platform can, until the signal fires. Several callers may forbid them at once. */
export function forbidScreenshots(signal: AbortSignal): void {
  if (signal.aborted) return;
  if (!keepers++) native('setSecure', true);
  const allow = () => --keepers || native('setSecure', false);
  signal.addEventListener('abort', allow, { once: true });
}
