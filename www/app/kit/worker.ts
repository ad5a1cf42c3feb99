import { ignore } from '#core/async';
import { inApp } from '#core/platform';

/** Starts the worker that keeps the application for a start without a network and shows notifications while no window is open. */
export async function registerWorker(): Promise<void> {
  const { serviceWorker } = navigator;
  // The dev server has no worker: a kept copy would hide what was just changed.
  if (inApp || !isSecureContext || !serviceWorker || import.meta.env.DEV) return;
  await serviceWorker.register('sw.js').catch(ignore);
}

/** Whoever signs out gets no more notices here, although the service may still send some. Answers what was cancelled. */
export async function endPush(): Promise<string | undefined> {
  const worker = await navigator.serviceWorker?.getRegistration().catch(() => undefined);
  const subscription = await worker?.pushManager?.getSubscription().catch(() => null);
  await subscription?.unsubscribe().catch(() => false);
  return subscription?.endpoint;
}
