/*
 * Handles files in both directions: those in messages can be opened, edited, saved or added to the
 * user's music, and those to be sent go from the clip button into the tray above the field. The
 * tray and the attach menu do their work in the composer's modules, and this code only connects
 * them to the view. A tap and the editor line of the menu share one path through `openFile`.
 */
import { filesOf } from '#common/messages/content';
import { canSave } from '#common/messages/kinds';
import { isDocument, mayOpen, openFile } from '#components/files';
import { mediaUrl } from '#core/address';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { saveFile } from '#kit/outside';
import { addToMusic } from '#screens';
import { attachMenu } from '../composer/attach';
import { pickInto, renderTray, trayActs } from '../composer/tray';
import type { Feature } from '../feature';
import { sendMedia } from '../sending/media';
import type { ChatView } from '../view';

/** Lets the built-in editors send a file back to the chat from which it was opened. */
export const sendBack = (view: ChatView) => (view.canPost ? (file: Blob, name: string) => sendMedia(view, 'file', file, name) : undefined);

export const feature: Feature = {
  messageActs: {
    // `canPost` is read at each tap, so the editor gets a way back to the chat only if the user
    // may post at that moment.
    file: (view, message) => openFile(message, sendBack(view)),
  },
  messageMenu: [
    {
      key: 'addToMusic',
      icon: 'music',
      label: 'В мою музыку',
      // Audio without an id is left out, and so is audio marked with `__enc`.
      when: (_, { id, type, __enc: secret }) => type === 'audio' && id && !secret,
      run: (_, message) => addToMusic(message),
    },
    {
      key: 'openDocument',
      icon: 'edit',
      label: 'Открыть в редакторе',
      when: (_, message) => filesOf(message).url && isDocument(message),
      run: (view, message) => openFile(message, sendBack(view)),
    },
    {
      key: 'save',
      icon: 'download',
      label: 'Сохранить',
      when: (_, message) => canSave(message),
      // Saving waits for `mayOpen`, and a refusal ends the action without an error.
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
