import { settings } from '#core/settings';
import { themeFor } from '#kit/chatthemes';
import { wallpaperCss } from '#media/wallpapers';
import type { ChatView } from '../view';

export const appearance = (): 'light' | 'dark' => (document.documentElement.dataset.theme === 'light' ? 'light' : 'dark');

/** Gives the page the chat's colour theme. Without one, the application's accent applies, and the chat's wallpaper or the user's. */
export function applyTheme(view: ChatView): void {
  const theme = themeFor(view.chat.theme);
  const { style } = view.el;
  // An empty value takes the property away.
  style.setProperty('--accent', theme?.accent ?? '');
  style.setProperty('--accent-rgb', theme?.rgb ?? '');
  view.$('.wall')!.style.cssText = theme ? `background: ${theme[appearance()]}` : wallpaperCss(view.chat.wallpaper || settings.wallpaper);
}
