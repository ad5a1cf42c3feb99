import { LENGTHS } from '#common/limits';
import type { OpenCreatorPack } from '#common/records/packmarket';
import type { CustomEmoji, PackType } from '#common/types';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { upload } from '#core/net/upload';
import { inTurn } from '#core/wishes';
import { showError } from '#kit/actions';
import { confirmDlg, modal } from '#kit/dialog';
import { during } from '#kit/during';
import { pickFiles } from '#kit/files';
import { field } from '#kit/form';
import { $ } from '#kit/html';
import { actionSheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { prepareFile } from './preparefile';

const ACCEPT = 'image/png,image/webp,image/gif,image/jpeg,video/webm,.tgs';

/** Lets the author pick pictures and animations for a pack. One that fails is told of and the next one goes on. */
export async function addItems({ id, type }: OpenCreatorPack): Promise<void> {
  const path = `/api/creator/packs/${id}`;
  const files = await pickFiles(ACCEPT, true);
  let added = 0;
  for (const [at, file] of files.entries()) {
    const one = async () => {
      const { data, name } = await prepareFile(file, type);
      const { url } = await upload(data, name);
      if (await inTurn(path, () => api.post(`${path}/items`, { url, emoji: '🙂' }))) added++;
    };
    await during(`Загрузка ${at + 1} из ${files.length}…`, one).catch(showError);
  }
  if (added) toast(`Добавлено: ${added}`);
  // A picture whose answer was lost may be in the pack all the same.
  if (files.length) bus.emit('stickers:changed');
}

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

/** Offers what can be done with one picture of a pack. */
export async function changeItem({ id, emoji }: CustomEmoji, type: PackType): Promise<void> {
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
    await inTurn(path, () => api.del(path));
  } else return;
  bus.emit('stickers:changed');
}
