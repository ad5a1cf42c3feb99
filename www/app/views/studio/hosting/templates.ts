/*
 * Writes the files of a chosen template into the project, with the choice taken from the bot's
 * record. The request and the closing of outdated tabs form one locked step in the project's
 * queue. After that the file list is read again and the main file opened.
 */
import { plural, quoted } from '#common/format';
import { confirmDlg } from '#kit/dialog';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { Studio } from '../studio';

/** Fills the project from one of the service's templates. */
export async function templates(studio: Studio): Promise<void> {
  const { state } = studio;
  const offered = state.info?.templates ?? {};
  const key = await actionSheet(
    Object.entries(offered).map(([value, { title, desc, files }]) => ({
      label: title,
      sub: `${desc} · ${plural(files.length, 'файл', 'файла', 'файлов')}`,
      icon: 'apps',
      value,
    })),
    'Шаблоны проектов',
  );
  if (!key) return;
  const { title, files } = offered[key];
  const text = `Файлы шаблона ${quoted(title)} (${files.join(', ')}) заменят одноимённые файлы проекта.`;
  // Before the file list has loaded, the project may contain something.
  if (state.files?.length !== 0 && !(await confirmDlg('Создать из шаблона?', text, 'Создать'))) return;
  await studio.whileLocked(() =>
    studio.inTurn(async () => {
      await studio.change('template', { name: key });
      // Only the tabs of files that the template has just written are outdated; others keep their
      // text. A refused request never gets here and closes nothing.
      studio.closeTabs((path) => files.includes(path));
    }),
  );
  toast('Шаблон создан');
  await studio.loadFiles();
  await studio.openFile('main.js');
}
