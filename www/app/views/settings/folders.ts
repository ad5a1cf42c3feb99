/*
 * Draws the settings page that lists the user's chat folders and lets them add, edit or remove
 * one. Rows carry the folder id in data-id, and a tap is turned back into a folder by looking that
 * id up in myFolders() at that moment. Adding and editing go to editFolder, a removal goes through
 * saveFolders, and the 'folders' event redraws the page.
 */
import { plural } from '#common/format';
import type { Folder } from '#common/types';
import { subPage } from '#components/subpage';
import { myFolders } from '#core/account/me';
import { bus } from '#core/bus';
import { busy } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { editFolder, saveFolders } from '#screens';
import './settings.css';

const folderRow = ({ id, name, emoji, chats, types }: Folder): Html => html`
  <div class="item" data-id="${id}">
    <button type="button" class="item-main" data-act="edit">
      <span class="tile orange">${emoji || '📁'}</span>
      <span class="grow"><span class="name">${name}</span><small>${plural(chats.length, 'чат', 'чата', 'чатов')}${!!types.length && ' + типы'}</small></span>
    </button>
    <button type="button" class="icon-btn set-end" data-act="remove" aria-label="Удалить папку ${name}">${icon('trash', 20)}</button>
  </div>`;

const none = html`<div class="item"><span class="grow">Папок пока нет</span></div>`;

const content = (folders: readonly Folder[]): Html => html`
  <div class="set-head"><b>📁</b><p>Сортируйте чаты по папкам — они появятся вкладками над списком чатов.</p></div>
  <h2 class="section">Мои папки</h2>
  <div class="list">${folders.length ? each(folders, folderRow) : none}</div>
  <button type="button" class="btn wide set-after" data-act="add">${icon('plus', 20)}Создать папку</button>`;

export function foldersPage(): void {
  // Works for the row or for a button inside it, since closest() climbs to the element with
  // data-id. Gives undefined when the folder has left the list since the last drawing, and remove
  // then stops.
  const folderAt = (element: Element) => myFolders().find(({ id }) => id === element.closest<HTMLElement>('[data-id]')?.dataset.id);
  const { draw, signal } = subPage('Папки с чатами', () => content(myFolders()), {
    add: () => void editFolder(),
    edit: (row) => void editFolder(folderAt(row)),
    async remove(button) {
      const folder = folderAt(button);
      if (!folder || !(await confirmDlg('Удалить папку?', '', 'Удалить', true))) return;
      // The list is read again after the dialog, so folders added or changed while it was open are
      // kept; what is saved is that list without this id.
      await busy(button, () => saveFolders(myFolders().filter(({ id }) => id !== folder.id)));
    },
  });
  bus.on('folders', draw, { signal });
}
