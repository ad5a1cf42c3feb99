import { fsize, plural } from '#common/format';
import type { AlbumItem, AudioMedia, MediaOf, MediaSize, MessageType, RecordingMedia, UploadResult } from '#common/types';
import { withoutNotes } from '#core/cameranotes';
import { settings } from '#core/settings';
import { compressImage, videoMeta } from '#kit/files';
import { toast } from '#kit/toast';
import { endingOf } from '#media/recording/mime';

/** A file that is ready for the upload. */
export interface Prepared {
  blob: Blob;
  name: string;
  media: MediaSize;
}

/** Additional fields of a message with files. */
export type Extra = RecordingMedia & Pick<AudioMedia, 'title' | 'performer'> & { spoiler?: boolean };

/** A message with files, as plain data that the device can store. */
export interface Parcel {
  type: MessageType;
  caption: string;
  price: number;
  files: readonly Prepared[];
  extra: Extra;
}

/** The name in the list of uploads. */
export const nameOf = ({ type, files }: Parcel): string =>
  type === 'album' ? plural(files.length, 'файл', 'файла', 'файлов') : files[0].name;

export const sizeOf = (files: readonly Prepared[]): number => files.reduce((sum, { blob }) => sum + blob.size, 0);

const isVideo = ({ blob }: Prepared): boolean => blob.type.startsWith('video/');

const albumOf = (files: readonly Prepared[], urls: string[], mark: Pick<Extra, 'spoiler'>): MediaOf['album'] => ({
  items: files.map((file, i): AlbumItem => ({ type: isVideo(file) ? 'video' : 'image', url: urls[i], ...file.media, ...mark })),
  ...mark,
});

/** The media of the pending row. Without local addresses, the pictures have empty places. */
export function localMedia({ type, files, extra }: Parcel, urls = files.map(() => 'data:,')): MediaOf[MessageType] {
  if (type === 'album') return albumOf(files, urls, extra);
  const [{ blob, name, media }] = files;
  return { ...media, ...extra, url: urls[0], name, size: blob.size };
}

/** The media of the message, after the upload. */
export function sentMedia({ type, extra }: Parcel, prepared: readonly Prepared[], uploads: readonly UploadResult[]): MediaOf[MessageType] {
  if (type === 'album') {
    const urls = uploads.map(({ url }) => url);
    return albumOf(prepared, urls, extra);
  }
  const [{ url, name, size, mime }] = uploads;
  return { ...prepared[0].media, ...extra, url, name, size, mime };
}

/** Measures a picture or video, and compresses a picture. */
export async function measured({ blob, name }: Pick<Prepared, 'blob' | 'name'>): Promise<Prepared> {
  if (blob.type.startsWith('video/')) return { blob, name, media: await videoMeta(blob) };
  const { blob: small, w, h } = await (settings.saverUpload ? compressImage(blob, 1280, 0.72) : compressImage(blob));
  return { blob: small, name: small === blob ? name : `${name.replace(/\.[^.]*$/, '')}.jpg`, media: { w, h } };
}

/** A single video above these limits (bytes, pixels of the longer side) is compressed. */
const BIG = 6 * 1024 * 1024;
const WIDE = 1280;

async function shrink(video: Prepared, signal: AbortSignal): Promise<Prepared> {
  const { blob, name, media } = video;
  if (blob.size <= BIG && Math.max(media.w ?? 0, media.h ?? 0) <= WIDE) return video;
  const progress = toast('Сжатие видео… 0%', 3_600_000);
  signal.addEventListener('abort', progress);
  const show = (done: number) => progress.update(`Сжатие видео… ${Math.round(done * 100)}%`);
  const small = await import('#media/video/compress').then(
    ({ compressVideo }) => compressVideo(blob, show, { signal }),
    () => null,
  );
  progress();
  if (!small || signal.aborted) return video;
  toast(`Видео сжато: ${fsize(blob.size)} → ${fsize(small.size)}`);
  return { blob: small, name: `${name.replace(/\.[^.]*$/, '')}.${endingOf(small)}`, media };
}

/**
 * Prepares the files of a message for the upload. Single pictures are already compressed, since their row would change
 * its size otherwise.
 */
export async function prepare({ type, files }: Parcel, signal: AbortSignal): Promise<readonly Prepared[]> {
  if (type === 'file') return files;
  const ready: Prepared[] = [];
  for (const file of files) {
    const small = await (type === 'video' ? shrink(file, signal) : type === 'album' ? measured(file) : file);
    ready.push({ ...small, blob: await withoutNotes(small.blob) });
  }
  return ready;
}
