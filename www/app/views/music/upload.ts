import { pluralForm } from '#common/format';
import { parseName } from '#common/trackname';
import { ApiError, api, isUnanswered, requestKey } from '#core/api';
import { inOneTab } from '#core/device/onetab';
import { begunNames, heldBegun, holdBegun } from '#core/messages/heldfiles';
import { upload } from '#core/net/upload';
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

/** A file on its way. The service takes its key once: nobody knows whether a request without an answer has arrived. */
interface Waiting {
  file: File;
  listed: boolean;
  key: string;
}

/** By name, size and time, the keys of the files that aren't there yet: the same one may be chosen again after an error. */
const keys = new Map<string, string>();
const markOf = ({ name, size, lastModified }: File): string => JSON.stringify([name, size, lastModified]);

/** What waits lies on the device, too, and goes on after a reload. */
const HELD = 'music ';

async function add({ file, listed, key }: Waiting): Promise<void> {
  const { duration } = await videoMeta(file);
  const { title, performer } = parseName(file);
  const { url } = await upload(file, file.name);
  await api.post('/api/music', { url, title, artist: performer, duration: Math.round(duration), listed, key });
}

/** Uploads one file after the other. One that fails keeps none of the others away. */
async function addAll(waiting: readonly Waiting[]): Promise<number> {
  const { length } = waiting;
  const told = toast(`Загрузка ${length} ${pluralForm(length, 'трека', 'треков', 'треков')}…`, LONG);
  let added = 0;
  for (const one of waiting) {
    try {
      await add(one);
      added++;
    } catch (error) {
      showError(error);
      // Without an answer it stays for the next visit, or until it is chosen again.
      if (error instanceof ApiError && isUnanswered(error)) continue;
    }
    keys.delete(markOf(one.file));
    await holdBegun(HELD + one.key, [], 0);
  }
  told();
  // If none was added, the user has heard why.
  if (added) toast(`Добавлено: ${added} 🎵`);
  return added;
}

/** One tab at a time uploads, and what it has done is nothing for the others. */
const alone = <T>(run: () => Promise<T>): Promise<T> => inOneTab('music', run);

/** Goes on with what an earlier visit had no time to upload. */
export const resumeTracks = (): Promise<unknown> =>
  alone(async () => {
    const waiting: Waiting[] = [];
    for (const name of begunNames(HELD)) {
      const [one] = await heldBegun<Waiting>(name);
      if (one) waiting.push(one);
      // The device had no room for it.
      else await holdBegun(name, [], 0);
    }
    if (waiting.length) await addAll(waiting);
  });

/** Lets the user choose sound files and puts them into their own music. */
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
  const waiting = files.slice(0, MOST).map((file) => {
    const key = keys.get(markOf(file)) ?? requestKey();
    keys.set(markOf(file), key);
    return { file, listed, key };
  });
  wouldLose(files, true);
  const held = Promise.all(waiting.map((one) => holdBegun(HELD + one.key, [one], one.file.size)));
  void held.then((kept) => kept.every(Boolean) && wouldLose(files, false));
  const added = await alone(async () => {
    await held;
    return addAll(waiting);
  });
  wouldLose(files, false);
  if (added) onDone?.();
}
