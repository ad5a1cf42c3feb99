import { plural } from '#common/format';
import type { PackType, Sticker } from '#common/types';
import { each, type Html, html } from '#kit/html';
import { stickerEl } from '#media/sticker';
import './packs.css';

/** The heading of a pack, and the noun after one, two and five. */
export const TYPE: Record<PackType, { title: string; nouns: [one: string, few: string, many: string] }> = {
  stickers: { title: 'Стикеры', nouns: ['стикер', 'стикера', 'стикеров'] },
  emoji: { title: 'Эмодзи', nouns: ['эмодзи', 'эмодзи', 'эмодзи'] },
};

/** "12 стикеров", with a space that never breaks. */
export const countText = (count: number, type: PackType = 'stickers'): string => plural(count, ...TYPE[type].nouns).replace(' ', '\u00A0');

export const packGrid = (items: readonly Sticker[], type: PackType = 'stickers'): Html =>
  html`<div class="pack-grid ${type}">${each(items, (item) => stickerEl(item, { size: '100%' }))}</div>`;
