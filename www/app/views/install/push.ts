import { api } from '#core/api';
import { ignore, sleep } from '#core/async';
import { fromBase64Url, toBase64Url } from '#core/codes/base64';
import { ls } from '#core/ls';
import { isIOS, isStandalone, pushCapable } from './device';

/** Whether the user wants notifications while no tab is open. */
const WISH = 'webpush';

/** The worker may still be loading. If it never comes, this gives up. */
async function pushManager(): Promise<PushManager> {
  const worker = await Promise.race([navigator.serviceWorker.ready, sleep(10_000)]);
  if (!worker) throw new Error('Не удалось включить уведомления. Обновите страницу и попробуйте ещё раз');
  return worker.pushManager;
}

/** Subscribes this browser to push notifications. Without `ask`, it returns false when the browser would have to ask for permission. */
export async function subscribe(ask = true): Promise<boolean> {
  if (!pushCapable()) {
    const closed = isIOS && !isStandalone();
    throw new Error(
      closed ? 'На iPhone уведомления работают, когда Vantiro добавлен на экран «Домой»' : 'Браузер не поддерживает уведомления',
    );
  }
  if (Notification.permission !== 'granted') {
    if (!ask) return false;
    if ((await Notification.requestPermission()) !== 'granted') throw new Error('Уведомления запрещены в настройках браузера');
  }
  const manager = await pushManager();
  const { key } = await api.get<{ key: string }>('/api/push/vapid');
  let subscription = await manager.getSubscription();
  const known = subscription?.options.applicationServerKey;
  if (subscription && (!known || toBase64Url(known) !== key.replace(/=+$/, ''))) {
    await subscription.unsubscribe().catch(ignore);
    subscription = null;
  }
  subscription ??= await manager.subscribe({ userVisibleOnly: true, applicationServerKey: fromBase64Url(key) });
  await api.post('/api/push/subscribe', { subscription: subscription.toJSON() });
  ls.set(WISH, true);
  return true;
}

/** Renews the subscription at each start: the service's key or the account may have changed. */
export async function renew(): Promise<void> {
  if (pushCapable() && ls.get(WISH) !== false) await subscribe(false).catch(ignore);
}

export async function unsubscribe(): Promise<void> {
  ls.set(WISH, false);
  try {
    const subscription = await (await pushManager()).getSubscription();
    if (!subscription) return;
    await api.post('/api/push/unsubscribe', { endpoint: subscription.endpoint }).catch(ignore);
    await subscription.unsubscribe();
  } catch {}
}

export async function pushEnabled(): Promise<boolean> {
  if (!pushCapable() || Notification.permission !== 'granted' || ls.get(WISH) === false) return false;
  const worker = await navigator.serviceWorker.getRegistration().catch(() => undefined);
  return !!(await worker?.pushManager.getSubscription().catch(() => null));
}
