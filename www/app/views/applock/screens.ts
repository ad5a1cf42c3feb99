import { ls } from '#core/ls';
import { showLock } from './watch';

export { showLock };

/** The same in every open tab: whoever locks up and goes leaves none of them open. */
export const lockNow = (): Promise<true> => {
  ls.set('applock_now', Date.now());
  return showLock();
};

/** Has the user think of a code for the application. */
export const chooseCode = async (): Promise<string | null> => (await import('./lock')).chooseCode();
