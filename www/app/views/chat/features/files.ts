import { openLink } from '#components/links';
import { mediaUrl } from '#core/address';
import { canSave, filesOf, isKind } from '#core/kinds';
import { isMe } from '#core/state';
import type { Message } from '#core/types';
import { confirmDlg } from '#kit/dialog';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { saveFile } from '#kit/outside';
import { toast } from '#kit/toast';
import { addToMusic, canOpen, isReady, openOffice } from '#screens';
import { audio } from '../bubbles/audio';
import { file } from '../bubbles/file';
import { attachMenu } from '../composer/attach';
import { pickInto, renderTray, trayActs } from '../composer/tray';
import type { Feature } from '../feature';
import { sendMedia } from '../sending/media';
import type { ChatView } from '../view';

let asking = false;

/** The gate in front of every road that opens, saves or edits a file. False when the file must stay closed. */
export async function mayOpen(message: Message): Promise<boolean> {
  const { virus, warn } = filesOf(message);
  if (virus) {
    toast('Файл заблокирован: найден вирус');
    return false;
  }
  if (!warn || isMe(message.sender)) return true;
  // A fast second tap is no second question.
  if (asking) return false;
  asking = true;
  const answer = await confirmDlg('Опасный файл', `${warn}. Скачать всё равно?`, 'Скачать', true);
  asking = false;
  return !!answer;
}

const isDocument = ({ media }: Message<'file'>): boolean => canOpen(media?.name);

/** How the built-in editors send a file back to the conversation that it was opened from. */
export const sendBack = (view: ChatView) => (view.canPost ? (file: Blob, name: string) => sendMedia(view, 'file', file, name) : undefined);

const openDocument = (view: ChatView, { media }: Message<'file'>): Promise<void> =>
  openOffice({ name: media?.name ?? '', url: mediaUrl(media?.url), onSend: sendBack(view) });

async function open(view: ChatView, message: Message<'file'>): Promise<void> {
  if (!(await mayOpen(message))) return;
  if (isDocument(message)) await openDocument(view, message);
  else await saveFile(mediaUrl(message.media?.url), message.media?.name);
}

export const feature: Feature = {
  bubbles: { file, audio },
  messageActs: {
    file: open,
    music: async (_, message: Message<'audio'>) => (await mayOpen(message)) && openLink(mediaUrl(message.media?.url)),
  },
  messageMenu: [
    {
      key: 'addToMusic',
      icon: 'music',
      label: 'В мою музыку',
      when: (_, { id, type, __enc: secret }) => isReady(addToMusic) && type === 'audio' && id && !secret,
      run: (_, message) => addToMusic(message),
    },
    {
      key: 'openDocument',
      icon: 'edit',
      label: 'Открыть в редакторе',
      when: (_, message) => isKind(message, 'file') && message.media?.url && isDocument(message),
      run: async (view, message: Message<'file'>) => (await mayOpen(message)) && openDocument(view, message),
    },
    {
      key: 'save',
      icon: 'download',
      label: 'Сохранить',
      when: (_, message) => canSave(message),
      run: async (_, message) => (await mayOpen(message)) && saveFile(mediaUrl(filesOf(message).url), filesOf(message).name),
    },
  ],
  attachMenu: [{ key: 'file', icon: 'file', label: 'Файл', run: (view) => pickInto(view, '*/*', { multiple: true }, { asFile: true }) }],
  fieldParts: [
    { key: 'files', at: 'above', markup: html`<div class="c-files" hidden></div>`, draw: renderTray },
    {
      key: 'attach',
      at: 'after',
      markup: html`<button class="icon-btn" data-act="attach" aria-label="Прикрепить файл">${icon('clip')}</button>`,
    },
  ],
  fieldActs: (view) => ({ attach: () => attachMenu(view), ...trayActs(view) }),
};
