import { mergedText } from '#common/merged';
import type { Message, PictureMedia, SendBody, StickerMedia } from '#common/types';
import { ApiError, api } from '#core/api';
import { after, ignore, lazy } from '#core/async';
import { postToChat } from '#core/chats/opentopics';
import { editMessage } from '#core/messages/loaded';
import { postText } from '#core/messages/outbox';
import { resender } from '#core/net/resend';
import { wish, wished } from '#core/wishes';
import { showError } from '#kit/actions';
import { beep } from '#kit/sounds';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import { returnDraft } from '../composer/drafts';
import { keepComposerFocus, setText } from '../composer/field';
import { endEdit, refTo, setEdit, takeReply } from '../composer/replybar';
import { clearTray } from '../composer/tray';
import { redraw } from '../list/draw';
import { textOf } from '../list/wished';
import type { ChatView } from '../view';
import { WAITS } from './deliver';
import { sendFiles } from './media';

/** The action of the send button: sends the tray or the text, or saves an edit. */
export function submit(view: ChatView): void {
  const text = view.ta?.value.trim() ?? '';
  if (!view.ta) return;
  keepComposerFocus(view);
  if (view.writing.editing) return void submitEdit(view, view.writing.editing, text);
  if (view.writing.files.length) submitTray(view, text);
  else if (text) void submitText(view, text);
  else return;
  view.place.toEnd();
}

function submitTray(view: ChatView, caption: string): void {
  const files = view.writing.files.map(({ file }) => file);
  const { options } = view.writing;
  clearTray(view);
  setText(view, '');
  sendFiles(view, files, options, caption).catch(ignore);
}

/** Options for sending a text, as fields of the request. */
type How = Pick<SendBody, 'schedule_at' | 'effect'>;

/** Sends the text of the field. If it can't be sent, it comes back. */
export async function submitText(view: ChatView, text: string, how?: How): Promise<void> {
  const { answered } = view.writing;
  setText(view, '');
  if (!(await sendText(view, text, how))) returnDraft(view, text, answered);
}

async function submitEdit(view: ChatView, message: Message, typed: string): Promise<void> {
  const { editedFrom } = view.writing;
  endEdit(view);
  const { draft } = view.writing;
  const id = message.id as number;
  const from = (view.message(id) ?? message).text ?? '';
  // Another device, or another editor of the channel, may have changed the text meanwhile.
  const text = mergedText(from, editedFrom.trim(), typed);
  if (text === wished(textOf(id), from)) return;
  try {
    await wish(textOf(id), {
      from,
      to: text,
      async send() {
        await api.patch(`/api/messages/${id}`, { text });
        // The frame with the new record comes slightly before or after the answer.
        editMessage(view.id, id, (now) => ({ ...now, text, edited_at: now.edited_at ?? Date.now() }));
      },
      show: () => redraw(view, id),
    });
  } catch (error) {
    showError(error);
    // The message was deleted meanwhile.
    if (error instanceof ApiError && error.status === 404) return;
    // The new text returns to the field, unless the user is writing something else.
    if (!view.signal.aborted && !view.writing.editing && view.writing.draft === draft) setEdit(view, message, text);
  }
}

/** Sends a text now or at a later time. Returns whether it was accepted; if not, the user has seen a toast. */
export async function sendText(view: ChatView, text: string, { schedule_at, ...how }: How = {}): Promise<boolean> {
  if (schedule_at && !view.isSecret) return schedule(view, text, schedule_at);
  const { reply, quote } = takeReply(view);
  if (view.isSecret) return whisper(view, { type: 'text', text }, reply);
  const body: SendBody = {
    type: 'text',
    text,
    ...(reply && { reply_to: reply.id as number }),
    ...(quote && { quote }),
    ...how,
  };
  const sent = post(view, body, { ...how, reply_to: refTo(reply, quote) });
  // On a weak phone, the first sound takes a tenth of a second: the row has to show before it.
  after(32, () => beep('out'));
  return sent;
}

const putOff = resender();

async function schedule({ id }: ChatView, text: string, at: number): Promise<boolean> {
  try {
    // The key ignores the time: at a second attempt "in an hour" is a different time, but the same text.
    await putOff([id, text], (key) => postToChat(id, { type: 'text', text, schedule_at: at, key }));
  } catch (error) {
    showError(error);
    return false;
  }
  const when = new Date(at).toLocaleString('ru-RU', { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' });
  toast(`Сообщение запланировано на ${when}`);
  return true;
}

/** Returns whether the sticker was sent, or waits for the connection. */
export async function sendSticker(view: ChatView, sticker: StickerMedia): Promise<boolean> {
  haptic(10);
  const { reply } = takeReply(view);
  if (view.isSecret) return whisper(view, { type: 'sticker', media: sticker }, reply);
  return post(view, { type: 'sticker', media: sticker, ...(reply && { reply_to: reply.id as number }) }, { reply_to: refTo(reply) });
}

/** Sends a found GIF. An open reply stays for the next message. */
export async function sendGif(view: ChatView, { url, w, h, name }: Pick<PictureMedia, 'url' | 'w' | 'h' | 'name'>): Promise<void> {
  const media = { url, w, h, name };
  if (view.isSecret) return void whisper(view, { type: 'gif', media }, takeReply(view).reply);
  await post(view, { type: 'gif', media }, { sent_url: url });
}

const secretly = lazy(() => import('../secret/send'));

/** Sends a message encrypted, and returns whether that worked. */
async function whisper(view: ChatView, content: Pick<Message, 'type' | 'text' | 'media'>, reply: Message | null): Promise<boolean> {
  const { sendSecret } = await secretly();
  return sendSecret(view, content, reply).then(
    () => true,
    () => false,
  );
}

async function post(view: ChatView, body: SendBody, copy: Partial<Message> = {}): Promise<boolean> {
  try {
    const outcome = await postText(view.id, body, { media: body.media, ...copy });
    if (outcome === 'queued') toast(WAITS);
    return true;
  } catch (error) {
    showError(error);
    return false;
  }
}
