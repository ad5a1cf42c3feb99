import { native } from '../platform';

let keepers = 0;

/** Forbids pictures of the screen, where the platform can, until the signal fires. What else keeps them out goes on doing so. */
export function forbidScreenshots(signal: AbortSignal): void {
  if (signal.aborted) return;
  if (!keepers++) native('setSecure', true);
  const allow = () => --keepers || native('setSecure', false);
  signal.addEventListener('abort', allow, { once: true });
}
