import { ApiError, offlineError } from '#core/api';
import { after, atMost } from '#core/async';
import { bus } from '#core/bus';
import { filesOf } from '#core/kinds';
import { savedFolders } from '#core/opentopics';
import { postText } from '#core/outbox';
import { addPending, failPending } from '#core/pending';
import { socket } from '#core/socket';
import type { MediaOf, MediaSize, Message, MessageType, SendBody, UploadResult } from '#core/types';
import { upload } from '#core/upload';
import { endUpload, noteProgress, trackUpload } from '#core/uploadjobs';
import { showError } from '#kit/actions';
import { isReadable } from '#kit/files';
import { beep } from '#kit/sounds';
import { toast } from '#kit/toast';
import { refTo } from '../composer/replybar';
import { updateRow } from '../list/draw';
import { type ChatView, openPages } from '../view';

/** A file as it goes to the service. */
export interface Prepared {
  blob: Blob;
  name: string;
  media: MediaSize;
}

/** One message with files. */
export interface Parcel {
  type: MessageType;
  caption: string;
  price: number;
  /** What the list of uploads calls it. */
  name: string;
  files: readonly Blob[];
  /** What the row shows until the service has the files. */
  local(urls: string[]): MediaOf[MessageType];
  prepare(signal: AbortSignal): Promise<Prepared[]>;
  media(uploads: UploadResult[], prepared: Prepared[]): MediaOf[MessageType];
}

/** More uploads at once would take every connection that the browser grants, and texts would wait behind them. */
const lane = atMost(3);

/** A file that so often breaks off over one and the same connection isn't sent. */
const TRIES = 3;
const RETRY_AFTER = 5000;

export const WAITS = 'Нет сети — отправим, когда появится связь';

/**
 * Shows the row, uploads the files and sends the message. It lands where it was begun, wherever the user is by then.
 * The upload doesn't wait for the `turn`, the message does.
 */
export async function deliver(view: ChatView, parcel: Parcel, reply: Message | null = null, turn?: Promise<unknown>): Promise<void> {
  if (view.isSecret) return (await import('../secret/send')).deliverSecret(view, parcel, reply, turn);
  const { id, topicId: topic_id } = view;
  const { type, caption: text, price, files } = parcel;
  const saved_folder = savedFolders.get(id) ?? null;
  const reply_to = refTo(reply);

  const urls = files.map((file) => URL.createObjectURL(file));
  const row = addPending(id, { type, text, topic_id, reply_to, media: parcel.local(urls) });
  const temp = row.temp as number;
  releaseWith(id, temp, urls);
  socket.send('typing', { chat_id: id, topic_id: view.topicId, kind: 'upload' });
  const { signal } = trackUpload(id, temp, parcel.name, sizeOf(files));

  const uploaded = async () => {
    const prepared = await parcel.prepare(signal);
    const media = parcel.media(await uploadAll(temp, prepared, signal), prepared);
    await turn;
    return media;
  };
  try {
    const media = await Promise.race([uploaded(), canceled(signal)]);
    // The message may arrive before the answer to the request, and finds its row by this.
    const { url, items } = filesOf({ media });
    row.sent_url = url ?? items?.[0]?.url;
    const body: SendBody = { type, text, media, topic_id: topic_id ?? 0, saved_folder };
    if (reply_to) body.reply_to = reply_to.id;
    if (price) body.price = price;
    const outcome = await postText(id, body, { topic_id, reply_to, media, sent_url: row.sent_url }, row);
    if (outcome === 'sent') return beep('out');
    // The service has the files; the message waits for a connection, as texts do.
    toast(WAITS);
    const open = openPages.get(id);
    if (open) updateRow(open, row);
  } catch (error) {
    failPending(id, temp);
    tellFailure(error);
    throw error;
  } finally {
    endUpload(temp);
  }
}

const sizeOf = (files: readonly Blob[]): number => files.reduce((sum, { size }) => sum + size, 0);

/** Uploads the files one after another and reports them as one. */
async function uploadAll(temp: number, files: readonly Prepared[], signal: AbortSignal): Promise<UploadResult[]> {
  const total = sizeOf(files.map(({ blob }) => blob)) || 1;
  const answers: UploadResult[] = [];
  let before = 0;
  for (const file of files) {
    const report = (fraction: number) => {
      const sent = before + fraction * file.blob.size;
      noteProgress(temp, sent / total, sent, total);
    };
    answers.push(await uploadOne(file, report, signal));
    before += file.blob.size;
  }
  return answers;
}

/** Uploads a file. When the connection breaks, it waits for the next one and begins again. */
async function uploadOne({ blob, name }: Prepared, report: (fraction: number) => void, signal: AbortSignal): Promise<UploadResult> {
  for (let [session, tries] = [socket.session, 1]; ; tries++) {
    try {
      return await lane(() => upload(blob, name, report, signal));
    } catch (error) {
      if (!offlineError(error)) throw error;
      if (session !== socket.session) [session, tries] = [socket.session, 1];
      // While everything else gets through, or when it was moved meanwhile, the fault lies with the file.
      if (tries === TRIES || !(await isReadable(blob))) throw error;
      toast(WAITS);
      report(0);
      await nextChance(signal);
    }
  }
}

/** Resolves when there is a connection again. */
const nextChance = (signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    const go = () => {
      off();
      resolve();
    };
    const off = bus.on('ws:open', go, { signal });
    after(RETRY_AFTER, () => socket.connected && go(), signal);
  });

export const isCanceled = (error: unknown): boolean => error instanceof ApiError && error.canceled;

/** Says why a message with files didn't go out, also to whoever has cancelled it. */
export function tellFailure(error: unknown): void {
  if (isCanceled(error)) toast((error as ApiError).message);
  else showError(error);
}

/** Whoever cancels need not wait for what still runs. */
export const canceled = (signal: AbortSignal): Promise<never> =>
  new Promise((_, reject) => {
    signal.addEventListener('abort', () => reject(new ApiError('Отправка отменена', 0, null, true)), { once: true });
  });

/**
 * The local addresses live as long as a page may show them: the picture moves on into the message's row, and is copied from
 * there into its menu.
 */
function releaseWith(chatId: number, temp: number, urls: string[]): void {
  const life = new AbortController();
  const release = () => urls.forEach(URL.revokeObjectURL);
  const end = (row: { temp: number }) => {
    if (row.temp !== temp) return;
    life.abort();
    const open = openPages.get(chatId);
    if (open) open.signal.addEventListener('abort', release, { once: true });
    else release();
  };
  bus.on('msg:replace', end, life);
  bus.on('msg:remove', end, life);
}
