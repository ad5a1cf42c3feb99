import { settings } from '#core/settings';
import { themeFor } from '#kit/chatthemes';
import { wallpaperCss } from '#media/wallpapers';
import type { ChatView } from '../view';

export const appearance = (): 'light' | 'dark' => (document.documentElement.dataset.theme === 'light' ? 'light' : 'dark');

/**
 * Colours the page with the chat's theme. Without a theme, the page has the application's accent, and the chat's
 * wallpaper or the user's.
 */
export function applyTheme(view: ChatView): void {
  const theme = themeFor(view.chat.theme);
  const { style } = view.el;
  // `setProperty` with an empty value removes the property.
  style.setProperty('--accent', theme?.accent ?? '');
  style.setProperty('--accent-rgb', theme?.rgb ?? '');
  view.$('.wall')!.style.cssText = theme ? `background: ${theme[appearance()]}` : wallpaperCss(view.chat.wallpaper || settings.wallpaper);
}
