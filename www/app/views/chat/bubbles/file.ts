/*
 * Draws a file message in one of two forms: a card with progress and a cancel button during the
 * upload, and a single button for the file afterwards. A warning, if there is one, stands between
 * the card and the message's text.
 */
import { fsize } from '#common/format';
import { straight } from '#common/messages/plaintext';
import { isDocument } from '#components/files';
import { html } from '#kit/html';
import { icon } from '#kit/icons';
import { type Body, ending } from './frame';
import { isUploading } from './upload';

export const file: Body<'file'> = (frame) => {
  const { message, sender, head } = frame;
  const { name, size, scan, virus, warn, url } = message.media ?? {};
  const title = html`<span class="name">${straight(String(name ?? '')) || 'Файл'}</span>`;
  const progress = html`${title}<span data-status>Загрузка… 0%</span><span class="progress"></span>`;
  // The device has the file already, except right after a reload.
  const opens = isDocument(message) && url?.startsWith('blob:');
  // Cancelling and opening are two buttons side by side, since buttons can't be nested. That is
  // why the uploading card is a `div`, and its text is a button only if the file can be opened
  // from the device.
  const card = isUploading(message)
    ? html`
      <div class="m-card">
        <button class="m-play" data-act="cancel" aria-label="Отменить отправку" title="Отменить отправку"><span class="spin"></span>${icon('close', 18)}</button>
        ${opens ? html`<button class="grow" data-act="file">${progress}</button>` : html`<span class="grow">${progress}</span>`}
      </div>`
    : html`<button class="m-card ${virus ? 'virus' : warn && 'risk'}" data-act="file"><span class="m-play">${icon('download', 22)}</span><span class="grow">${title}${fsize(size ?? 0)}${scan === 'clean' && ' · ✓ проверен'}</span></button>`;
  // A found virus goes before a milder warning, here as in the card's class, so only one of them
  // is shown.
  const alert = virus ? `🦠 Найден вирус: ${virus}. Не открывайте файл.` : warn && `⚠️ ${warn}`;
  return { content: html`${sender}${head}${card}${alert && html`<span class="m-warn">${alert}</span>`}${ending(frame)}` };
};
