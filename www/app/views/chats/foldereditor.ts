/*
 * Edits a folder on a copy and hands it to `saveFolders` only when the user saves. `seen` is the
 * folder as last received and `folder` the one with the user's changes, and their difference tells
 * whether something is unsaved. When the account's data changes meanwhile, `follow` joins both and
 * moves `seen` forward. Saving merges in the same way, but into the whole list of folders. The
 * menu leads to this editor or deletes the folder after a confirmation.
 */
import { LENGTHS } from '#common/limits';
import { changesOf, merged } from '#common/merged';
import type { Chat, Folder, FolderRule } from '#common/types';
import { hasRoom } from '#components/offerpremium';
import { myFolders } from '#core/account/me';
import { bus } from '#core/bus';
import { sortedChats } from '#core/chats/order';
import { faceOf } from '#core/people/presence';
import { busy, onActs, showError } from '#kit/actions';
import { avatar } from '#kit/avatar';
import { choices } from '#kit/choices';
import { confirmDlg } from '#kit/dialog';
import { field } from '#kit/form';
import { $, $$, h, html } from '#kit/html';
import type { IconName } from '#kit/icons';
import { LongList } from '#kit/longlist';
import { readyToType } from '#kit/overlays';
import { checkRow, flip, switchRow } from '#kit/rows';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { formSheet } from '#kit/unsaved';
import { saveFolders } from './folders';

const MARKS = ['📁', '💼', '❤️', '👨‍👩‍👧', '🎮', '📚', '⭐', '🔥', '🏠', '🎵', '✈️', '💬'];

const RULES: [FolderRule, string, IconName][] = [
  ['private', 'Личные', 'user'],
  ['group', 'Группы', 'group'],
  ['channel', 'Каналы', 'megaphone'],
  ['bot', 'Боты', 'bot'],
  ['unread', 'Непрочитанные', 'bell'],
];

/**
 * `slice` cuts off the leading `0.` and keeps up to eight characters from 0–9 and a–z.
 */
const newId = (): string => Math.random().toString(36).slice(2, 10);

/** Sorts `chats` and `types` for a comparison, since their order has no meaning. */
const sorted = ({ chats, types, ...folder }: Folder): Folder => ({ ...folder, chats: chats.toSorted(), types: types.toSorted() });

/**
 * Builds a new list and leaves the given one alone. The value is taken out before it is added, so
 * it can't appear twice: turning on 5 in [5] gives [5].
 */
const withOrWithout = <T>(list: T[], value: T, on: boolean): T[] => [...list.filter((other) => other !== value), ...(on ? [value] : [])];

/** Opens a folder, or a new one with the given chats. Nothing is changed before the user saves. */
export function editFolder(given?: Folder | null, chats: number[] = []): void {
  // The limit concerns new folders only, so an existing one can be edited even when there is no
  // room for another.
  if (!given && !hasRoom('folders', myFolders().length)) return;
  /** The folder as the editor last knew it: `merged` finds the user's changes by it. */
  let seen: Folder = given ?? { id: newId(), name: '', emoji: MARKS[0], chats, types: [] };
  // A shallow copy, which at first shares the arrays `chats` and `types` with `seen`. They have to
  // be replaced, as `withOrWithout` does: a `push` would change both folders, and the edit would
  // go unnoticed.
  let folder = { ...seen };
  const mark = (sign: string) => html`<button role="radio" aria-checked="${sign === folder.emoji}" data-value="${sign}">${sign}</button>`;
  const foot = h<HTMLButtonElement>(html`<button class="btn primary wide">${given ? 'Сохранить' : 'Создать папку'}</button>`);
  const { body, close, signal } = formSheet({
    title: given ? 'Папка' : 'Новая папка',
    full: true,
    foot,
    // Turning chat 5 off and on again makes [7, 5] out of [5, 7]. Sorted, both are equal, so this
    // doesn't count as an unsaved change.
    stand: () => JSON.stringify(changesOf(sorted(seen), sorted(folder))),
    body: html`
      <div class="folder-editor">
        ${field('name', 'Название папки', { value: folder.name, max: LENGTHS.folder })}
        <div class="folder-marks" role="radiogroup" aria-label="Значок">${MARKS.map(mark)}</div>
        <h2 class="section">Типы чатов</h2>
        <div class="list">${RULES.map(([rule, label, icon]) => switchRow('rule', label, folder.types.includes(rule), { icon, id: rule }))}</div>
        <h2 class="section">Отдельные чаты</h2>
        <div class="list folder-chats"></div>
      </div>`,
  });
  const input = $<HTMLInputElement>('input', body)!;
  if (!given) readyToType(input);
  // Only the stored name is trimmed. The field keeps the spaces, which lets the user type a second
  // word.
  input.oninput = () => {
    folder.name = input.value.trim();
  };

  const marks = choices($('.folder-marks', body)!, (sign) => {
    folder.emoji = sign;
  });
  onActs(body, {
    rule(row) {
      folder.types = withOrWithout(folder.types, row.dataset.id as FolderRule, flip(row));
    },
  });
  const list = new LongList<Chat>($('.folder-chats', body)!, {
    key: (chat) => chat.id,
    // Reads `folder` when the row is drawn, because `follow` puts a new object in its place and
    // then shows the list again.
    row: (chat) =>
      checkRow('pick', html`<span class="name">${chat.title}</span>`, folder.chats.includes(chat.id), {
        picture: avatar(faceOf(chat), 38),
      }),
    acts: {
      pick(chat, row) {
        folder.chats = withOrWithout(folder.chats, chat.id, flip(row));
      },
    },
    signal,
  });
  list.show(sortedChats());

  // The folder may be changed on another device while the editor is open.
  const follow = () => {
    const now = myFolders().find(({ id }) => id === folder.id);
    // A new folder isn't in the list before it is saved, and one deleted elsewhere no longer is.
    // Either way the editor keeps what it has.
    if (!now) return;
    // Must run while `seen` is still the old version, by which the user's changes are told from
    // the others. If the user has renamed the folder and another device has added chat 9, the
    // result has the new name and chat 9.
    folder = merged(now, seen, folder);
    seen = now;
    // Compared without the outer spaces, so a space just typed at the end isn't wiped by an
    // unrelated update.
    if (input.value.trim() !== folder.name) input.value = folder.name;
    marks.choose(folder.emoji ?? '');
    for (const rule of $$('[data-act="rule"]', body)) rule.ariaChecked = String(folder.types.includes(rule.dataset.id as FolderRule));
    list.show(sortedChats());
  };
  bus.on('me:changed', follow, { signal });

  foot.onclick = () => {
    if (!folder.name) return toast('Введите название');
    if (!folder.chats.length && !folder.types.length) return toast('Добавьте чаты или выберите типы');
    return void busy(foot, async () => {
      // An existing folder is merged with `seen` as its base, while a new one has no base and is
      // simply added. If saving fails, `close` isn't reached and the sheet stays open with the
      // user's input.
      await saveFolders(merged(myFolders(), given ? [seen] : [], [folder]));
      close();
      toast(given ? 'Папка сохранена' : 'Папка создана 📁');
    });
  };
}

/** The menu that a long press on a folder opens. */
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
    // The list is read again after both dialogs, so folders that changed in the meantime aren't
    // sent back in their old state.
    await saveFolders(myFolders().filter((entry) => entry.id !== id));
  } catch (error) {
    showError(error);
  }
}
