import { ignore } from '#core/async';
import { inApp } from '#core/platform';

/** Registers the service worker, which starts the application without a network and shows notifications while no window is open. */
export async function registerWorker(): Promise<void> {
  const { serviceWorker } = navigator;
  // The dev server has none: its cache would hide changes.
  if (inApp || !isSecureContext || !serviceWorker || import.meta.env.DEV) return;
  await serviceWorker.register('sw.js').catch(ignore);
}

/** Ends push notifications when the user signs out. Returns the cancelled subscription's address, so that the service can forget it. */
export async function endPush(): Promise<string | undefined> {
  const worker = await navigator.serviceWorker?.getRegistration().catch(() => undefined);
  const subscription = await worker?.pushManager?.getSubscription().catch(() => null);
  await subscription?.unsubscribe().catch(() => false);
  return subscription?.endpoint;
}
