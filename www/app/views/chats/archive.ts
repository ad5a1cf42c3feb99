import { $, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { chatList } from './list';

const emptyArchive = () => html`
  <div class="empty">${icon('archive', 48)}<h3>Архив пуст</h3><p>Удерживайте чат в списке и выберите «В архив»</p></div>`;

/** The page of archived chats. */
export function openArchive(): void {
  const { el, signal } = page({
    title: 'Архив',
    body: html`
      <div class="page-body chats-archive">
        <p class="note">Чаты без звука остаются в архиве. Чаты со звуком вернутся в общий список, когда придёт новое сообщение.</p>
        <div class="chats-list"></div>
      </div>`,
  });
  chatList($('.chats-list', el)!, { archived: true, empty: emptyArchive, signal }).redraw();
}
