import { ls } from '#core/ls';
import { showLock } from './watch';

export { showLock };

/** Locks the application in all open tabs. */
export const lockNow = (): Promise<true> => {
  ls.set('applock_now', Date.now());
  return showLock();
};

/** Lets the user choose a code for the application. */
export const chooseCode = async (): Promise<string | null> => (await import('./lock')).chooseCode();
