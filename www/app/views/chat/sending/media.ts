import type { MessageType } from '#common/types';
import { ApiError } from '#core/api';
import { setReply, takeReply } from '../composer/replybar';
import { returnFiles, type TrayOptions } from '../composer/tray';
import type { ChatView } from '../view';
import { type Batch, cutFiles } from './batches';
import { deliver, isCanceled, keepFor } from './deliver';
import { type Extra, measured, type Parcel } from './parcel';

async function pack({ type, files, caption }: Batch, { spoiler, once, price = 0 }: TrayOptions): Promise<Parcel> {
  const raw = files.map((file) => ({ blob: file, name: file.name, media: {} }));
  const extra = { ...(spoiler && { spoiler }), ...(once && type !== 'album' && { once }) };
  if (type === 'album') return { type, caption, price, files: raw, extra };
  if (type === 'file') return { type, caption, price, files: raw, extra: {} };
  return { type, caption, price, files: [await measured(raw[0])], extra };
}

/** Uploads a file and sends it. On failure, the user sees a toast and the promise rejects. */
export const sendMedia = (view: ChatView, type: MessageType, blob: Blob, name: string, extra: Extra = {}): Promise<void> =>
  deliver(view, { type, caption: '', price: 0, files: [{ blob, name, media: {} }], extra }, takeReply(view).reply);

const isTooLarge = (error: unknown): boolean => error instanceof ApiError && error.status === 413;

/**
 * Sends the files of the tray as albums, single pictures and videos, and files. Uploads run in parallel, but the
 * messages keep their order. Refused files go back into the tray, and the caption into the text field. If these are in
 * use by then, the user is asked what to do.
 */
export async function sendFiles(view: ChatView, files: readonly File[], options: TrayOptions = {}, caption = ''): Promise<void> {
  const batches = cutFiles(files, { ...options, single: view.isSecret }, caption);
  // Taken before the files are compressed: what the user writes meanwhile isn't part of the reply. An album can't be a
  // reply, so the next message gets it.
  const answer = batches.find(({ type }) => type !== 'album');
  const { reply, quote } = answer ? takeReply(view) : { reply: null, quote: null };
  const errors = new Map<Batch, unknown>();
  const sends: Promise<unknown>[] = [];
  for (const batch of batches) {
    const send = deliver(view, await pack(batch, options), batch === answer ? reply : null, sends.at(-1));
    sends.push(send.catch((error) => errors.set(batch, error)));
  }
  await Promise.all(sends);
  const failed = batches.filter((batch) => errors.has(batch) && !isCanceled(errors.get(batch)));
  const back =
    failed.length > 0 &&
    returnFiles(
      view,
      failed.flatMap(({ files }) => files),
      options,
      failed.map((batch) => batch.caption).join(''),
      (errors.get(failed[0]) as Error).message,
    );
  if (back && reply && !view.writing.reply && failed.includes(answer!)) setReply(view, reply, quote);
  // The conversation is closed or the tray in use. Files that are too large aren't offered again, since they would be refused every time.
  if (!back) for (const batch of failed) if (!isTooLarge(errors.get(batch))) keepFor(errors.get(batch));
  if (errors.size) throw [...errors.values()][0];
}
