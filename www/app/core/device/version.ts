export const WEB_VER = '3.7.5';

/** The native side's answer. Older builds may lack the question. */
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

/** The version of the installed app, or of this client in a browser. */
export const APP_VER = installedName() || WEB_VER;
