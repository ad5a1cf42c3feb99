import { ApiError } from '#core/api';
import { fsize, plural } from '#core/format';
import { settings } from '#core/settings';
import type { AlbumItem, AudioMedia, MessageType, RecordingMedia } from '#core/types';
import { compressImage, videoMeta } from '#kit/files';
import { toast } from '#kit/toast';
import { endingOf } from '#media/recording/mime';
import { setReply, takeReply } from '../composer/replybar';
import { returnFiles, type TrayOptions } from '../composer/tray';
import type { ChatView } from '../view';
import { type Batch, cutFiles } from './batches';
import { deliver, isCanceled, type Parcel, type Prepared } from './deliver';

type Flags = Pick<TrayOptions, 'spoiler' | 'once'>;

/** Measures a picture or video, and makes a picture small enough to send. */
async function prepare(file: File): Promise<Prepared> {
  if (file.type.startsWith('video/')) return { blob: file, name: file.name, media: await videoMeta(file) };
  const { blob, w, h } = await (settings.saverUpload ? compressImage(file, 1280, 0.72) : compressImage(file));
  return { blob, name: blob === file ? file.name : `${file.name.replace(/\.[^.]*$/, '')}.jpg`, media: { w, h } };
}

/** A single video larger than this, in bytes or in pixels of its longer side, is made smaller. */
const BIG = 6 * 1024 * 1024;
const WIDE = 1280;

async function shrink(video: Prepared, signal: AbortSignal): Promise<Prepared> {
  const { blob, name, media } = video;
  if (blob.size <= BIG && Math.max(media.w ?? 0, media.h ?? 0) <= WIDE) return video;
  const told = toast('Сжатие видео… 0%', 3_600_000);
  signal.addEventListener('abort', told);
  const tell = (done: number) => told.say(`Сжатие видео… ${Math.round(done * 100)}%`);
  const small = await import('#media/video/compress').then(
    ({ compressVideo }) => compressVideo(blob, tell, { signal }),
    () => null,
  );
  told();
  if (!small || signal.aborted) return video;
  toast(`Видео сжато: ${fsize(blob.size)} → ${fsize(small.size)}`);
  return { blob: small, name: `${name.replace(/\.[^.]*$/, '')}.${endingOf(small)}`, media };
}

/** What a file carries besides itself. */
type Extra = RecordingMedia & Pick<AudioMedia, 'title' | 'performer'>;

function single(type: MessageType, file: Prepared, extra: Extra, caption: string, price: number): Parcel {
  const { blob, name } = file;
  const known = { ...file.media, ...extra };
  return {
    type,
    caption,
    price,
    name,
    files: [blob],
    local: ([url]) => ({ ...known, url, name, size: blob.size }),
    prepare: async () => [file],
    media: ([{ url, name, size, mime }]) => ({ ...known, url, name, size, mime }),
  };
}

function album(files: readonly File[], { spoiler }: Flags, caption: string, price: number): Parcel {
  const mark = spoiler && { spoiler };
  const item = ({ type }: File, url: string, media: Prepared['media'] = {}): AlbumItem => ({
    type: type.startsWith('video/') ? 'video' : 'image',
    url,
    ...media,
    ...mark,
  });
  return {
    type: 'album',
    caption,
    price,
    name: plural(files.length, 'файл', 'файла', 'файлов'),
    files,
    local: (urls) => ({ items: files.map((file, i) => item(file, urls[i])), ...mark }),
    prepare: async () => {
      const prepared: Prepared[] = [];
      for (const file of files) prepared.push(await prepare(file));
      return prepared;
    },
    media: (uploads, prepared) => ({ items: files.map((file, i) => item(file, uploads[i].url, prepared[i].media)), ...mark }),
  };
}

async function pack({ type, files, caption }: Batch, { spoiler, once }: Flags, price: number): Promise<Parcel> {
  if (type === 'album') return album(files, { spoiler }, caption, price);
  const [file] = files;
  if (type === 'file') return single(type, { blob: file, name: file.name, media: {} }, {}, caption, price);
  const prepared = await prepare(file);
  const parcel = single(type, prepared, { ...(spoiler && { spoiler }), ...(once && { once }) }, caption, price);
  return type === 'video' ? { ...parcel, prepare: async (signal) => [await shrink(prepared, signal)] } : parcel;
}

/** Uploads a file and sends it. Rejects when that failed; the user has been told by then. */
export const sendMedia = (
  view: ChatView,
  type: MessageType,
  blob: Blob,
  name: string,
  extra: Extra = {},
  caption = '',
  price = 0,
): Promise<void> => deliver(view, single(type, { blob, name, media: {} }, extra, caption, price), takeReply(view).reply);

/** Sends 2 to 10 pictures and videos as one message. */
export const sendAlbum = (view: ChatView, files: readonly File[], caption = '', price = 0, flags: Flags = {}): Promise<void> =>
  view.isSecret ? sendFiles(view, files, false, price, flags, caption) : deliver(view, album(files, flags, caption, price));

const isTooLarge = (error: unknown): boolean => error instanceof ApiError && error.status === 413;

/**
 * Sends a set of files as the tray does: as albums, single pictures and videos, and files. Uploads run side by side, the
 * messages go out in the order chosen. What may be tried again goes back into the tray, and the caption into the field.
 */
export async function sendFiles(
  view: ChatView,
  files: readonly File[],
  asFile = false,
  price = 0,
  flags: Flags = {},
  caption = '',
): Promise<void> {
  const batches = cutFiles(files, { asFile, price, once: flags.once, single: view.isSecret }, caption);
  // Taken before the files are made smaller: what the user writes meanwhile is no reply. Albums leave it to the next message.
  const answer = batches.find(({ type }) => type !== 'album');
  const { reply, quote } = answer ? takeReply(view) : { reply: null, quote: null };
  const errors = new Map<Batch, unknown>();
  const sends: Promise<unknown>[] = [];
  for (const batch of batches) {
    const send = deliver(view, await pack(batch, flags, price), batch === answer ? reply : null, sends.at(-1));
    sends.push(send.catch((error) => errors.set(batch, error)));
  }
  await Promise.all(sends);
  const failed = batches.filter((batch) => errors.has(batch) && !isCanceled(errors.get(batch)));
  const back = returnFiles(
    view,
    failed.filter((batch) => !isTooLarge(errors.get(batch))).flatMap(({ files }) => files),
    { ...flags, asFile, price },
    failed.map((batch) => batch.caption).join(''),
  );
  if (back && reply && !view.writing.reply && failed.includes(answer!)) setReply(view, reply, quote);
  if (errors.size) throw [...errors.values()][0];
}
