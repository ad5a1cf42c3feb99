import type { ThemeData } from '#common/records/themes';
import { saveIfFits, saveSettings, settings } from '#core/settings';
import { colour } from '#kit/html';
import { toast } from '#kit/toast';
import { isWallpaper } from '#media/wallpapers';
import { FIELDS } from './presets';

/** The valid fields of a theme, without its name. Themes come from other users, so only real colours and wallpapers pass. */
export function checkTheme(data: ThemeData): ThemeData {
  const found: Record<string, unknown> = { base: data.base === 'light' ? 'light' : 'dark' };
  for (const field of Object.keys(FIELDS) as (keyof typeof FIELDS)[]) if (colour(data[field])) found[field] = data[field];
  if (Number.isFinite(data.radius)) found.radius = data.radius;
  if (isWallpaper(data.wallpaper)) found.wallpaper = data.wallpaper;
  return found;
}

/** Whether the application already has this look, under whatever name. */
export const isInForce = (data: ThemeData): boolean =>
  !!settings.customTheme && JSON.stringify(checkTheme(settings.customTheme)) === JSON.stringify(checkTheme(data));

/** Applies a theme with its wallpaper. Returns false, after a toast, when the device's storage is full. */
export function applyTheme(data: ThemeData, name?: string): boolean {
  const theme = checkTheme(data);
  const { wallpaper } = theme;
  const customTheme = { ...theme, name: name || data.name || 'Своя тема' };
  const fits = saveIfFits(wallpaper ? { customTheme, wallpaper } : { customTheme });
  if (!fits) toast('Файл слишком большой');
  return fits;
}

/** Returns to the standard look. The wallpaper stays. */
export const dropTheme = (): void => saveSettings({ customTheme: null });
