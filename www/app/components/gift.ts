import { fmt } from '#common/money';
import { own } from '#common/own';
import type { Gift, GiftCatalogItem, GiftTier } from '#common/types';
import { mediaUrl } from '#core/address';
import * as answers from '#core/answers-more';
import { api } from '#core/api';
import { bus } from '#core/bus';
import { onAdded } from '#kit/added';
import { animEmoji } from '#kit/emoji';
import { colour, type Html, html } from '#kit/html';
import './gift.css';

/** The fields of a gift that are drawn, in the catalogue, on a shelf or in a message. */
export type GiftFace = Partial<Gift & Pick<GiftCatalogItem, 'left'>>;

export const TIER: Record<GiftTier, string> = {
  common: 'Обычный',
  rare: 'Редкий',
  epic: 'Эпический',
  legendary: 'Легендарный',
  limited: 'Коллекционный',
};

export const RIB: Partial<Record<GiftTier, string>> = { rare: 'редкий', epic: 'эпик', legendary: 'легенда' };

/** The text of a gift's ribbon in the catalogue, if it has one. */
export function giftRibbon({ limit, left, serial, tier = 'common' }: GiftFace): string | undefined {
  if (limit && left != null) return left ? `${left} шт` : 'нет';
  if (serial) return `#${serial}`;
  return limit ? 'лимит' : own(RIB, tier);
}

/** The picture of a gift: its video, its image, or its emoji. */
export function giftArt({ media, media_type, emoji }: GiftFace, size = 64): Html {
  if (!media) return animEmoji(emoji || '🎁', size);
  const url = mediaUrl(media);
  if (media_type !== 'video') return html`<img class="ae" style="--s:${size}px" src="${url}" alt="" loading="lazy" decoding="async">`;
  return html`<span class="ae gift-film" style="--s:${size}px">${emoji || '🎁'}<video src="${url}" autoplay loop muted playsinline disablepictureinpicture></video></span>`;
}

// The emoji shows until the video plays, and stays when it can't.
onAdded('.gift-film > video', (film) => {
  film.addEventListener('playing', () => film.parentElement?.classList.add('plays'), { once: true });
  film.addEventListener('error', () => film.remove(), { once: true });
});

/** The colours of a gift, as a style. */
export const giftColours = ({ bg }: GiftFace): string => `--a:${colour(bg?.[0]) ?? '#ffe7b0'};--b:${colour(bg?.[1]) ?? '#ff9f0a'}`;

interface CardOptions {
  /** The size of the picture in pixels. */
  size?: number;
  /** `big` in a sheet, `chat` in a bubble. */
  cls?: 'big' | 'chat';
  ribbon?: string;
  price?: boolean;
  name?: boolean;
  foot?: Html;
}

export function giftCard(gift: GiftFace, { size = 78, cls, ribbon, price = true, name = true, foot }: CardOptions = {}): Html {
  const tier = own(TIER, gift.tier) ? gift.tier : 'common';
  return html`<span class="gift ${tier} ${cls}" style="${giftColours(gift)};--sz:${size}px">
    ${ribbon && html`<span class="gift-ribbon">${ribbon}</span>`}${giftArt(gift, size)}
    ${name && html`<span class="name">${gift.name || 'Подарок'}</span>`}
    ${price && !!gift.price && html`<span class="price">${animEmoji('💰', 15)}${fmt(gift.price)}</span>`}${foot}
  </span>`;
}

let catalog: GiftCatalogItem[] | undefined;
/** The request on its way, for all callers. */
let asking: Promise<GiftCatalogItem[]> | undefined;
let share: number | undefined;
/** Counts the changes of the catalogue. Answers from before a change are asked for again. */
let changes = 0;

export const forgetCatalog = (): void => {
  changes++;
  catalog = asking = undefined;
};

/** The gifts on sale. `fresh` asks the service again. */
export async function getCatalog(fresh = false): Promise<GiftCatalogItem[]> {
  if (catalog && !fresh) return catalog;
  const before = changes;
  const asked = (asking ??= api.get('/api/gifts/catalog', { as: answers.giftCatalog }));
  const answer = await asked.finally(() => {
    if (asking === asked) asking = undefined;
  });
  if (changes !== before) return getCatalog();
  return (catalog = answer);
}

const NEWS = ['ws:gifts_changed', 'resync'] as const;
for (const news of NEWS) {
  bus.on(news, () => {
    forgetCatalog();
    share = undefined;
  });
}

/** Runs when gifts, their prices or the resale share may have changed. */
export function onGiftNews(run: () => unknown, signal: AbortSignal): void {
  for (const news of NEWS) bus.on(news, run, { signal });
}

/** The percentage of its price that a gift brings when it is sold back. */
export async function sellPct(): Promise<number> {
  if (share !== undefined) return share;
  const before = changes;
  const answer = await api.get<{ pct: number }>('/api/gifts/sell-info').then(
    ({ pct }) => pct,
    () => undefined,
  );
  if (changes !== before) return sellPct();
  share = answer;
  return share ?? 80;
}

/** The line with a gift's rarity, in the colour of its tier. */
export const tierLine = (tier: string | undefined, more: string): Html =>
  html`<p class="gift-tier ${own(TIER, tier) ? tier : ''}">${own(TIER, tier)}${more}</p>`;
