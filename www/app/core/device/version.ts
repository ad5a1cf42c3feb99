/** The version of this client. */
export const WEB_VER = '3.7.5';

/** What the native side says of itself; an older one may not know. */
function ask<T>(question: () => T): T | undefined {
  try {
    return question();
  } catch {
    return undefined;
  }
}

/** The number of the installed build, 0 outside the Android app. */
export const installedCode = (): number => Number(ask(() => window.QuorvexNative?.appVersionCode?.())) || 0;

export const installedName = (): string => ask(() => window.QuorvexNative?.appVersionName?.()) ?? '';

/** What is installed on this device: the app for phones or computers, or this client itself. */
export const APP_VER = installedName() || WEB_VER;
