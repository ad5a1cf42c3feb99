import { parseName } from '#common/trackname';
import type { PostMedia } from '#common/types';
import { api } from '#core/api';
import { type UploadProgress, upload, uploadAsIs } from '#core/net/upload';
import { compressImage, videoMeta } from '#kit/files';
import type { Attachment, LocalFile } from './attachments';

export interface NewPost {
  text: string;
  media: Attachment[];
  /**
   * Identifies the request, so that the service publishes the post only once. Set with the first attempt, and removed
   * when the post is changed.
   */
  key?: string;
}

async function send({ kind, file }: LocalFile, onProgress: UploadProgress): Promise<PostMedia> {
  if (kind === 'file') {
    const { url } = await uploadAsIs(file, file.name, onProgress);
    return { type: 'file', url, name: file.name, size: file.size, mime: file.type };
  }
  if (kind === 'audio') {
    const { duration } = await videoMeta(file);
    const { title, performer: artist } = parseName(file);
    const { url } = await upload(file, file.name, onProgress);
    return { type: 'audio', url, title, artist, duration: Math.round(duration), name: file.name, size: file.size };
  }
  if (file.type.startsWith('video')) {
    const { w, h, duration } = await videoMeta(file);
    const { url } = await upload(file, file.name, onProgress);
    return { type: 'video', url, w, h, duration };
  }
  const { blob, w, h } = await compressImage(file);
  const { url } = await upload(blob, 'photo.jpg', onProgress);
  return { type: 'image', url, w, h };
}

/** Uploads the attachments one after another, then publishes the post. `onProgress` gets the progress from 0 to 1. */
export async function publish({ text, media, key }: NewPost, onProgress: (part: number) => void): Promise<void> {
  const ready: PostMedia[] = [];
  for (const [at, one] of media.entries()) {
    if ('track' in one) {
      const { url, title, artist, duration, cover } = one.track;
      ready.push({ type: 'audio', url, title, artist, duration, cover });
    } else ready.push((one.sent ??= await send(one, (part) => onProgress((at + part) / media.length))));
  }
  await api.post('/api/posts', { text, media: ready, key });
}
