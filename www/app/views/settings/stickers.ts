/*
 * Shows the user's sticker packs as a list in which they can be opened, added and removed. The
 * list comes from the server through remote, and the last answer is kept in packs, where the
 * actions look up the pack of the tapped row. Adding and removing don't touch the list themselves:
 * they announce 'stickers:changed', and the page reloads on that event, wherever it came from.
 */
import { LENGTHS } from '#common/limits';
import type { StickerPack } from '#common/types';
import { stickerPacks } from '#core/answers-more';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { inTurn } from '#core/wishes';
import { busy, onActs } from '#kit/actions';
import { confirmDlg, promptDlg } from '#kit/dialog';
import { $, each, type Html, html } from '#kit/html';
import { icon } from '#kit/icons';
import { page } from '#kit/pages';
import { remote } from '#kit/remote';
import { stickerEl } from '#media/sticker';
import { makePack } from '#media/stickerpacks';
import { openStickerPack } from '#screens';
import './settings.css';

/**
 * The data-id on the row is what packAt uses to find the pack for both buttons. The first sticker
 * is the cover, so the count is the others plus one: three stickers give 2 + 1. An empty pack has
 * no cover, and shows an icon and 0.
 */
const packRow = ({ id, title, stickers: [first, ...others] }: StickerPack): Html => html`
  <div class="item" data-id="${id}">
    <button type="button" class="item-main" data-act="open">
      ${first ? stickerEl(first, { size: 44, play: false }) : html`<span class="tile orange set-empty-pack">${icon('sticker', 22)}</span>`}
      <span class="grow"><span class="name">${title}</span><small>${first ? others.length + 1 : 0} шт.</small></span>
    </button>
    <button type="button" class="icon-btn set-end" data-act="remove" aria-label="Удалить набор ${title}">${icon('trash', 20)}</button>
  </div>`;

const none = html`<div class="item"><span class="grow">Наборов пока нет</span></div>`;

/** The page with the user's sticker packs. */
export function stickerPage(): void {
  const { el, signal } = page({
    title: 'Стикеры',
    body: html`
      <div class="page-body">
        <h2 class="section set-first">Мои наборы</h2>
        <div class="list"></div>
        <button type="button" class="btn wide set-after" data-act="add">${icon('plus', 20)}Новый набор</button>
        <p class="note">Добавляйте свои картинки (PNG/WebP с прозрачным фоном выглядят лучше всего) в набор через панель стикеров в чате или долгим нажатием на фото → «Добавить в стикеры».</p>
      </div>`,
  });
  let packs: StickerPack[] = [];
  const list = remote<StickerPack[]>($('.list', el)!, {
    load: () => api.get('/api/stickers', { as: stickerPacks, signal }),
    draw(answer) {
      packs = answer;
      return packs.length ? html`${each(packs, packRow)}` : none;
    },
    signal,
  });
  // The attribute is text, so the id is turned into text before comparing. Outside a row, or for a
  // pack that is not in the last answer, the result is undefined.
  const packAt = (element: Element) => packs.find(({ id }) => String(id) === element.closest<HTMLElement>('[data-id]')?.dataset.id);
  // The event is sent only after the request succeeds. If it fails, the await throws first and the
  // list is not reloaded.
  const change = (button: HTMLElement, run: () => Promise<unknown>) =>
    busy(button, async () => {
      await run();
      bus.emit('stickers:changed');
    });

  bus.on('stickers:changed', () => void list.reload(), { signal });
  onActs(el, {
    async open(row) {
      const pack = packAt(row);
      // A pack without stickers has nothing to show, so a tap on it does nothing.
      if (pack?.stickers.length) await openStickerPack(pack.id);
    },
    async add(button) {
      const title = await promptDlg('Новый набор', '', 'Название', false, LENGTHS.pack);
      if (title) await change(button, () => makePack(title));
    },
    async remove(button) {
      // The pack is looked up before the question is asked, so the id to delete stays the same
      // even if the list reloads while the dialog is open.
      const pack = packAt(button);
      if (pack && (await confirmDlg('Удалить набор?', pack.title, 'Удалить', true)))
        await change(button, () => inTurn(`pack ${pack.id}`, () => api.del(`/api/stickers/packs/${pack.id}`)));
    },
  });
}
