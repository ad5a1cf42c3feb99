import { filesOf } from '#common/messages/content';
import type { Message, SendBody, StoredFile } from '#common/types';
import { ApiError } from '#core/api';
import { findMessage } from '#core/messages/loaded';
import { resolvePending } from '#core/messages/messages';
import { addPending, failPending, waitingIn } from '#core/messages/pending';
import { resender } from '#core/net/resend';
import { uploadAsIs } from '#core/net/upload';
import { endUpload, noteProgress, trackUpload } from '#core/net/uploadjobs';
import { countAs } from '#core/secret/believed';
import { e2eSupported, UNSUPPORTED } from '#core/secret/devicekey';
import { markOf, peerPub } from '#core/secret/envelope';
import { type FileKey, keepCopy } from '#core/secret/files';
import { hasNewKey } from '#core/secret/newkeys';
import { secretPayload, secretUpload } from '#core/secret/payload';
import { inTurn } from '#core/wishes';
import { beep } from '#kit/sounds';
import { refTo } from '../composer/replybar';
import { canceled, tellFailure } from '../sending/deliver';
import { localMedia, nameOf, type Parcel, prepare, sentMedia } from '../sending/parcel';
import type { ChatView } from '../view';
import { redraw } from './reveal';
import { openedIn } from './shown';
import { noteReturned, postSurely } from './unsure';

type Content = Pick<Message, 'type' | 'text' | 'media'>;

type Seal = (temp: number) => Promise<Content>;

const resend = resender();

/**
 * Shows a message at once and sends it encrypted. Without a connection it fails: a waiting copy would lie unencrypted
 * on the device. After a failure, the user sees a toast and the promise rejects.
 */
export const sendSecret = (view: ChatView, content: Content, reply: Message | null, seal: Seal = async () => content): Promise<void> =>
  resend([view.id, content], (key) => sendUnder(key, view, content, reply, seal));

async function sendUnder(key: string, view: ChatView, content: Content, reply: Message | null, seal: Seal): Promise<void> {
  const { id, chat } = view;
  const row = addPending(id, { ...content, reply_to: refTo(reply), key, __enc: true });
  const temp = row.temp as number;
  try {
    if (!e2eSupported()) throw new ApiError(UNSUPPORTED);
    const { type: t, text, media } = await seal(temp);
    await inTurn(`secret ${id}`, async () => {
      const re = reply && markOf(findMessage(id, reply.id ?? 0)?.text);
      const envelope = await secretPayload(chat, { t, text, media, re });
      const record = { id: null, text: envelope, sender: row.sender };
      openedIn(view).set(key, { record, plain: row, onSent: (sent) => void noteSent(view, row, sent, envelope) });
      const body: SendBody = { type: 'enc', text: envelope, key };
      // The service gets the file's address in clear, so that it can delete the file with the message.
      const { url, fk } = filesOf({ media }) as StoredFile & Partial<FileKey>;
      if (fk) body.media = { url };
      if (reply?.id) body.reply_to = reply.id;
      resolvePending(temp, await postSurely(id, body));
    });
    beep('out');
  } catch (error) {
    // The pending copy is gone, so the message has arrived over the realtime channel, and only the answer was lost.
    if (!waitingIn(id).some((copy) => copy.temp === temp)) return;
    failPending(id, temp);
    openedIn(view).delete(key);
    noteReturned(key, content.text, error);
    tellFailure(error);
    throw error;
  }
}

/** The envelope counts as this message from now on, and the row tells when it was sealed for a new key. */
async function noteSent(view: ChatView, row: Message, id: number, envelope: string): Promise<void> {
  countAs(id, envelope);
  row.new_key = await hasNewKey(view.id, id, JSON.parse(envelope).r.x);
  if (row.new_key) redraw(view, id);
}

/** Sends one encrypted file. */
export function deliverSecret(view: ChatView, parcel: Parcel, reply: Message | null, turn?: Promise<unknown>): Promise<void> {
  const { type, caption: text, files } = parcel;
  const [{ blob }] = files;
  // The address is valid as long as the page, like those of all decrypted files.
  const local = URL.createObjectURL(blob);
  return sendSecret(view, { type, text, media: localMedia(parcel, [local]) }, reply, async (temp) => {
    const { signal } = trackUpload(view.id, temp, nameOf(parcel), blob.size, true);
    const uploaded = async () => {
      // Without the other person's key, the upload would be useless, so it is requested first.
      await peerPub(view.peer?.id ?? 0);
      const [file] = await prepare(parcel, signal);
      const report = (fraction: number) => noteProgress(temp, fraction, fraction * file.blob.size, file.blob.size);
      const sealed = await secretUpload(file.blob, uploadAsIs, report, signal);
      keepCopy(sealed, local);
      await turn;
      return { type, text, media: { ...sentMedia(parcel, [file], [{ ...sealed, name: file.name }]), ...sealed } };
    };
    try {
      return await Promise.race([uploaded(), canceled(signal)]);
    } finally {
      endUpload(temp);
    }
  });
}
