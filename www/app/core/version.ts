/** The version of this client. */
export const WEB_VER = '3.7.5';

function installed(): string {
  try {
    return window.QuorvexNative?.appVersionName?.() || WEB_VER;
  } catch {
    return WEB_VER;
  }
}

/** What is installed on this device: the app for phones or computers, or this client itself. */
export const APP_VER = installed();
