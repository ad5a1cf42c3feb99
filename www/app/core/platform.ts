/** What the Android app and the desktop wrapper offer; a missing member means that the feature is absent. */
export interface Bridge {
  isDesktop?: boolean;
  setAuth?(server: string, token: string): void;
  ready?(): void;
  notifyMessage?(title: string, text: string, chatId: string): void;
  setTheme?(theme: string, background: string): void;
  setBadge?(count: number): void;
  vibrate?(ms: number): void;
  /** Opens an address outside the page, or saves the file behind it. */
  openUrl?(url: string, download: boolean): void;
  /** Prints a complete page. */
  printHtml?(page: string, title: string): void;
  setUploading?(on: boolean): void;
  setSecure?(on: boolean): void;
  /** Sends where the device is, for this message until this time (ms), also while the page sleeps. Both are texts. */
  startLiveLocation?(messageId: string, until: string): void;
  stopLiveLocation?(messageId: string): void;
  setGameDetect?(on: boolean): void;
  /** Ask the credential manager for a key; the answer comes through `__passkeyResult` with the same id. */
  passkeyCreate?(id: string, options: string): void;
  passkeyGet?(id: string, options: string): void;
  /** Reads the phone book; the answer comes through `__contactsResult` with the same id. */
  getContacts?(id: string): void;
  /** Opens the scanner, which answers through `quorvexQrResult`. */
  scanQr?(prompt: string): void;
  overlay?(data: string): void;
  /** Whether the overlay shows over games: JSON with `enabled`. */
  overlayGet?(): string;
  overlayConfig?(data: string): void;
  /** Rings on the system's own screen; what is tapped there comes through `quorvexCallAction`. */
  incomingCall?(name: string, video: boolean): void;
  /** Shows that a call goes on. */
  callStarted?(name: string, on: boolean): void;
  callEnded?(): void;
  /** The loudspeaker, or the earpiece. */
  setSpeaker?(on: boolean): void;
  /** Keys that work while another window has the focus, JSON by what they do; it comes through `__vqHotkey`. */
  setHotkeys?(keys: string): void;
  /** The version of the installed program, and the number of its build. */
  appVersionName?(): string;
  appVersionCode?(): number | string;
  /** Downloads a package and asks the system to install it; tells how far it is through `quorvexApkProgress`. */
  installApk?(url: string): void;
  /** Sends everything through this proxy, `socks5://host:port`; nothing ends that. */
  setProxy?(address: string): void;
  getProxy?(): string;
  /** False where the system has no way to do so. */
  proxySupported?(): boolean;
  /** What the native side keeps of pictures, emoji and the rest, in bytes: JSON. */
  cacheInfo?(): string;
  clearCache?(what: 'web' | 'emoji' | 'all'): void;
  /** Keeps the connection while the application is in the background. */
  setKeepAlive?(on: boolean): void;
  /** Asks the system not to put the application to sleep. */
  requestIgnoreBattery?(): void;
  /** The system's permission to show calls over the locked screen. */
  openFullScreenSettings?(): void;
  /** Shows the folder where files are saved. */
  openDownloads?(): void;
  /** Changes the picture on the home screen; throws when it can't. */
  setAppIcon?(key: string): void;
  copy?(text: string): void;
  share?(text: string): void;
  /** Whether a finger or face can be checked; the answer of a check comes through `quorvexBiometric`. */
  canBiometric?(): boolean;
  biometric?(prompt: string): void;
}

declare global {
  interface Window {
    QuorvexNative?: Bridge;
    /** Base addresses of the service, best first; the start page's configuration script sets them. */
    QUORVEX_SERVERS?: string[];
    /** A separate realtime endpoint, used together with the main address. */
    VANTIRO_WS_URL?: string;
    /** Set by the native side while the application is in the background. */
    __bg?: boolean;
    quorvexBack?: () => boolean;
    quorvexOpenLink?: (link: string) => void;
    quorvexOpenChat?: (id: number | string) => void;
    __passkeyResult?: (id: string, ok: boolean, text: string) => void;
    /** The phone book as JSON, or why it can't be read. */
    __contactsResult?: (id: string, ok: boolean, text: string) => void;
    /** The scanned text, nothing when the user gave up. */
    quorvexQrResult?: (text?: string | null) => void;
    /** "answer", or anything else to decline. */
    quorvexCallAction?: (action: string) => void;
    __vqHotkey?: (name: string) => void;
    quorvexBiometric?: (passed: boolean) => void;
    /** How much of a package is there, in percent; below 0 when it can't be had. */
    quorvexApkProgress?: (percent: number) => void;
  }
  interface WindowEventMap {
    'quorvex:resume': Event;
    'quorvex:pause': Event;
  }
}

type Operation = Exclude<keyof Bridge, 'isDesktop'>;

/** Calls an operation of the native side, if there is one. Its failures are its own. */
export function native<O extends Operation>(operation: O, ...args: Parameters<NonNullable<Bridge[O]>>): void {
  try {
    const bridge = window.QuorvexNative;
    (bridge?.[operation] as ((...args: unknown[]) => void) | undefined)?.call(bridge, ...args);
  } catch {}
}

export const hasNative = (operation: Operation): boolean => typeof window.QuorvexNative?.[operation] === 'function';

/** The web view of the Android app serves its files under this host. */
export const SHELL_HOST = 'appassets.androidplatform.net';

export const inShell = location.hostname === SHELL_HOST;

/** In the Android app or the desktop wrapper, not in a browser. */
export const inApp = inShell || location.protocol === 'file:' || location.protocol === 'app:';

export const inBackground = (): boolean => document.hidden || !!window.__bg;

/** Runs the function whenever the page leaves the eye. One that nobody sees may end at any moment. */
export function onHide(run: () => void): void {
  addEventListener('pagehide', run);
  document.addEventListener('visibilitychange', () => document.hidden && run());
}
