import { plural } from '#common/format';
import type { PackType, Sticker } from '#common/types';
import { each, type Html, html } from '#kit/html';
import { stickerEl } from '#media/sticker';
import './packs.css';

/** What a pack holds: the heading over it, and the noun after one, two and five. */
export const TYPE: Record<PackType, { title: string; nouns: [one: string, few: string, many: string] }> = {
  stickers: { title: 'Стикеры', nouns: ['стикер', 'стикера', 'стикеров'] },
  emoji: { title: 'Эмодзи', nouns: ['эмодзи', 'эмодзи', 'эмодзи'] },
};

/** "12 стикеров", which never breaks across lines. */
export const countText = (count: number, type: PackType = 'stickers'): string => plural(count, ...TYPE[type].nouns).replace(' ', '\u00A0');

/** All that is in a pack, each in a cell of its own. */
export const packGrid = (items: readonly Sticker[], type: PackType = 'stickers'): Html =>
  html`<div class="pack-grid ${type}">${each(items, (item) => stickerEl(item, { size: '100%' }))}</div>`;
