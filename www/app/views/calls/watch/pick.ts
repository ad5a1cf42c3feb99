/*
 * Lets a participant choose what the call watches together: a link, a file from the device, or the
 * end of the current video. `pick` shows the menu and runs the chosen entry, and the two ways of
 * choosing a video both end in `stage.start`, which sends the request to the service. The player
 * is not touched here.
 */
import { upload } from '#core/net/upload';
import { showError } from '#kit/actions';
import { pickFiles } from '#kit/files';
import { bindForm, field } from '#kit/form';
import { $, html } from '#kit/html';
import { readyToType } from '#kit/overlays';
import { actionSheet, sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import type { Stage } from './stage';

const LONGEST_TITLE = 80;

/** The id of a YouTube video, from a link or given directly. */
export function ytId(text: string): string | undefined {
  // The character before the host must not belong to a word, so "notyoutu.be/" doesn't match. `v`
  // may follow other parameters: "watch?t=5&v=abcdefghijk" gives "abcdefghijk".
  const link = /(?:^|[^\w-])(?:youtu\.be\/|(?:[\w-]+\.)*youtube\.com\/(?:watch\?(?:\S*&)?v=|(?:shorts|embed|live)\/))([\w-]{6,20})/i;
  // Without a link, the whole text must be exactly 11 characters long, so that fewer ordinary
  // words pass as an id.
  return link.exec(text.trim())?.[1] ?? /^[\w-]{11}$/.exec(text.trim())?.[0];
}

/** The file name in an address. */
function nameOf(address: string): string {
  const name = address.split('?')[0].split('/').at(-1) ?? '';
  try {
    // "My%20film.mp4?x=1" becomes "My film.mp4". Spreading splits by code points, so the cut can't
    // halve an emoji. A malformed percent sequence throws, and the raw name is used.
    return [...decodeURIComponent(name)].slice(0, LONGEST_TITLE).join('');
  } catch {
    return name.slice(0, LONGEST_TITLE);
  }
}

function askForLink(stage: Stage): void {
  const { body, close } = sheet({
    title: 'Смотреть вместе',
    body: html`
      <form class="form">
        ${field('link', 'Ссылка на YouTube или видеофайл (.mp4)', { plain: true, inputmode: 'url' })}
        <p class="note">Видео запустится у всех в звонке одновременно. Пауза и перемотка — тоже у всех.</p>
        <button class="btn primary wide">Смотреть</button>
      </form>`,
  });
  const form = $<HTMLFormElement>('form', body)!;
  readyToType($('input', form));
  bindForm(form, {
    async submit({ link }) {
      const id = ytId(link);
      const isFile = /^https?:\/\/\S+$/i.test(link);
      if (!id && !isFile) return void toast('Вставьте ссылку на YouTube или прямую ссылку на видео');
      // Phones capitalise the first letter, also of "https".
      const address = link.replace(/^https?/i, (scheme) => scheme.toLowerCase());
      // An id takes precedence over a plain address. Without a connection `start` returns false,
      // and the sheet stays open with the link still in it.
      if (id ? stage.start('yt', id, 'YouTube') : stage.start('file', address, nameOf(address))) close();
    },
  });
}

async function sendFile(stage: Stage): Promise<void> {
  const [file] = await pickFiles('video/*');
  const { signal } = stage.call;
  // The user may have chosen nothing, or the call may have ended while the file dialog was open.
  if (!file || signal.aborted) return;
  toast('Загружаем видео…');
  try {
    const { url } = await upload(file, file.name, undefined, signal);
    // Only the last extension is cut off: "trip.day1.mp4" becomes "trip.day1".
    stage.start('file', url, file.name.replace(/\.[^.]+$/, ''));
  } catch (error) {
    // The end of the call aborts the upload as well, and that isn't an error to show.
    if (!signal.aborted) showError(error);
  }
}

/** Lets the user choose the video for everybody in the call. */
export async function pick(stage: Stage): Promise<void> {
  const run = await actionSheet<() => unknown>(
    [
      { label: 'Ссылка YouTube или на видео', icon: 'link', value: () => askForLink(stage) },
      { label: 'Видео с устройства', sub: 'Загрузится и будет видно всем', icon: 'upload', value: () => sendFile(stage) },
      stage.call.watch && { label: 'Остановить просмотр', icon: 'stop', danger: true, value: () => stage.stop() },
    ],
    'Смотреть вместе',
  );
  // `run` is undefined when the menu was closed without a choice.
  await run?.();
}
