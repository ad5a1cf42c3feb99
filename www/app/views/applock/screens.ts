import { ls } from '#core/ls';

/** Hides the application until its code is given. */
export const showLock = async (): Promise<true> => (await import('./watch')).showLock();

/** The same in every open tab: whoever locks up and goes leaves none of them open. */
export const lockNow = (): Promise<true> => {
  ls.set('applock_now', Date.now());
  return showLock();
};

/** Has the user think of a code for the application. From then on it is watched whether they are there. */
export const chooseCode = async (): Promise<string | null> => {
  const [{ chooseCode }] = await Promise.all([import('./lock'), import('./watch')]);
  return chooseCode();
};
