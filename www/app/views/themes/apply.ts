import type { ThemeData } from '#common/records/themes';
import { saveIfFits, saveSettings, settings } from '#core/settings';
import { colour } from '#kit/html';
import { toast } from '#kit/toast';
import { isWallpaper } from '#media/wallpapers';
import { FIELDS } from './presets';

/** What counts of a theme, without its name. It may come from a stranger: colours are colours, and the wallpaper is one. */
export function checkTheme(data: ThemeData): ThemeData {
  const found: Record<string, unknown> = { base: data.base === 'light' ? 'light' : 'dark' };
  for (const field of Object.keys(FIELDS) as (keyof typeof FIELDS)[]) if (colour(data[field])) found[field] = data[field];
  if (Number.isFinite(data.radius)) found.radius = data.radius;
  if (isWallpaper(data.wallpaper)) found.wallpaper = data.wallpaper;
  return found;
}

/** Whether the application looks like this now, by whatever name. */
export const isInForce = (data: ThemeData): boolean =>
  !!settings.customTheme && JSON.stringify(checkTheme(settings.customTheme)) === JSON.stringify(checkTheme(data));

/** Puts a theme on, and its wallpaper with it. Says so when the device has no room for it, and answers false. */
export function applyTheme(data: ThemeData, name?: string): boolean {
  const theme = checkTheme(data);
  const { wallpaper } = theme;
  const customTheme = { ...theme, name: name || data.name || 'Своя тема' };
  const fits = saveIfFits(wallpaper ? { customTheme, wallpaper } : { customTheme });
  if (!fits) toast('Файл слишком большой');
  return fits;
}

/** Back to the look that the settings give. The wallpaper stays. */
export const dropTheme = (): void => saveSettings({ customTheme: null });
