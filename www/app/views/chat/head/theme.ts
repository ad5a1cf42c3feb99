import { themeFor } from '#kit/chatthemes';
import type { ChatView } from '../view';

/** Gives the page the chat's colour theme. Without one, the application's accent and wallpaper apply. */
export function applyTheme(view: ChatView): void {
  const theme = themeFor(view.chat.theme);
  const look = document.documentElement.dataset.theme === 'light' ? 'light' : 'dark';
  const { style } = view.el;
  // An empty value takes the property away.
  style.setProperty('--accent', theme?.accent ?? '');
  style.setProperty('--accent-rgb', theme?.rgb ?? '');
  view.$('.wall')!.style.background = theme?.[look] ?? '';
}
