/*
 * Builds the list of goods that the shop sells: avatar frames, whose keys and titles come from the
 * shared FRAMES, and chat backgrounds, which are described here in full with their CSS. Both end
 * up in GOODS as items with a key, type, title and price.
 */
import { FRAMES } from '#common/people/frames';
import type { ShopItem } from '#common/records/shop';

/** The prices of frames, in rubles. */
const FRAME_PRICES: Record<string, number> = {
  frame_gold: 290,
  frame_neon: 240,
  frame_fire: 290,
  frame_ice: 190,
  frame_rainbow: 240,
  frame_hearts: 190,
  frame_galaxy: 350,
  frame_crown: 490,
};

/**
 * One round patch of light that fades out: glow('20% 10%', '#3be0c2', 55) gives a circle at 20%
 * 10% that is transparent from 55% on. In a list of layers the first lies on top, and a plain
 * colour may only come last.
 */
const glow = (at: string, colour: string, reach: number): string => `radial-gradient(circle at ${at}, ${colour}, transparent ${reach}%)`;

/** Chat backgrounds. Never change a key: it is stored in the settings of buyers. */
const BACKGROUNDS: [key: string, title: string, price: number, css: string][] = [
  ['polar', 'Полярная ночь', 190, `${glow('20% 10%', '#3be0c2', 55)}, ${glow('90% 30%', '#6a5cff', 60)}, #0a1030`],
  ['bay', 'Закат над заливом', 190, 'linear-gradient(170deg, #35204f, #a63d5c 45%, #f0813c 78%, #ffc56b)'],
  ['lavender_field', 'Лавандовое поле', 190, 'linear-gradient(160deg, #8e6bff, #ffc2e8)'],
  ['mint', 'Мята', 150, 'linear-gradient(160deg, #0f7f78, #38d39a)'],
  ['white_nights', 'Белые ночи', 150, `${glow('75% 85%', '#ffd9b8', 50)}, linear-gradient(180deg, #8fa9d8, #d9d4ec 60%, #f6d9cf)`],
  [
    'notebook',
    'Тетрадь в клетку',
    90,
    'repeating-linear-gradient(0deg, #7fa6d855 0 1px, #0000 1px 22px), repeating-linear-gradient(90deg, #7fa6d855 0 1px, #0000 1px 22px), #f5f3ea',
  ],
  [
    'embers',
    'Угли костра',
    240,
    `${glow('50% 108%', '#ff7a1f', 46)}, ${glow('18% 100%', '#c4262e', 40)}, ${glow('84% 96%', '#8f1d3a', 42)}, #140a0c`,
  ],
  ['deep', 'Глубже не бывает', 240, `${glow('30% 0%', '#2fa8d8', 48)}, linear-gradient(180deg, #0c4a73, #06203c 55%, #020812)`],
];

/**
 * Each key in FRAMES needs a price above, and the Record type doesn't demand one. Keys must differ
 * across both kinds, because a purchase is stored and looked up by key alone.
 */
export const GOODS: ShopItem[] = [
  ...FRAMES.map(([key, title]): ShopItem => ({ key, type: 'frame', title, price: FRAME_PRICES[key] })),
  ...BACKGROUNDS.map(([key, title, price, css]): ShopItem => ({ key, type: 'bg', title, price, css })),
];
