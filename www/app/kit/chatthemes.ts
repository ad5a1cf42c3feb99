/*
 * Holds the chat backgrounds as ready CSS strings, built once when the module loads. `tile` draws
 * a line pattern as an inline SVG, and `sloped` lays it over a slanted gradient; the dark night
 * theme sets it on a radial gradient instead. `themeFor` looks a theme up by its key and accepts
 * own keys only, so a name such as `constructor` gives null rather than an inherited function.
 */
import { LOGO_PATH } from './logo';

export interface ChatTheme {
  name: string;
  emoji: string;
  /** `#rrggbb`, and `rgb` as "r,g,b" for colours with an opacity. */
  accent: string;
  /**
   * Keep this equal to `accent` by hand, as nothing derives one from the other: `#0a84ff` is
   * 10,132,255.
   */
  rgb: string;
  /** Backgrounds of the conversation, as CSS. */
  light: string;
  dark: string;
}

const tile = (colour: string): string => {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="120" height="120" fill="none" stroke="${colour}" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"><path transform="translate(14 14) scale(.3)" vector-effect="non-scaling-stroke" d="${LOGO_PATH}"/><path d="M88 18Q89.5 23.5 95 25 89.5 26.5 88 32 86.5 26.5 81 25 86.5 23.5 88 18ZM20 92l6 6M26 92l-6 6M98 96Q102 90 106 96"/><circle cx="70" cy="80" r="6"/></svg>`;
  // The SVG's own double quotes would end the quoted `url` early, and the `#` of a hex colour
  // would begin a fragment, so the text is percent-encoded.
  return `url("data:image/svg+xml,${encodeURIComponent(svg)}")`;
};

/**
 * The first layer of a CSS background lies on top, so the pattern has to come before the gradient,
 * which would otherwise cover it.
 */
const sloped = (pattern: string, from: string, middle: string, to: string): string =>
  `${tile(pattern)}, linear-gradient(160deg, ${from}, ${middle} 55%, ${to})`;

/** The colour themes of chats, in the order of the picker. */
export const CHAT_THEMES: Readonly<Record<string, ChatTheme>> = {
  ocean: {
    name: 'Океан',
    emoji: '🌊',
    accent: '#0a84ff',
    rgb: '10,132,255',
    light: sloped('rgba(10,132,255,0.12)', '#dff1ff', '#c7e4ff', '#e7f3ff'),
    dark: sloped('rgba(80,170,255,0.12)', '#04182e', '#0a2440', '#061423'),
  },
  sunset: {
    name: 'Закат',
    emoji: '🌅',
    accent: '#ff6b3d',
    rgb: '255,107,61',
    light: sloped('rgba(255,107,61,0.13)', '#fff0e0', '#ffd9cc', '#ffe9f0'),
    dark: sloped('rgba(255,140,90,0.12)', '#2a1208', '#3a1520', '#1d0c10'),
  },
  forest: {
    name: 'Лес',
    emoji: '🌲',
    accent: '#2fa84f',
    rgb: '47,168,79',
    light: sloped('rgba(47,168,79,0.14)', '#e6f7e6', '#d3efd8', '#eef8ea'),
    dark: sloped('rgba(80,200,110,0.12)', '#08200f', '#0d2a16', '#06160b'),
  },
  lavender: {
    name: 'Лаванда',
    emoji: '💜',
    accent: '#8e5cf7',
    rgb: '142,92,247',
    light: sloped('rgba(142,92,247,0.13)', '#f1e9ff', '#e5dbff', '#f7efff'),
    dark: sloped('rgba(170,130,255,0.12)', '#160c2c', '#211239', '#100822'),
  },
  candy: {
    name: 'Конфета',
    emoji: '🍬',
    accent: '#ff3b8d',
    rgb: '255,59,141',
    light: sloped('rgba(255,59,141,0.12)', '#ffe6f2', '#ffd6ea', '#fff0f7'),
    dark: sloped('rgba(255,100,170,0.12)', '#2a0918', '#360c22', '#1c0611'),
  },
  gold: {
    name: 'Золото',
    emoji: '✨',
    accent: '#d99a00',
    rgb: '217,154,0',
    light: sloped('rgba(217,154,0,0.15)', '#fff8e1', '#ffefc2', '#fffaeb'),
    dark: sloped('rgba(240,190,60,0.12)', '#211804', '#2d2106', '#171003'),
  },
  night: {
    name: 'Ночь',
    emoji: '🌙',
    accent: '#5e5ce6',
    rgb: '94,92,230',
    light: sloped('rgba(94,92,230,0.13)', '#e9e9fb', '#dcdcf7', '#eeeefc'),
    dark: `${tile('rgba(130,128,255,0.12)')}, radial-gradient(circle at 20% 15%, #1d1b44, #05050f 70%)`,
  },
  mint: {
    name: 'Мята',
    emoji: '🌿',
    accent: '#00a99d',
    rgb: '0,169,157',
    light: sloped('rgba(0,169,157,0.13)', '#e0faf6', '#cdf3ee', '#ecfcf9'),
    dark: sloped('rgba(60,210,195,0.12)', '#04201d', '#072b27', '#031513'),
  },
};

/** The theme of a chat, or null if there is none of this name. */
export const themeFor = (key: string | null | undefined): ChatTheme | null =>
  key && Object.hasOwn(CHAT_THEMES, key) ? CHAT_THEMES[key] : null;
