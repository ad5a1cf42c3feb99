/*
 * Lets the user pick sound files, asks once whether they are listed for everybody, and hands them
 * to `fileWork`, which gets the steps for one file and the texts for all. The chosen `listed` goes
 * along with the files and comes back to `add` for each of them.
 */
import { pluralForm } from '#common/format';
import { parseName } from '#common/trackname';
import { api } from '#core/api';
import { upload } from '#core/net/upload';
import { modal } from '#kit/dialog';
import { pickFiles, videoMeta } from '#kit/files';
import { fileWork } from '#kit/filework';
import { $ } from '#kit/html';
import { switchRow } from '#kit/rows';
import { toast } from '#kit/toast';

/**
 * So many files are taken at once; the rest of the choice is dropped.
 */
const MOST = 30;

const tracksNow = (count: number): string => `${count} ${pluralForm(count, 'трек', 'трека', 'треков')}`;

const tracks = fileWork<{ listed: boolean }>('music', {
  async add({ file, listed, key }) {
    // The duration is read before the upload, so a file that can't be read costs no transfer. The
    // track is posted last, as it needs the address of the uploaded file.
    const { duration } = await videoMeta(file);
    const { title, performer } = parseName(file);
    const { url } = await upload(file, file.name);
    await api.post('/api/music', { url, title, artist: performer, duration: Math.round(duration), listed, key });
  },
  // The word before the count asks for another case than in `tracksNow`: 2 gives "треков" here and
  // "трека" there.
  going: (count) => `Загрузка ${count} ${pluralForm(count, 'трека', 'треков', 'треков')}…`,
  done: (count) => toast(`Добавлено: ${count} 🎵`),
});

export const resumeTracks = tracks.resume;

/** Lets the user choose sound files and adds them to their music. */
export async function uploadTracks(onDone?: () => void): Promise<void> {
  const files = (await pickFiles('audio/*', true)).slice(0, MOST);
  if (!files.length) return;
  const listed = await modal<boolean>({
    title: `Загрузить ${tracksNow(files.length)}?`,
    html: switchRow('listed', 'Показать всем', false, { sub: 'Их найдут в поиске и в «Новинках»' }),
    buttons: [
      { label: 'Отмена', value: null },
      { label: 'Загрузить', cls: 'primary', collect: (dialog) => $('[role="switch"]', dialog)!.ariaChecked === 'true' },
    ],
  });
  // False is a real answer, "not for everybody", so only null counts as cancelled. `onDone` runs
  // only if `take` reports success.
  if (listed !== null && (await tracks.take(files, { listed }))) onDone?.();
}
