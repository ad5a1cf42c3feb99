import { ApiError } from '#core/api';
import { sleep } from '#core/async';
import { bus } from '#core/bus';
import { heldFiles, sweepFiles } from '#core/messages/heldfiles';
import { show } from '#core/messages/outbox';
import { findText, type WaitingText } from '#core/messages/waitingtexts';
import { isCanceled, releaseWith, seeThrough, tellFailure } from './deliver';
import { localMedia, type Parcel } from './parcel';
import { keepRefused } from './refused';

/** Continues to send a message with files after a reload, or for a tab that was closed. */
export async function resume(waiting: WaitingText): Promise<void> {
  const { key, chatId, body } = waiting;
  const row = show(waiting);
  let parcel = await heldFiles<Parcel>(key);
  if (parcel) {
    const urls = parcel.files.map(({ blob }) => URL.createObjectURL(blob));
    row.media = localMedia(parcel, urls);
    releaseWith(row, urls);
    bus.emit('msg:edit', row);
  }
  const find = async () => {
    // Another tab may be storing or sending the files at this moment, which shows a second later.
    for (const pause of [0, 1000]) {
      await sleep(pause);
      parcel ??= await heldFiles<Parcel>(key);
      if (parcel || !findText(waiting)?.files) return parcel;
    }
    throw new ApiError('Файл не сохранился на устройстве. Отправьте его ещё раз');
  };
  try {
    await seeThrough(waiting, find, Promise.resolve(true));
  } catch (error) {
    const { message } = error as ApiError;
    const { text, reply_to } = body;
    if (isCanceled(error)) tellFailure(error);
    else if (!parcel) bus.emit('outbox:refused', { chatId, topic: waiting.copy.topic_id ?? undefined, text, reply_to, error: message });
    else void keepRefused(waiting, parcel, message);
  }
  void sweepFiles();
}
