/*
 * Shows a server's own emoji on a page, where those who may manage them can upload and delete.
 * Uploads go through a shared file worker that exists apart from the page, so its resume function
 * can be exported for use elsewhere. The page itself only loads the set, draws it, and loads it
 * again after each upload or deletion, successful or not.
 */
import type { ServerEmojiSet } from '#common/records/server';
import type { Chat } from '#common/types';
import { api } from '#core/api';
import { upload } from '#core/net/upload';
import { busy, onActs, showError } from '#kit/actions';
import { confirmDlg } from '#kit/dialog';
import { pickFiles } from '#kit/files';
import { fileWork } from '#kit/filework';
import { each, type Html, h, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { redraw } from '#kit/redraw';
import { remote } from '#kit/remote';
import { toast } from '#kit/toast';
import { stickerEl } from '#media/sticker';
import { serverEmoji } from './records';
import { pageIntro } from './rights/parts';
import './emoji.css';

const KINDS = 'image/png,image/gif,image/webp,video/webm,.tgs';
/** So many files can be chosen at once. */
const MOST = 20;

/** The name of an emoji, made from its file name. */
export const emojiName = (file: string): string =>
  (file || 'emoji')
    .replace(/\.\w+$/, '')
    .replace(/[^\p{L}\p{N}_]/gu, '_')
    .slice(0, 32);

const emojis = fileWork<{ id: number }>('emoji', {
  // The file has to be uploaded first, because the emoji is created from the resulting address.
  // The name comes from the user's file: "my cat!.png" loses its extension and becomes "my_cat_".
  async add({ file, id, key }) {
    const { url } = await upload(file, file.name || 'emoji.png');
    await api.post(`/api/servers/${id}/emoji`, { url, name: emojiName(file.name), key });
  },
  going: () => 'Загрузка эмодзи…',
  done: () => toast('Эмодзи добавлены'),
});

export const resumeEmoji = emojis.resume;

/**
 * The upload button, the note and the remove buttons depend on the same right, so other members
 * see just the pictures and names.
 */
const drawSet = ({ items, max, can_manage: mayManage }: ServerEmojiSet): Html => html`
  ${pageIntro('smile', `${items.length} из ${max}`, 'Эмодзи сервера видят все и могут использовать все участники сервера — в сообщениях на этом и других серверах.')}
  ${
    mayManage &&
    html`
      <button type="button" class="btn primary wide" data-act="upload">${icon('upload', 20)}Загрузить эмодзи</button>
      <p class="note">PNG, GIF, WEBP, WEBM или TGS, до 512 КБ. Лучше квадрат 128×128.</p>`
  }
  <div class="srv-emojis">${each(
    items,
    (item) => html`
      <figure data-id="${item.id}">
        <div data-keep>${stickerEl(item, { size: 44 })}</div><figcaption>:${item.name || 'emoji'}:</figcaption>
        ${mayManage && html`<button type="button" class="icon-btn" data-act="remove" title="Удалить" aria-label="Удалить :${item.name || 'emoji'}:">${icon('close', 16)}</button>`}
      </figure>`,
  )}</div>`;

/** The page with a server's own emoji. */
export function openServerEmoji({ id }: Pick<Chat, 'id'>): void {
  const path = `/api/servers/${id}/emoji`;
  const body = h(html`<div class="page-body"></div>`);
  const { signal } = page({ title: 'Эмодзи сервера', chat: id, body });
  // The returned reload is shared by both actions below, so that the list comes from the server
  // and is never patched by hand.
  const { reload } = remote(body, { load: () => api.get(path, { as: serverEmoji }), draw: (set) => redraw(body, drawSet(set)), signal });

  const remove = async (emojiId: string | undefined) => {
    if (!(await confirmDlg('Удалить эмодзи?', '', 'Удалить', true))) return;
    // `finally`: if somebody else has already deleted the emoji, the request fails, and only a new list removes it here.
    await api.del(`${path}/${emojiId}`).finally(reload);
  };
  onActs(body, {
    async upload(button) {
      const files = await pickFiles(KINDS, true);
      // Of 25 chosen files, the first 20 are taken and the rest dropped. The list is loaded again
      // even after a failure, since some of the files may have been added before it.
      if (files.length) await busy(button, () => emojis.take(files.slice(0, MOST), { id }).finally(reload));
    },
    // The id stands on the figure around the button, not on the button itself.
    remove: (button) => void remove(button.closest<HTMLElement>('figure')?.dataset.id).catch(showError),
  });
}
