import { atMost } from '#common/atmost';
import { filesOf } from '#common/messages/content';
import type { Message, SendBody, UploadResult } from '#common/types';
import { ApiError, isUnanswered } from '#core/api';
import { ignore } from '#core/async';
import { bus } from '#core/bus';
import { savedFolders } from '#core/chats/opentopics';
import { inOneTab } from '#core/device/onetab';
import { holdFiles, sweepFiles } from '#core/messages/heldfiles';
import { endFiles, holdPlace, postUploaded, show, takeBack } from '#core/messages/outbox';
import { findText, keepHere, type WaitingText } from '#core/messages/waitingtexts';
import { socket } from '#core/net/socket';
import { nextConnection } from '#core/net/untilanswered';
import { uploadAsIs } from '#core/net/upload';
import { endUpload, noteKept, noteProgress, trackUpload } from '#core/net/uploadjobs';
import { showError } from '#kit/actions';
import { isReadable } from '#kit/files';
import { beep } from '#kit/sounds';
import { toast } from '#kit/toast';
import { refTo } from '../composer/replybar';
import { type ChatView, openPages } from '../view';
import { localMedia, nameOf, type Parcel, type Prepared, prepare, sentMedia, sizeOf } from './parcel';
import { isSpoken, keepRefused } from './refused';

/** More parallel uploads would use up all connections that the browser allows, and texts would have to wait. */
const lane = atMost(3);

/** After so many failures over the same connection, a file counts as impossible to send. */
const TRIES = 3;
const RETRY_AFTER = 5000;

export const WAITS = 'Нет сети — отправим, когда появится связь';
const WAITS_HERE = 'Нет сети. Не закрывайте Vantiro, пока файл не отправится: сохранить его на устройстве не удалось';

/** How to keep a refused message, by its error. */
const refused = new WeakMap<object, () => void>();

/** Keeps a refused message whose files have no other place, and asks the user whether to send it again. */
export const keepFor = (error: unknown): void => refused.get(error as object)?.();

/**
 * Shows the pending row, uploads the files and sends the message. It goes to the conversation in which it was started.
 * The upload begins at once, while the message waits for its `turn`.
 */
export async function deliver(view: ChatView, parcel: Parcel, reply: Message | null = null, turn?: Promise<unknown>): Promise<void> {
  if (view.isSecret) return (await import('../secret/send')).deliverSecret(view, parcel, reply, turn);
  const { id, topicId: topic_id } = view;
  const { type, caption: text, price, files } = parcel;
  const reply_to = refTo(reply);
  const body: SendBody = { type, text, topic_id: topic_id ?? 0, saved_folder: savedFolders.get(id) ?? null };
  if (reply_to) body.reply_to = reply_to.id;
  if (price) body.price = price;

  const urls = files.map(({ blob }) => URL.createObjectURL(blob));
  const waiting = holdPlace(id, body, { topic_id, reply_to, media: localMedia(parcel) }, { media: localMedia(parcel, urls) });
  releaseWith(show(waiting), urls);
  socket.send('typing', { chat_id: id, topic_id, kind: 'upload' });
  const kept = keep(waiting, parcel);
  try {
    // The files may be uploaded already. The message waits for the connection, like a text.
    if ((await seeThrough(waiting, async () => parcel, kept, turn)) === 'queued') toast(WAITS);
  } catch (error) {
    const keep = () => void keepRefused(waiting, parcel, (error as ApiError).message);
    if (isSpoken(type) && !isCanceled(error)) return keep();
    tellFailure(error);
    refused.set(error as object, keep);
    throw error;
  } finally {
    void kept.then(sweepFiles);
  }
}

/** Stores the message with its files on the device, if there is room. */
async function keep(waiting: WaitingText, parcel: Parcel): Promise<boolean> {
  const kept = await holdFiles(waiting.key, parcel, sizeOf(parcel.files));
  if (!kept && findText(waiting)?.files) keepHere(waiting);
  return kept;
}

