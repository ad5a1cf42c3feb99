import type { ChatView } from './view';

/** Gives the page the chat's colour theme, or the wallpaper. */
export function applyTheme(_view: ChatView): void {}
