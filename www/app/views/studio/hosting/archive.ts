/*
 * Moves a whole project out of the studio and into it as a ZIP archive. The import asks for a
 * file, then whether to add or replace, then for consent if something would be lost; dismissing
 * one of these steps ends it with nothing sent. The upload itself runs locked and in the project's
 * queue, and the file list is read again afterwards.
 */
import { quoted } from '#common/format';
import { fetchBytes } from '#core/net/rawfile';
import { sendBytes } from '#core/net/upload';
import { confirmDlg } from '#kit/dialog';
import { during } from '#kit/during';
import { pickFiles } from '#kit/files';
import { download } from '#kit/outside';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { Studio } from '../studio';

/** Downloads the project as a ZIP file. */
export async function exportZip({ bot, of }: Studio): Promise<void> {
  download(await fetchBytes(of('export'), 'Не удалось собрать архив'), `${bot.username}-project.zip`);
}

/** Adds the files of an archive to the project, or replaces the project with them. */
export async function importZip(studio: Studio): Promise<void> {
  const { state } = studio;
  const [file] = await pickFiles('.zip,application/zip');
  if (!file) return;
  const way = await actionSheet(
    [
      { label: 'Добавить к проекту', sub: 'Файлы с такими же именами заменятся', icon: 'plus', value: 'merge' },
      { label: 'Заменить весь проект', sub: 'Текущие файлы будут удалены', icon: 'trash', value: 'replace', danger: true },
    ],
    `Загрузить ${file.name}`,
  );
  if (!way) return;
  // While the file list is still null, `undefined !== 0` holds, so replacing gives a warning
  // unless the project is known to be empty.
  const lost = [
    way === 'replace' && state.files?.length !== 0 && 'Текущие файлы будут удалены.',
    state.open.some(({ dirty }) => dirty) && 'Несохранённые изменения в открытых файлах будут потеряны.',
  ].filter((text) => text !== false);
  if (lost.length && !(await confirmDlg('Загрузить проект?', lost.join('\n'), 'Загрузить', true))) return;

  const bring = async () => {
    const { files } = await sendBytes<{ files: number }>(`${studio.of('import')}${way === 'replace' ? '?replace=1' : ''}`, file);
    // The open tabs hold text from before the import. They close only after the upload has
    // succeeded, so a failed one leaves unsaved text in place.
    studio.closeTabs(() => true);
    toast(`Загружено файлов: ${files}`);
  };
  await during(`Загружаем ${quoted(file.name)}…`, () => studio.whileLocked(() => studio.inTurn(bring)));
  await studio.loadFiles();
}
