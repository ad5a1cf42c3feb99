import { api } from '#core/api';
import { pluralForm } from '#core/format';
import { upload } from '#core/net/upload';
import { parseName } from '#core/trackname';
import { showError } from '#kit/actions';
import { pickFiles, videoMeta } from '#kit/files';
import { toast } from '#kit/toast';

const MOST = 30;
/** The line stays until the last file is there. */
const LONG = 24 * 3_600_000;

async function add(file: File): Promise<void> {
  const { duration } = await videoMeta(file);
  const { title, performer } = parseName(file);
  const { url } = await upload(file, file.name);
  await api.post('/api/music', { url, title, artist: performer, duration: Math.round(duration) });
}

/** Lets the user choose sound files and puts them into their own music. One that fails keeps none of the others away. */
export async function uploadTracks(onDone?: () => void): Promise<void> {
  const files = await pickFiles('audio/*', true);
  if (!files.length) return;
  const waits = toast(`Загрузка ${files.length} ${pluralForm(files.length, 'трека', 'треков', 'треков')}…`, LONG);
  let added = 0;
  for (const file of files.slice(0, MOST)) {
    try {
      await add(file);
      added++;
    } catch (error) {
      showError(error);
    }
  }
  waits();
  // Why none came has been said.
  if (!added) return;
  toast(`Добавлено: ${added} 🎵`);
  onDone?.();
}
