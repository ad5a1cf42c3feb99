/*
 * Gathers the attachments of a post and draws them. The buttons in `WAYS` lead to a file picker or
 * to the user's music, and whatever is chosen is pushed onto the list the caller passed in. That
 * list is the only state: nothing is uploaded here, and the room left is worked out from its
 * length. `drawAttachments` turns it into markup, where the remove buttons carry the place of
 * their entry.
 */
import { fsize } from '#common/format';
import { MOST_OF } from '#common/limits';
import type { MusicTrack, PostMedia } from '#common/types';
import { ending } from '#components/posts/media';
import { trackList } from '#components/tracks';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { showError } from '#kit/actions';
import { asSeen, pickFiles } from '#kit/files';
import { each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { actionSheet, sheet } from '#kit/sheet';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';

/** An attachment of a post: a file from the device, or a track of the user's music. */
export type Attachment = LocalFile | { kind: 'audio'; track: MusicTrack };

/**
 * Here "audio" means a sound file from the device. A track from the user's music has the same
 * kind, so code tells the two apart by the `track` property.
 */
export interface LocalFile {
  kind: 'media' | 'audio' | 'file';
  file: File;
  /** The `blob:` address of the preview, for pictures and videos. */
  preview?: string;
  /** The result of the upload. */
  sent?: PostMedia;
}

const HEAVIEST = 100 * 1024 ** 2;

const roomIn = (list: readonly Attachment[]): number => MOST_OF.attachments - list.length;

async function addFiles(list: Attachment[], kind: LocalFile['kind'], picked: Promise<File[]>): Promise<void> {
  // The room is counted after the picker has closed. Files beyond it are dropped without a
  // message.
  const files = (await picked).slice(0, roomIn(list));
  for (const file of kind === 'media' ? await asSeen(files) : files) {
    // A file from the gallery that is neither picture nor video becomes an ordinary file, with no
    // preview and with the size limit.
    const isSeen = kind === 'media' && /^(image|video)/.test(file.type);
    // The limit concerns only ordinary files. One that is too heavy is skipped and the others
    // still get in.
    if (kind !== 'audio' && !isSeen && file.size > HEAVIEST) toast('Файл больше 100 МБ');
    else list.push({ kind: kind === 'media' && !isSeen ? 'file' : kind, file, preview: isSeen ? URL.createObjectURL(file) : undefined });
  }
}

/** Lets the user choose tracks from their own music. */
async function addTracks(list: Attachment[], changed: () => void): Promise<void> {
  // Settles as soon as the sheet shows the tracks, before any is chosen. That is why later choices
  // are reported through `changed`, whereas `addFiles` settles when its files are in the list.
  const tracks = await api.get('/api/music', { as: answers.tracks });
  if (!tracks.length) return void toast('В вашей музыке пока пусто');
  const { body, signal } = sheet({ title: 'Выберите треки', full: true, body: html`<div class="actions"></div>` });
  // Sound files from the device have no `track` and are passed over, so only tracks are compared.
  const isTaken = ({ id }: MusicTrack) => list.some((one) => 'track' in one && one.track.id === id);
  const rows = trackList(body.firstElementChild as HTMLElement, {
    end: (track) => html`<span class="check write-pick${isTaken(track) && ' on'}"></span>`,
    acts: {
      open(track) {
        // Touching a chosen track again doesn't remove it, and a full list takes no more.
        if (isTaken(track) || roomIn(list) <= 0) return;
        list.push({ kind: 'audio', track });
        haptic(8);
        // The marks are worked out while drawing, so the rows are drawn again to show the new one.
        rows.show(tracks);
        changed();
      },
    },
    signal,
  });
  rows.show(tracks);
}

async function addMusic(list: Attachment[], changed: () => void): Promise<void> {
  const from = await actionSheet(
    [
      { label: 'Из моей музыки', icon: 'music', value: 'own' },
      { label: 'Загрузить аудиофайл', icon: 'upload', value: 'file' },
    ],
    'Музыка',
  );
  // If the menu is dismissed, neither line applies and the list stays as it is.
  if (from === 'own') await addTracks(list, changed).catch(showError);
  if (from === 'file') await addFiles(list, 'audio', pickFiles('audio/*', true));
}

/** The attach buttons, by name. */
export const WAYS: Record<string, (list: Attachment[], changed: () => void) => Promise<void>> = {
  gallery: (list) => addFiles(list, 'media', pickFiles('image/*,video/*', true)),
  camera: (list) => addFiles(list, 'media', pickFiles('image/*,video/*', false, 'environment')),
  music: addMusic,
  file: (list) => addFiles(list, 'file', pickFiles('*/*', true)),
};

/**
 * `at` is the place in the whole list, not in the strip or the rows. `drawAttachments` therefore
 * draws nothing for entries of the other sort instead of filtering them out: in photo, song,
 * photo, the second photo keeps place 2.
 */
const removal = (at: number): Html =>
  html`<button class="icon-btn" data-act="remove" data-at="${at}" aria-label="Убрать" title="Убрать">${icon('close', 18)}</button>`;

/**
 * The `#t=0.1` makes the browser show a frame from just after the beginning, as the video isn't
 * played here.
 */
const shot = ({ file, preview }: LocalFile, at: number): Html => html`
  <span>${
    file.type.startsWith('video')
      ? html`<video src="${preview}#t=0.1" muted playsinline preload="metadata"></video>`
      : html`<img src="${preview}" alt="">`
  }${removal(at)}</span>`;

/**
 * Shows a track's title and artist, or a file's name and size. Both sorts of audio get the music
 * sign, other files their ending.
 */
function row(one: Attachment, at: number): Html {
  const [name, sub] = 'track' in one ? [one.track.title, one.track.artist] : [one.file.name, fsize(one.file.size)];
  const sign =
    one.kind === 'audio'
      ? html`<span class="icon-btn fill">${icon('music')}</span>`
      : html`<span class="tile ext blue">${ending(name)}</span>`;
  return html`<div class="item">${sign}<span class="grow"><b class="name">${name}</b><small>${sub}</small></span>${removal(at)}</div>`;
}

/** Draws the attachments: pictures and videos in a strip, all others below. */
export const drawAttachments = (list: readonly Attachment[]): Html => html`
  <div class="write-shots">${each(list, (one, at) => (one.kind === 'media' ? shot(one as LocalFile, at) : html``))}</div>
  ${each(list, (one, at) => (one.kind === 'media' ? html`` : row(one, at)))}`;
