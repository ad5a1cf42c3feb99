import { offered } from '#core/device/installprompt';
import { inApp } from '#core/platform';

const { userAgent, platform, maxTouchPoints } = navigator;

/** An iPad says that it is a Mac, but no Mac has a touch screen. */
export const isIOS = /iPhone|iPad|iPod/.test(userAgent) || (platform === 'MacIntel' && maxTouchPoints > 1);

/** Started from the home screen, or in a window of its own. */
export const isStandalone = (): boolean =>
  matchMedia('(display-mode: standalone)').matches || (navigator as { standalone?: boolean }).standalone === true;

export const pwaCapable = !inApp && isSecureContext && 'serviceWorker' in navigator;

export const pushCapable = (): boolean => pwaCapable && 'PushManager' in window && 'Notification' in window;

export const canInstall = (): boolean => !!offered.prompt || (isIOS && !isStandalone() && pwaCapable);
