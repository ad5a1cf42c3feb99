import { sortedChats } from '#core/chatorder';
import { faceOf } from '#core/presence';
import type { Folder, FolderRule } from '#core/types';
import { busy, onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { confirmDlg } from '#kit/dialog';
import { $, $$, h, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import { fillLong } from '#kit/longlist';
import { readyToType } from '#kit/overlays';
import { actionSheet, sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { myFolders, saveFolders } from './folders';

const MARKS = ['📁', '💼', '❤️', '👨‍👩‍👧', '🎮', '📚', '⭐', '🔥', '🏠', '🎵', '✈️', '💬'];

const RULES: [FolderRule, string, IconName][] = [
  ['private', 'Личные', 'user'],
  ['group', 'Группы', 'group'],
  ['channel', 'Каналы', 'megaphone'],
  ['bot', 'Боты', 'bot'],
  ['unread', 'Непрочитанные', 'bell'],
];

const newId = (): string => Math.random().toString(36).slice(2, 10);

const toggle = <T>(list: T[], value: T): boolean => {
  const at = list.indexOf(value);
  if (at < 0) list.push(value);
  else list.splice(at, 1);
  return at < 0;
};

/** Edits a folder, or makes a new one that starts with the given chats. Nothing changes until it is saved. */
export function editFolder(given?: Folder | null, chats: number[] = []): void {
  const folder: Folder = given
    ? { ...given, chats: [...given.chats], types: [...given.types] }
    : { id: newId(), name: '', emoji: MARKS[0], chats: [...chats], types: [] };

  const body = h(html`
    <div class="folder-editor">
      <label class="field"><input maxlength="24" placeholder=" " value="${folder.name}"><span>Название папки</span></label>
      <div class="folder-marks" role="radiogroup" aria-label="Значок">
        ${MARKS.map((mark) => html`<button data-act="mark" class="${mark === folder.emoji && 'active'}" role="radio" aria-checked="${mark === folder.emoji}">${mark}</button>`)}
      </div>
      <div class="section">Типы чатов</div>
      <div class="list">
        ${RULES.map(
          ([rule, label, name]) => html`
            <button class="item" data-act="rule" data-rule="${rule}" role="switch" aria-checked="${folder.types.includes(rule)}">
              ${icon(name, 22)}<span class="grow">${label}</span><span class="switch${folder.types.includes(rule) && ' on'}"></span>
            </button>`,
        )}
      </div>
      <div class="section">Отдельные чаты</div>
      <div class="list long"></div>
    </div>`);
  fillLong(
    body.lastElementChild!,
    sortedChats(),
    (chat) => html`
      <button class="item" data-act="chat" data-id="${chat.id}" role="checkbox" aria-checked="${folder.chats.includes(chat.id)}">
        ${avatar(faceOf(chat), 38)}<span class="grow"><span class="name">${chat.title}</span></span>
        <span class="check${folder.chats.includes(chat.id) && ' on'}"></span>
      </button>`,
  );
  const foot = h<HTMLButtonElement>(html`<button class="btn primary wide">${given ? 'Сохранить' : 'Создать папку'}</button>`);
  const { close } = sheet({ title: given ? 'Папка' : 'Новая папка', body, foot, full: true });

  if (!given) readyToType($('input', body));

  const turn = (row: HTMLElement, on: boolean) => {
    row.lastElementChild?.classList.toggle('on', on);
    row.ariaChecked = String(on);
  };
  onActs(body, {
    mark: (button) => {
      folder.emoji = button.textContent ?? undefined;
      for (const other of $$('.folder-marks > button', body)) {
        other.classList.toggle('active', other === button);
        other.ariaChecked = String(other === button);
      }
    },
    rule: (row) => turn(row, toggle(folder.types, row.dataset.rule as FolderRule)),
    chat: (row) => turn(row, toggle(folder.chats, Number(row.dataset.id))),
  });

  foot.onclick = () => {
    folder.name = $<HTMLInputElement>('input', body)!.value.trim();
    if (!folder.name) return toast('Введите название');
    if (!folder.chats.length && !folder.types.length) return toast('Добавьте чаты или выберите типы');
    return void busy(foot, async () => {
      const folders = myFolders();
      const known = folders.some((other) => other.id === folder.id);
      await saveFolders(known ? folders.map((other) => (other.id === folder.id ? folder : other)) : [...folders, folder]);
      close();
      toast(given ? 'Папка сохранена' : 'Папка создана 📁');
    });
  };
}

/** The menu of a folder's chip. */
export async function folderMenu(id: string): Promise<void> {
  const folder = myFolders().find((entry) => entry.id === id);
  if (!folder) return;
  const choice = await actionSheet(
    [
      { label: 'Изменить папку', icon: 'edit', value: 'edit' },
      { label: 'Удалить папку', icon: 'trash', value: 'delete', danger: true },
    ],
    folder.name,
  );
  if (choice === 'edit') return editFolder(folder);
  if (choice !== 'delete' || !(await confirmDlg('Удалить папку?', 'Чаты останутся на месте.', 'Удалить', true))) return;
  try {
    await saveFolders(myFolders().filter((entry) => entry.id !== id));
  } catch (error) {
    showError(error);
  }
}
