import type { ThemeData } from '#common/records/themes';
import { debounce } from './async';
import { bus } from './bus';
import { ls } from './ls';

export interface Settings {
  liteMode: boolean;
  theme: 'dark' | 'light' | 'auto';
  accent: string;
  fontSize: number;
  animations: boolean;
  sounds: boolean;
  vibrate: boolean;
  preview: boolean;
  wallpaper: string;
  enterSend: boolean;
  autoplayGif: boolean;
  keepAlive: boolean;
  uiScale: number;
  contrast: boolean;
  reduceMotion: boolean;
  zoomable: boolean;
  dataSaver: 'off' | 'mobile' | 'always';
  saverUpload: boolean;
  customTheme?: ThemeData | null;
  customAccent?: string;
  bubbleRadius?: number;
  msgSound?: string;
  notifySound?: string;
  ringSound?: string;
  msgCustom?: string;
  ringCustom?: string;
}

interface Device extends Navigator {
  deviceMemory?: number;
  connection?: EventTarget & { saveData?: boolean; type?: string; effectiveType?: string };
}
const device = navigator as Device;

const weakPhone =
  /quorvexapp|android/i.test(device.userAgent) && ((device.hardwareConcurrency || 8) <= 6 || (device.deviceMemory || 8) <= 4);

/** Whoever has larger letters in the browser begins with them here, too. In per cent of the usual 16 px. */
const browserScale = (): number => {
  const size = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) || 16;
  return Math.min(160, Math.max(80, Math.round((size / 16) * 20) * 5));
};

const DEFAULTS: Settings = {
  liteMode: weakPhone,
  theme: 'dark',
  accent: 'vantiro',
  fontSize: 16,
  animations: true,
  sounds: true,
  vibrate: true,
  preview: true,
  wallpaper: 'vantiro',
  enterSend: false,
  autoplayGif: true,
  keepAlive: true,
  uiScale: browserScale(),
  contrast: false,
  reduceMotion: false,
  zoomable: false,
  dataSaver: 'off',
  saverUpload: false,
};

/** What lies on the device may be of another version. It counts where it has the kind of the default. */
function stored(): Partial<Settings> {
  const defaults = new Map<string, unknown>(Object.entries(DEFAULTS));
  const entries = Object.entries(ls.get<object | null>('settings') ?? {});
  return Object.fromEntries(entries.filter(([name, value]) => !defaults.has(name) || typeof value === typeof defaults.get(name)));
}

/** The preferences of this device. Change them through `saveSettings` alone. */
export const settings: Settings = { ...DEFAULTS, ...stored() };

/** What has changed since the record was stored. */
let fresh: Partial<Settings> = {};

/** With a picture and sounds of one's own the record weighs megabytes: a slider that moves must not wait for each of its steps. */
const store = debounce(200, () => {
  fresh = {};
  ls.set('settings', settings);
});
addEventListener('pagehide', store.now);

export function saveSettings(changes: Partial<Settings>): void {
  Object.assign(settings, changes);
  Object.assign(fresh, changes);
  store();
  bus.emit('settings');
}

/**
 * For what may be too large to keep, a picture or a sound: changes nothing then and answers false. In memory alone, it
 * would take every later change with it.
 */
export function saveIfFits(changes: Partial<Settings>): boolean {
  if (!ls.keep('settings', { ...settings, ...changes })) return false;
  store.cancel();
  fresh = {};
  Object.assign(settings, changes);
  bus.emit('settings');
  return true;
}

// Every tab stores the whole record. One that didn't know what another has changed would undo it with its next change.
addEventListener('storage', ({ key }) => {
  if (key !== 'qx_settings') return;
  Object.assign(settings, stored(), fresh);
  bus.emit('settings');
});

/** What the browser knows of the line; some say nothing. */
export const network = device.connection;

/** Whether media of others wait for a tap. */
export function saverActive(): boolean {
  if (settings.dataSaver !== 'mobile') return settings.dataSaver === 'always';
  return !!network && (!!network.saveData || network.type === 'cellular' || /^(slow-2g|2g|3g)$/.test(network.effectiveType ?? ''));
}

network?.addEventListener('change', () => bus.emit('settings'));
