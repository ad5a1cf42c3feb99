/*
 * Lets the user choose the chat's theme from a sheet of tiles and stores the choice through
 * `setInChat`. One click listener on the sheet's body serves all tiles, which carry their theme's
 * key in `data-key`; the empty key stands for the standard look.
 */
import { api } from '#core/api';
import { setInChat } from '#core/chats/setinchat';
import { showError } from '#kit/actions';
import { CHAT_THEMES, type ChatTheme, themeFor } from '#kit/chatthemes';
import { type Html, html } from '#kit/html';
import { sheet } from '#kit/sheet';
import type { ChatView } from '../view';
import { appearance } from './theme';
import './themepicker.css';

/** Offers the colour themes, each drawn as a small conversation. Everybody in the chat sees the chosen one. */
export function themePicker(view: ChatView): void {
  const { id, chat } = view;
  // A stored key that `themeFor` doesn't know counts as no theme, so the standard tile is shown as
  // pressed.
  const current = themeFor(chat.theme) ? chat.theme : '';
  const tile = (key: string, name: string, theme?: ChatTheme): Html => html`
    <button class="theme" data-key="${key}" aria-pressed="${key === current}">
      <i ${theme && html`style="--c:${theme.accent};background:${theme[appearance()]}"`}></i>${name}</button>`;
  const { body, close } = sheet({
    title: 'Тема чата',
    body: html`<div class="themes">${tile('', '⚪ Стандартная')}${Object.entries(CHAT_THEMES).map(([key, theme]) =>
      tile(key, `${theme.emoji} ${theme.name}`, theme),
    )}</div>`,
  });
  body.addEventListener('click', async ({ target }) => {
    const picked = (target as Element).closest<HTMLElement>('.theme');
    // Clicks between the tiles leave the sheet open.
    if (!picked) return;
    // The sheet closes before the request, so a failure is reported over the chat.
    close();
    try {
      // The standard tile's empty key becomes null, which clears the theme.
      const theme = picked.dataset.key || null;
      await setInChat(id, 'theme', theme, () => api.post(`/api/chats/${id}/theme`, { theme }));
    } catch (error) {
      showError(error);
    }
  });
}
