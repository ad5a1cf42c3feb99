import { openLink, openPerson } from '#components/links';
import { openMap } from '#components/map';
import { mediaUrl } from '#core/address';
import { isMe } from '#core/state';
import type { AlbumItem, Message } from '#core/types';
import { cancelUpload } from '#core/uploadjobs';
import { type Act, onActs, showError } from '#kit/actions';
import { copyText } from '#kit/clipboard';
import { confirmDlg } from '#kit/dialog';
import { saveFile } from '#kit/outside';
import { toast } from '#kit/toast';
import { haptic } from '#kit/touch';
import {
  isReady,
  openMessageComments,
  openOffice,
  openPrivate,
  openUser,
  openViewer,
  startCall,
  transcribe,
  type ViewerItem,
} from '#screens';
import { dsLoaded } from '../bubbles/held';
import { focusComposer } from '../composer/field';
import { updateRow } from '../list/draw';
import { jumpOrLoad } from '../list/load';
import { react } from '../list/react';
import { nextSpeed, seekVoice, stopPlayers, toggleNote, toggleVoice } from '../players';
import { sendMedia } from '../sending/media';
import { sendText } from '../sending/send';
import type { ChatView } from '../view';

/** What the built-in editors open. */
const EDITABLE = /\.(?:docx|xls[xm]|csv|pdf|txt|md)$/i;

let asking = false;

/** The gate in front of every road that opens, saves or edits a file. False when the file must stay closed. */
export async function mayOpen({ media, sender }: Message): Promise<boolean> {
  if (media?.virus) {
    toast('Файл заблокирован: найден вирус');
    return false;
  }
  if (!media?.warn || isMe(sender)) return true;
  // A fast second tap is no second question.
  if (asking) return false;
  asking = true;
  const answer = await confirmDlg('Опасный файл', `${media.warn}. Скачать всё равно?`, 'Скачать', true);
  asking = false;
  return !!answer;
}

/** Whether a file opens in the built-in editors. */
export const isDocument = ({ media }: Message): boolean => isReady(openOffice) && EDITABLE.test(media?.name ?? '');

/** Opens a document in the built-in editors, from where it can be sent back to the conversation. Ask `mayOpen` first. */
export function openDoc(view: ChatView, { media }: Message): void {
  const onSend = (data: Blob, name: string) => sendMedia(view, 'file', data, name);
  openOffice({ name: media?.name || 'Документ', url: mediaUrl(media?.url), onSend: view.canPost ? onSend : undefined });
}

async function openFile(view: ChatView, message: Message): Promise<void> {
  if (!(await mayOpen(message))) return;
  if (isDocument(message)) openDoc(view, message);
  else void saveFile(mediaUrl(message.media?.url), message.media?.name);
}

function openMedia(message: Message, index: number): void {
  const { media, type } = message;
  const items = (type === 'album' ? ((media?.items ?? []) as AlbumItem[]) : [{ ...media, type }]).map(
    (item) => ({ ...item, type: item.type === 'video' ? 'video' : 'image' }) as ViewerItem,
  );
  if (isReady(openViewer)) openViewer(items, index, message);
  else openLink(mediaUrl(items[index]?.url));
}

/** Hidden words show at the first tap, code is copied, a bot's command is sent. Links are the whole page's matter. */
function tapText(view: ChatView, event: Event): void {
  const target = event.target as Element;
  const hidden = target.closest('.spoiler:not(.on)');
  const code = target.closest('[data-copy]');
  const command = target.closest<HTMLElement>('[data-cmd]')?.dataset.cmd;
  if (hidden) hidden.classList.add('on');
  else if (code) void copyText(code.textContent);
  else if (command) void sendText(view, command);
  else return;
  // Such a tap is no half of a double one.
  event.stopImmediatePropagation();
}

function startInline(view: ChatView, bot: string): void {
  if (!view.ta) return;
  view.ta.setRangeText(`@${bot} `, 0, 0, 'end');
  view.ta.dispatchEvent(new Event('input', { bubbles: true }));
  focusComposer(view);
}

/** Installs the one click listener of the message list; it and the players end with the view's signal. Cancelling an upload is in it. */
export function onListActs(view: ChatView): void {
  const { signal } = view;
  /** For messages that the service has; a tap on one that is still being sent does nothing. */
  const on =
    (run: (message: Message, element: HTMLElement, event: MouseEvent) => unknown): Act =>
    (element, event) => {
      const message = view.messageOf(element);
      if (message && !message.pending) Promise.resolve(run(message, element, event as MouseEvent)).catch(showError);
    };

  onActs(
    view.list,
    {
      text: (_, event) => tapText(view, event),
      reply: on(({ reply_to }) => reply_to && jumpOrLoad(view, reply_to.id)),
      viaBot: on(({ via_bot }) => via_bot && startInline(view, via_bot.username)),
      sender: on(({ sender }) => sender && openUser(sender.id)),
      react: on((message, { dataset }) => react(view, message, dataset.emoji ?? '')),
      comments: on((message) => openMessageComments(message, view.chat)),
      media: on((message, { dataset }) => openMedia(message, Number(dataset.i ?? 0))),
      load: on((message) => {
        dsLoaded.add(message.id as number);
        updateRow(view, message);
      }),
      file: on((message) => openFile(view, message)),
      music: on(async (message) => (await mayOpen(message)) && openLink(mediaUrl(message.media?.url))),
      voice: on((message) => toggleVoice(view, message)),
      seek: on((message, wave, event) => seekVoice(view, message, wave, event)),
      speed: nextSpeed,
      transcribe: on((message) => transcribe(message)),
      note: on((message, note) => toggleNote(view, message, note)),
      call: on(({ media }) => view.peer && startCall(view.peer, !!media?.video)),
      map: on(({ media }) => openMap(Number(media?.lat), Number(media?.lng))),
      person: on(({ media }) => media?.user_id && openPerson(media.user_id)),
      write: on(({ media }) => media?.user_id && openPrivate(media.user_id)),
      cancel: (element) => {
        haptic(10);
        cancelUpload(view.messageOf(element)?.temp ?? 0);
      },
    },
    { signal },
  );
  signal.addEventListener('abort', () => stopPlayers(view), { once: true });
}
