import { quoted } from '#common/format';
import type { ProjectFile } from '#common/records/studio';
import { ApiError, api } from '#core/api';
import { sendBytes } from '#core/net/upload';
import { during } from '#kit/during';
import { isReadable, pickFiles } from '#kit/files';
import { wouldLose } from '#kit/loss';
import { toast } from '#kit/toast';
import type { Studio } from '../studio';
import { askPath } from './askpath';
import { change } from './change';
import { base, dirOf, join } from './paths';

/** New files go into the folder of the current file. */
const targetDir = ({ state }: Studio): string => dirOf(state.cur?.path ?? '');

const within = (folder: string): string => (folder ? `${folder}/` : '');

/** The initial text of a new file. */
function beginning(path: string): string {
  if (path.endsWith('.json')) return '{\n}\n';
  return path.endsWith('.js') ? `// ${base(path)}\n\nmodule.exports = {};\n` : '';
}

export async function newFile(studio: Studio, folder = targetDir(studio)): Promise<void> {
  const path = await askPath({
    title: 'Новый файл',
    value: within(folder),
    label: 'Например: lib/utils.js',
    none: folder,
    async send(path) {
      // The bot or another device may have created this file, which must not be overwritten.
      if (!(await studio.loadFiles())) throw new ApiError('Список файлов не загрузился. Попробуйте ещё раз');
      if (studio.state.files?.some((file) => file.path === path && !file.dir)) return;
      await studio.inTurn(() => api.put(studio.of('file'), { path, text: beginning(path) }));
      await studio.loadFiles();
    },
  });
  if (path) await studio.openFile(path);
}

export async function newDir(studio: Studio): Promise<void> {
  const folder = targetDir(studio);
  await askPath({
    title: 'Новая папка',
    value: within(folder),
    label: 'Например: img',
    none: folder,
    async send(path) {
      await change(studio, { op: 'mkdir', path });
      await studio.loadFiles();
    },
  });
}

/** Uploads files into a folder, one after another. An error is shown, and the other files follow. */
export async function sendAll(studio: Studio, files: readonly File[], folder: string, said: string): Promise<void> {
  let sent = 0;
  wouldLose(files, true);
  for (const [i, file] of files.entries()) {
    const path = join(folder, file.name);
    const one = async () => {
      // A dropped folder arrives as a `File` that can't be read.
      if (!(await isReadable(file))) throw new ApiError('не удалось прочитать');
      await studio.inTurn(async () => {
        await sendBytes(`${studio.of('upload')}?path=${encodeURIComponent(path)}`, file);
        studio.fileReplaced(path);
      });
      sent++;
    };
    const number = files.length > 1 ? ` (${i + 1} из ${files.length})` : '';
    await during(`Загружаем ${quoted(file.name)}${number}…`, one).catch((error: Error) => toast(`${file.name}: ${error.message}`, 5000));
  }
  wouldLose(files, false);
  if (sent) toast(`${said}: ${sent}`);
  await studio.loadFiles();
}

export async function uploadFiles(studio: Studio, folder = targetDir(studio)): Promise<void> {
  const files = await pickFiles('*/*', true);
  if (files.length) await sendAll(studio, files, folder, 'Загружено файлов');
}

/**
 * Uploads dropped files into the folder under the pointer. Drops beside the column are cancelled: the browser would
 * open the files in place of the application.
 */
export function acceptDrops(studio: Studio, column: HTMLElement, fileAt: (target: Element) => ProjectFile | undefined): void {
  const { signal } = studio;
  const { el } = studio.entry;
  const carries = ({ dataTransfer }: DragEvent): boolean => !!dataTransfer?.types.includes('Files');
  const isOver = ({ target }: Event): boolean => column.contains(target as Node);
  el.addEventListener(
    'dragover',
    (event) => {
      if (!carries(event)) return;
      event.preventDefault();
      event.dataTransfer!.dropEffect = isOver(event) ? 'copy' : 'none';
      column.classList.toggle('drop', isOver(event));
    },
    { signal },
  );
  el.addEventListener('dragleave', (event) => !column.contains(event.relatedTarget as Node | null) && column.classList.remove('drop'), {
    signal,
  });
  el.addEventListener(
    'drop',
    (event) => {
      if (!carries(event)) return;
      event.preventDefault();
      column.classList.remove('drop');
      const { path, dir } = fileAt(event.target as Element) ?? { path: '', dir: true };
      const files = [...event.dataTransfer!.files];
      if (isOver(event) && files.length) void sendAll(studio, files, dir ? path : dirOf(path), 'Загружено');
    },
    { signal },
  );
}
