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

/** The letter size in per cent of 16 px. The default follows the browser's own setting. */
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

/** The settings on the device. Values of another type than the default come from other versions, and are ignored. */
function stored(): Partial<Settings> {
  const defaults = new Map<string, unknown>(Object.entries(DEFAULTS));
  const entries = Object.entries(ls.get<object | null>('settings') ?? {});
  return Object.fromEntries(entries.filter(([name, value]) => !defaults.has(name) || typeof value === typeof defaults.get(name)));
}

/** The settings of this device. Only `saveSettings` changes them. */
export const settings: Settings = { ...DEFAULTS, ...stored() };

/** Changes that aren't stored yet. */
let fresh: Partial<Settings> = {};

/** With a picture and sounds, the record weighs megabytes: storing it at each step of a slider would make that stick. */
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
 * For large values, such as pictures: changes nothing and returns false when there is no room. Kept in memory alone, such a value would
 * stop all later changes from being stored.
 */
export function saveIfFits(changes: Partial<Settings>): boolean {
  if (!ls.keep('settings', { ...settings, ...changes })) return false;
  store.cancel();
  fresh = {};
  Object.assign(settings, changes);
  bus.emit('settings');
  return true;
}

// Every tab stores the whole record. Without this, it would undo what other tabs have changed.
addEventListener('storage', ({ key }) => {
  if (key !== 'qx_settings') return;
  Object.assign(settings, stored(), fresh);
  bus.emit('settings');
});

/** The browser's knowledge of the connection. Firefox and Safari have none. */
export const network = device.connection;

/** Whether media wait for a tap before they load. */
export function saverActive(): boolean {
  if (settings.dataSaver !== 'mobile') return settings.dataSaver === 'always';
  return !!network && (!!network.saveData || network.type === 'cellular' || /^(slow-2g|2g|3g)$/.test(network.effectiveType ?? ''));
}

network?.addEventListener('change', () => bus.emit('settings'));