/** Uploads the files and sends the message, up to the service's answer. If several tabs try, only one does it. */
export async function seeThrough(
  waiting: WaitingText,
  find: () => Promise<Parcel | undefined>,
  kept: Promise<boolean>,
  turn?: Promise<unknown>,
): Promise<'sent' | 'queued'> {
  const row = show(waiting);
  const temp = row.temp as number;
  const carry = async () => {
    const parcel = findText(waiting)?.files && (await find());
    if (!parcel) return null;
    const { signal } = trackUpload(waiting.chatId, temp, nameOf(parcel), sizeOf(parcel.files));
    void kept.then((yes) => yes && noteKept(temp));
    const onBreak = () => void kept.then((yes) => toast(yes ? WAITS : WAITS_HERE, yes ? undefined : 6000));
    const uploaded = async () => {
      const prepared = await prepare(parcel, signal);
      const media = sentMedia(parcel, prepared, await uploadAll(temp, prepared, signal, onBreak));
      await turn;
      return media;
    };
    const media = await Promise.race([uploaded(), canceled(signal)]);
    // If the message arrives over the realtime channel first, it is matched with this row by its file's address.
    const { url, items } = filesOf({ media });
    row.sent_url = url ?? items?.[0]?.url;
    const outcome = postUploaded(waiting, media, row.sent_url);
    outcome.catch(ignore);
    return { outcome };
  };
  try {
    const going = await inOneTab(`files-${waiting.key}`, carry);
    if (!going) return 'sent';
    const outcome = await going.outcome;
    if (outcome === 'sent') beep('out');
    else bus.emit('msg:edit', row);
    return outcome;
  } catch (error) {
    takeBack(waiting);
    throw error;
  } finally {
    endUpload(temp);
    endFiles(waiting.key);
  }
}

/** Uploads the files one after another, with a common progress. */
async function uploadAll(temp: number, files: readonly Prepared[], signal: AbortSignal, onBreak: () => void): Promise<UploadResult[]> {
  const total = sizeOf(files) || 1;
  const answers: UploadResult[] = [];
  let before = 0;
  for (const file of files) {
    const report = (fraction: number) => {
      const sent = before + fraction * file.blob.size;
      noteProgress(temp, sent / total, sent, total);
    };
    answers.push(await uploadOne(file, report, signal, onBreak));
    before += file.blob.size;
  }
  return answers;
}

/** Uploads a file. After a lost connection, it starts again with the next one. */
async function uploadOne(
  { blob, name }: Prepared,
  report: (fraction: number) => void,
  signal: AbortSignal,
  onBreak: () => void,
): Promise<UploadResult> {
  for (let [session, tries] = [socket.session, 1]; ; tries++) {
    try {
      return await lane(() => uploadAsIs(blob, name, report, signal));
    } catch (error) {
      if (isCanceled(error) || !isUnanswered(error)) throw error;
      if (session !== socket.session) [session, tries] = [socket.session, 1];
      // If a file fails again and again over a working connection, or can't be read any more, the file itself is the problem.
      if (tries === TRIES || !(await isReadable(blob))) throw error;
      onBreak();
      report(0);
      await nextConnection(signal, RETRY_AFTER);
    }
  }
}

export const isCanceled = (error: unknown): boolean => error instanceof ApiError && error.canceled;

/** Shows why a message with files wasn't sent, also after the user has cancelled it. */
export function tellFailure(error: unknown): void {
  if (isCanceled(error)) toast((error as ApiError).message);
  else showError(error);
}

/** Rejects as soon as the user cancels, without waiting for running steps. */
export const canceled = (signal: AbortSignal): Promise<never> =>
  new Promise((_, reject) => {
    signal.addEventListener('abort', () => reject(new ApiError('Отправка отменена', 0, null, true)), { once: true });
  });

/**
 * Releases the `blob:` addresses of a message only when no page can show them any more: its pictures move into the
 * confirmed row, and are copied from there into the menu.
 */
export function releaseWith({ chat_id, temp }: Message, urls: string[]): void {
  const life = new AbortController();
  const release = () => urls.forEach(URL.revokeObjectURL);
  const end = (row: { temp: number }) => {
    if (row.temp !== temp) return;
    life.abort();
    const open = openPages.get(chat_id);
    if (open) open.signal.addEventListener('abort', release, { once: true });
    else release();
  };
  bus.on('msg:replace', end, life);
  bus.on('msg:remove', end, life);
}
