import { api } from '#core/api';
import { pluralForm } from '#core/format';
import { resender } from '#core/net/resend';
import { upload } from '#core/net/upload';
import { parseName } from '#core/trackname';
import { showError } from '#kit/actions';
import { modal } from '#kit/dialog';
import { pickFiles, videoMeta } from '#kit/files';
import { $ } from '#kit/html';
import { wouldLose } from '#kit/loss';
import { switchRow } from '#kit/rows';
import { toast } from '#kit/toast';

const MOST = 30;
/** The line stays until the last file is there. */
const LONG = 24 * 3_600_000;

const resend = resender();

async function add(file: File, listed: boolean): Promise<void> {
  const { duration } = await videoMeta(file);
  const { title, performer } = parseName(file);
  const { url } = await upload(file, file.name);
  const track = { url, title, artist: performer, duration: Math.round(duration), listed };
  // A file that is chosen again after a lost answer comes under another address, and is still the same.
  await resend([file.name, file.size, file.lastModified], (key) => api.post('/api/music', { ...track, key }));
}

/** Lets the user choose sound files and puts them into their own music. One that fails keeps none of the others away. */
export async function uploadTracks(onDone?: () => void): Promise<void> {
  const files = await pickFiles('audio/*', true);
  if (!files.length) return;
  const tracks = `${files.length} ${pluralForm(files.length, 'трек', 'трека', 'треков')}`;
  const listed = await modal<boolean>({
    title: `Загрузить ${tracks}?`,
    html: switchRow('listed', 'Показать всем', false, { sub: 'Их найдут в поиске и в «Новинках»' }),
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Загрузить', cls: 'primary', collect: (dialog) => $('[role="switch"]', dialog)!.ariaChecked === 'true' },
    ],
  });
  if (listed === null) return;
  const waits = toast(`Загрузка ${files.length} ${pluralForm(files.length, 'трека', 'треков', 'треков')}…`, LONG);
  let added = 0;
  wouldLose(files, true);
  for (const file of files.slice(0, MOST)) {
    try {
      await add(file, listed);
      added++;
    } catch (error) {
      showError(error);
    }
  }
  wouldLose(files, false);
  waits();
  // If none was added, the user has heard why.
  if (!added) return;
  toast(`Добавлено: ${added} 🎵`);
  onDone?.();
}
