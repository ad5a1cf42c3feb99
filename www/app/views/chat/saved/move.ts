/*
 * Lets the user choose a folder for a saved note, or create one on the way, and files the note
 * there. The service is told first; the loaded message is edited only once the request has
 * succeeded. The final `saved:refresh` makes the bar of the saved messages reload its counts and
 * its open panel.
 */
import { LENGTHS } from '#common/limits';
import type { Message } from '#common/types';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { editMessage } from '#core/messages/loaded';
import { inTurn } from '#core/wishes';
import { promptDlg } from '#kit/dialog';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { folderLabel } from './label';
import { makeFolder, savedMeta } from './meta';

/** Creates a folder and returns its id; null when no name was entered. */
async function newFolder(): Promise<number | null> {
  const name = await promptDlg('Новая папка', '', 'Название', false, LENGTHS.savedFolder);
  if (!name) return null;
  const { folders } = await makeFolder(name, '📁');
  // Relies on the new folder being the last one of the answer.
  return folders.at(-1)?.id ?? null;
}

/** Asks for a folder and moves the note there. */
export async function moveToFolder({ id, chat_id, saved_folder: current }: Message): Promise<void> {
  const { folders } = await api.get('/api/saved/meta', { as: savedMeta });
  const picked = await actionSheet<number | 'new' | 'none'>(
    [
      ...folders.map((folder) => ({
        label: folderLabel(folder),
        icon: folder.id === current ? ('check' as const) : ('folder' as const),
        value: folder.id,
      })),
      { label: 'Новая папка…', icon: 'plus', value: 'new' },
      !!current && { label: 'Убрать из папки', icon: 'close', value: 'none' },
    ],
    'В папку',
  );
  if (!picked) return;
  const folder_id = picked === 'none' ? null : picked === 'new' ? await newFolder() : picked;
  // A null id has two meanings: taking the note out of its folder, which is sent, and an abandoned
  // new folder, which ends here.
  if (!folder_id && picked !== 'none') return;
  // The key holds the note's id, so only moves of the same note share a turn. The local edit
  // belongs to that turn as well.
  await inTurn(`folder of ${id}`, async () => {
    await api.post(`/api/messages/${id}/saved-folder`, { folder_id });
    editMessage(chat_id, id as number, (note) => ({ ...note, saved_folder: folder_id }));
  });
  toast(folder_id ? 'Сохранено в папку' : 'Убрано из папки');
  bus.emit('saved:refresh');
}
