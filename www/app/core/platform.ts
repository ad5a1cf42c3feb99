/** What the Android app and the desktop wrapper offer. All members are optional, since older builds lack some. */
export interface Bridge {
  isDesktop?: boolean;
  setAuth?(server: string, token: string): void;
  ready?(): void;
  notifyMessage?(title: string, text: string, chatId: string): void;
  setTheme?(theme: string, background: string): void;
  setBadge?(count: number): void;
  vibrate?(ms: number): void;
  /** Opens an address outside the page, or saves its file. */
  openUrl?(url: string, download: boolean): void;
  /** Prints a complete HTML page. */
  printHtml?(page: string, title: string): void;
  setUploading?(on: boolean): void;
  setSecure?(on: boolean): void;
  /** Sends the device's position to a live location until this time (ms), also while the page sleeps. Both are texts. */
  startLiveLocation?(messageId: string, until: string): void;
  stopLiveLocation?(messageId: string): void;
  setGameDetect?(on: boolean): void;
  /** Asks the credential manager for a passkey. The answer comes through `__passkeyResult` with the same id. */
  passkeyCreate?(id: string, options: string): void;
  passkeyGet?(id: string, options: string): void;
  /** Reads the phone book. The answer comes through `__contactsResult` with the same id. */
  getContacts?(id: string): void;
  /** Opens the scanner. The answer comes through `quorvexQrResult`. */
  scanQr?(prompt: string): void;
  overlay?(data: string): void;
  /** The settings of the overlay over games: JSON with `enabled`. */
  overlayGet?(): string;
  overlayConfig?(data: string): void;
  /** Shows an incoming call on the system's own screen. The user's choice comes through `quorvexCallAction`. */
  incomingCall?(name: string, video: boolean): void;
  callStarted?(name: string, on: boolean): void;
  callEnded?(): void;
  /** The loudspeaker, or with false the earpiece. */
  setSpeaker?(on: boolean): void;
  /** Hotkeys for other windows too: JSON of keys by action. Presses come through `__vqHotkey`. */
  setHotkeys?(keys: string): void;
  /** The version of the installed program, and the number of its build. */
  appVersionName?(): string;
  appVersionCode?(): number | string;
  /** Downloads a package and asks the system to install it. Progress comes through `quorvexApkProgress`. */
  installApk?(url: string): void;
  /** Sends all traffic through this proxy, `socks5://host:port`, until the app ends. */
  setProxy?(address: string): void;
  getProxy?(): string;
  proxySupported?(): boolean;
  /** The size of the native side's caches in bytes, as JSON. */
  cacheInfo?(): string;
  clearCache?(what: 'web' | 'emoji' | 'all'): void;
  /** Keeps the connection while the application is in the background. */
  setKeepAlive?(on: boolean): void;
  /** Asks the system to exempt the application from battery saving. */
  requestIgnoreBattery?(): void;
  /** Opens the system's permission to show calls over the lock screen. */
  openFullScreenSettings?(): void;
  /** Opens the folder with saved files. */
  openDownloads?(): void;
  /** Changes the icon on the home screen. Throws when it can't. */
  setAppIcon?(key: string): void;
  copy?(text: string): void;
  share?(text: string): void;
  /** Whether the device can check a fingerprint or face. The result of a check comes through `quorvexBiometric`. */
  canBiometric?(): boolean;
  biometric?(prompt: string): void;
}

declare global {
  interface Window {
    QuorvexNative?: Bridge;
    /** Addresses of the service, best first. The start page's configuration sets them. */
    QUORVEX_SERVERS?: string[];
    /** A separate address of the realtime channel, used with the main address. */
    VANTIRO_WS_URL?: string;
    /** Set by the native side while the application is in the background. */
    __bg?: boolean;
    quorvexBack?: () => boolean;
    quorvexOpenLink?: (link: string) => void;
    quorvexOpenChat?: (id: number | string) => void;
    __passkeyResult?: (id: string, ok: boolean, text: string) => void;
    /** `text` is the phone book as JSON, or an error. */
    __contactsResult?: (id: string, ok: boolean, text: string) => void;
    /** The scanned text, or nothing when the user cancelled. */
    quorvexQrResult?: (text?: string | null) => void;
    quorvexCallAction?: (action: string) => void;
    __vqHotkey?: (name: string) => void;
    quorvexBiometric?: (passed: boolean) => void;
    /** Progress in per cent, negative after a failure. */
    quorvexApkProgress?: (percent: number) => void;
  }
  interface WindowEventMap {
    'quorvex:resume': Event;
    'quorvex:pause': Event;
  }
}

type Operation = Exclude<keyof Bridge, 'isDesktop'>;

/** Calls an operation of the native side, if it exists. Its errors are ignored. */
export function native<O extends Operation>(operation: O, ...args: Parameters<NonNullable<Bridge[O]>>): void {
  try {
    const bridge = window.QuorvexNative;
    (bridge?.[operation] as ((...args: unknown[]) => void) | undefined)?.call(bridge, ...args);
  } catch {}
}

export const hasNative = (operation: Operation): boolean => typeof window.QuorvexNative?.[operation] === 'function';

/** The host under which the Android app's web view serves the files of the page. */
export const SHELL_HOST = 'appassets.androidplatform.net';

export const inShell = location.hostname === SHELL_HOST;

/** In the Android app or the desktop wrapper. */
export const inApp = inShell || location.protocol === 'file:' || location.protocol === 'app:';

export const inBackground = (): boolean => document.hidden || !!window.__bg;

/** Runs the function whenever the page is hidden. Browsers may end a hidden page without further notice. */
export function onHide(run: () => void): void {
  addEventListener('pagehide', run);
  document.addEventListener('visibilitychange', () => document.hidden && run());
}
