import { offered } from '#core/device/installprompt';
import { inApp } from '#core/platform';

const { userAgent, platform, maxTouchPoints } = navigator;

/** iPads call themselves a Mac, but only they have a touch screen. */
export const isIOS = /iPhone|iPad|iPod/.test(userAgent) || (platform === 'MacIntel' && maxTouchPoints > 1);

/** Whether the page was opened from the home screen or in its own window. */
export const isStandalone = (): boolean =>
  matchMedia('(display-mode: standalone)').matches || (navigator as { standalone?: boolean }).standalone === true;

export const pwaCapable = !inApp && isSecureContext && 'serviceWorker' in navigator;

export const pushCapable = (): boolean => pwaCapable && 'PushManager' in window && 'Notification' in window;

export const canInstall = (): boolean => !!offered.prompt || (isIOS && !isStandalone() && pwaCapable);
