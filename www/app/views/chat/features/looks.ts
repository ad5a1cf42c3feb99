/*
 * Adds the theme and the wallpaper to the chat menu. The theme has a rights check, as it changes
 * the chat for others too, while the wallpaper is offered without one.
 */
import { themeFor } from '#kit/chatthemes';
import { openWallpapers } from '#screens';
import type { Feature } from '../feature';
import type { ChatView } from '../view';

const inCommon = ({ type }: ChatView['chat']): boolean => type === 'group' || type === 'channel';

function mayChangeTheme({ chat }: ChatView): boolean {
  if (!chat.member) return false;
  const { type, role, my_rights: rights } = chat;
  // An admin without a `my_rights` record counts as fully entitled: no record passes,
  // `change_info: false` doesn't. In a private chat no role is needed.
  return type === 'private' || role === 'owner' || (role === 'admin' && (!rights || !!rights.change_info));
}

/** The colour theme, which all members see, and the wallpaper, which only the user sees. */
export const feature: Feature = {
  chatMenu: [
    {
      key: 'theme',
      icon: 'palette',
      label: 'Тема чата',
      sub: ({ chat }) => themeFor(chat.theme)?.name ?? 'Стандартная',
      when: mayChangeTheme,
      run: async (view) => (await import('../head/themepicker')).themePicker(view),
    },
    {
      key: 'wallpaper',
      icon: 'wallpaper',
      label: ({ chat }) => (inCommon(chat) ? 'Мои обои' : 'Обои'),
      // Groups and channels get this hint so that nobody takes the wallpaper for a shared setting.
      sub: ({ chat }) => (inCommon(chat) ? 'Видны только вам' : ''),
      run: () => openWallpapers(),
    },
  ],
};
