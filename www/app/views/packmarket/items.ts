/*
 * Adds pictures to a pack and changes or deletes those already in it. Picked files go to a
 * resumable file job, which prepares and uploads each one and then attaches it to the pack. The
 * menu of a single picture sends its own request. Both ways end with an event on the bus, which
 * makes the open pages load the pack again.
 */
import { pluralForm } from '#common/format';
import { LENGTHS } from '#common/limits';
import type { OpenCreatorPack } from '#common/records/packmarket';
import type { CustomEmoji, PackType } from '#common/types';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { upload } from '#core/net/upload';
import { inTurn } from '#core/wishes';
import { confirmDlg, modal } from '#kit/dialog';
import { pickFiles } from '#kit/files';
import { fileWork } from '#kit/filework';
import { field } from '#kit/form';
import { $ } from '#kit/html';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { prepareFile } from './preparefile';

/**
 * Animated stickers are listed by extension, as browsers have no MIME type of their own for them.
 */
const ACCEPT = 'image/png,image/webp,image/gif,image/jpeg,video/webm,.tgs';

/**
 * The pack's id and type are handed over with the files, so add() depends on nothing from the page
 * and can also run when the job is resumed after a reload.
 */
const pictures = fileWork<{ id: number; type: PackType }>('creator', {
  async add({ file, id, type, key }) {
    // The name comes back together with the data, and the upload must use this pair, not the name
    // of the picked file.
    const { data, name } = await prepareFile(file, type);
    const { url } = await upload(data, name);
    const path = `/api/creator/packs/${id}`;
    // Only attaching the picture waits its turn among the pack's other changes; the slow
    // preparation and upload happen before that. Each picture starts with the same emoji hint,
    // which the author can change later, and the key is the one the job gave to this file.
    await inTurn(path, () => api.post(`${path}/items`, { url, emoji: '🙂', key }));
  },
  going: (count) => `Загрузка ${count} ${pluralForm(count, 'файла', 'файлов', 'файлов')}…`,
  done: (count) => toast(`Добавлено: ${count}`),
});

/** Continues the uploads that a reload has interrupted. */
export const resumeItems = (): Promise<unknown> => pictures.resume().then(() => bus.emit('stickers:changed'));

/** Lets the author add pictures and animations to a pack. */
export async function addItems({ id, type }: OpenCreatorPack): Promise<void> {
  const files = await pickFiles(ACCEPT, true);
  // Closing the file picker leaves an empty list, so there is no job to start and nothing to
  // announce.
  if (!files.length) return;
  await pictures.take(files, { id, type });
  // Even after an error the picture may be in the pack: only its answer was lost.
  bus.emit('stickers:changed');
}

/**
 * Null stands for cancel and an empty string for a cleared field. changeItem() sends neither, so
 * the old hint stays.
 */
const askHint = (type: PackType, emoji?: string): Promise<string | null> =>
  modal({
    title: 'Смайлик-подсказка',
    text: `По нему ${type === 'emoji' ? 'эмодзи' : 'стикер'} находится в поиске и показывается там, где свои эмодзи не поддерживаются.`,
    html: field('emoji', 'Смайлик', { max: LENGTHS.emoji, value: emoji }),
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'OK', cls: 'primary', collect: (dialog) => $<HTMLInputElement>('input', dialog)!.value.trim() },
    ],
  });

/** The menu of a picture in a pack. */
export async function changeItem({ id, emoji }: CustomEmoji, type: PackType): Promise<void> {
  // An item has an address of its own, so its changes queue separately from those of the pack as a
  // whole.
  const path = `/api/creator/items/${id}`;
  const chosen = await actionSheet([
    { label: `Смайлик-подсказка: ${emoji || '🙂'}`, icon: 'smile', value: 'hint' },
    { label: 'Удалить', icon: 'trash', value: 'delete', danger: true },
  ]);
  if (chosen === 'hint') {
    const hint = await askHint(type, emoji);
    if (!hint) return;
    await inTurn(path, () => api.patch(path, { emoji: hint }));
  } else if (chosen === 'delete') {
    if (!(await confirmDlg('Удалить?', '', 'Удалить', true))) return;
    // Reached only after the question was confirmed. Every way out without a request returns
    // early, which keeps the event below for real changes.
    await inTurn(path, () => api.del(path));
  } else return;
  bus.emit('stickers:changed');
}
