import { bus } from '../bus';

/** Chromium's offer to install the page as an application. */
export interface InstallPrompt extends Event {
  prompt(): Promise<unknown>;
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>;
}

/** The offer comes once, perhaps before anything is there that could use it. */
export const offered: { prompt?: InstallPrompt } = {};

addEventListener('beforeinstallprompt', (event) => {
  event.preventDefault();
  offered.prompt = event as InstallPrompt;
  bus.emit('pwa:installable');
});
addEventListener('appinstalled', () => {
  offered.prompt = undefined;
});
