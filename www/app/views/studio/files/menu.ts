/*
 * Offers the actions for one file or folder and carries out the chosen one. Rename and copy ask
 * for a target path first, and deletion asks for confirmation. Whatever alters the project ends by
 * loading the file list again, so that the tree shows the server's state.
 */
import { quoted } from '#common/format';
import type { ProjectFile } from '#common/records/studio';
import { fetchBytes } from '#core/net/rawfile';
import { copyText } from '#kit/clipboard';
import { confirmDlg } from '#kit/dialog';
import { download } from '#kit/outside';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { Studio } from '../studio';
import { newFile, uploadFiles } from './add';
import { askPath } from './askpath';
import { change } from './change';
import { base, copyOf, isWithin, join } from './paths';

/** Asks for the new path of a file or folder. Given an existing folder, it goes there under its old name. */
const askTarget = (studio: Studio, path: string, title: string, value: string, send: (to: string) => Promise<void>) =>
  askPath({
    title,
    value,
    label: 'Путь в проекте',
    none: path,
    async send(typed) {
      const isFolder = studio.state.files?.some((file) => file.dir && file.path === typed);
      const to = isFolder ? join(typed, base(path)) : typed;
      // Choosing the folder a file is already in leads back to its own path: "lib" for "lib/a.js"
      // gives "lib/a.js". Then nothing is sent.
      if (to !== path) await send(to);
      await studio.loadFiles();
    },
  });

/**
 * The tabs get their new paths only after the request has succeeded; a failed one leaves them as
 * they were.
 */
const rename = (studio: Studio, path: string) =>
  askTarget(studio, path, 'Новое имя или путь', path, (to) =>
    change(studio, { op: 'rename', path, to }, () => studio.renameTabs(path, to)),
  );

const copy = (studio: Studio, path: string) =>
  askTarget(studio, path, 'Копия', copyOf(path), (to) => change(studio, { op: 'copy', path, to }));

async function makeMain(studio: Studio, path: string): Promise<void> {
  await studio.change('script/settings', { entry: path });
  toast(`Главный файл: ${path}`);
  await studio.loadFiles();
}

async function save(studio: Studio, path: string): Promise<void> {
  // The path is encoded, so that a name with "&" or "#" stays one parameter.
  download(await fetchBytes(`${studio.of('file')}?raw=1&dl=1&path=${encodeURIComponent(path)}`, 'Не удалось открыть'), base(path));
}

async function remove(studio: Studio, { path, dir }: ProjectFile): Promise<void> {
  const text = dir ? `Папка ${quoted(path)} будет удалена вместе со всем содержимым.` : `Файл ${quoted(path)} будет удалён.`;
  if (!(await confirmDlg('Удалить?', text, 'Удалить', true))) return;
  // Deleting "lib" closes the tab of "lib/a.js", but not that of "library.js".
  await change(studio, { op: 'delete', path }, () => studio.closeTabs((open) => isWithin(open, path)));
  await studio.loadFiles();
}

/** The menu of a file or folder. */
export async function itemMenu(studio: Studio, file: ProjectFile): Promise<void> {
  const { path, dir } = file;
  // Matches .js and .cjs in any case, but not .mjs. The present main file doesn't get the entry.
  const mayBeMain = !dir && /\.c?js$/i.test(path) && path !== studio.state.entry;
  const chosen = await actionSheet<() => unknown>(
    [
      !dir && { label: 'Открыть', icon: 'edit', value: () => studio.openFile(path) },
      dir && { label: 'Новый файл здесь', icon: 'plus', value: () => newFile(studio, path) },
      dir && { label: 'Загрузить сюда', icon: 'upload', value: () => uploadFiles(studio, path) },
      { label: 'Переименовать / переместить', icon: 'edit', value: () => rename(studio, path) },
      { label: 'Дублировать', icon: 'copy', value: () => copy(studio, path) },
      mayBeMain && { label: 'Сделать главным файлом', icon: 'star', value: () => makeMain(studio, path) },
      !dir && { label: 'Скачать', icon: 'download', value: () => save(studio, path) },
      !dir && { label: 'Скопировать путь', icon: 'link', value: () => copyText(path, 'Путь скопирован') },
      { label: 'Удалить', icon: 'trash', danger: true, value: () => remove(studio, file) },
    ],
    path,
  );
  // The sheet's values are functions, so nothing runs before a choice. Awaiting the chosen one
  // passes its failure on to the caller.
  await chosen?.();
}
