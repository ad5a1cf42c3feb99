/*
 * Reacts to two moments of the web app: it remembers and reports an installation, and at
 * `start:online` it loads the push and offer modules if their conditions hold.
 */
import { bus } from '#core/bus';
import { ls } from '#core/ls';
import { untilLoaded } from '#core/net/untilanswered';
import { inApp } from '#core/platform';
import { toast } from '#kit/toast';

addEventListener('appinstalled', () => {
  ls.set('pwa_installed', 1);
  toast('Vantiro установлен');
});

bus.on('start:online', () => {
  // Without a secure context neither the renewal nor the offer runs.
  if (inApp || !isSecureContext) return;
  // Signing out ends the subscription. Until then, each start renews it.
  if ('Notification' in window && Notification.permission === 'granted')
    void untilLoaded(() => import('./push')).then(({ renew }) => renew());
  if (!ls.get('pwa_offer_done')) void untilLoaded(() => import('./offer')).then(({ maybeOfferInstall }) => maybeOfferInstall());
});
