/*
 * Opens a page with the archived chats, drawn by `ChatList` with `archived: true` and tied to the
 * page by its signal.
 */
import { $, html } from '#kit/html';
import { page } from '#kit/pages';
import { emptyState } from '#kit/states';
import { ChatList } from './list';

const emptyArchive = () => emptyState('archive', 'Архив пуст', 'Удерживайте чат в списке и выберите «В архив»');

export function openArchive(): void {
  const { el, signal } = page({
    title: 'Архив',
    body: html`
      <div class="page-body chats-archive">
        <p class="note">Чаты без звука остаются в архиве. Чаты со звуком вернутся в общий список, когда придёт новое сообщение.</p>
        <div class="chats-list"></div>
      </div>`,
  });
  // Null means that there are chats to list; only a length of 0 gives the placeholder.
  const empty = (chats: unknown[]) => (chats.length ? null : emptyArchive());
  new ChatList($('.chats-list', el)!, { archived: true, empty, signal }).redraw();
}
