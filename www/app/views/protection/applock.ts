/*
 * Carries out the settings of the application's code: on, off, change, biometrics and the delay
 * before locking. Removing or replacing a code first waits for `showLock`. The settings are read
 * through `lockCfg` at each call, so nothing is kept here between calls.
 */
import { setPin } from '#core/account/appcode';
import { type AppLock, lockCfg, removeLock, updateLock } from '#core/account/applock';
import { bioAvailable } from '#core/account/biometrics';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { chooseCode, showLock } from '#screens';

/** The application locks after so many seconds in the background. */
const TIMEOUTS = [
  { value: 0, label: 'Сразу' },
  { value: 60, label: 'Через 1 минуту' },
  { value: 300, label: 'Через 5 минут' },
  { value: 3600, label: 'Через 1 час' },
];

/**
 * A missing timeout counts as 60 seconds, while 0 stays 0 and gives `Сразу`. A value outside the
 * list gives an empty label.
 */
export const timeoutLabel = ({ timeout = 60 }: AppLock): string => TIMEOUTS.find(({ value }) => value === timeout)?.label ?? '';

const NOT_KEPT = 'На устройстве не хватило места для кода';

/** Sets the application's code, or removes it after asking for it. */
export async function turnCode(): Promise<void> {
  if (lockCfg()) {
    await showLock();
    removeLock();
    toast('Код-пароль выключен');
    return;
  }
  const code = await chooseCode();
  if (!code) return;
  toast(setPin(code, { bio: bioAvailable(), timeout: 60 }) ? 'Код-пароль включён 🔒' : NOT_KEPT);
}

export async function changeCode(): Promise<void> {
  await showLock();
  const code = await chooseCode();
  if (!code) return;
  // The present settings are passed along, so that biometrics and the timeout survive the new
  // code.
  toast(setPin(code, lockCfg() ?? {}) ? 'Код-пароль изменён' : NOT_KEPT);
}

export const flipBio = (): void => updateLock({ bio: !lockCfg()?.bio });

export async function chooseTimeout(): Promise<void> {
  const timeout = await actionSheet<number>(
    TIMEOUTS.map((choice) => ({ ...choice, icon: 'timer' })),
    'Блокировать приложение',
  );
  // Compared with null because 0 is a valid choice, `Сразу`.
  if (timeout !== null) updateLock({ timeout });
}
