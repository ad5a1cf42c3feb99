import { bus } from '../bus';

export interface InstallPrompt extends Event {
  prompt(): Promise<unknown>;
  userChoice: Promise<{ outcome: 'accepted' | 'dismissed' }>;
}

/** The browser makes the offer once, perhaps before the settings that show it have loaded. */
export const offered: { prompt?: InstallPrompt } = {};

addEventListener('beforeinstallprompt', (event) => {
  event.preventDefault();
  offered.prompt = event as InstallPrompt;
  bus.emit('pwa:installable');
});
addEventListener('appinstalled', () => {
  offered.prompt = undefined;
});
