import { bus } from '#core/bus';
import { native } from '#core/platform';
import { type Settings, saverActive, settings, type ThemeData } from '#core/settings';
import { $, colour } from './html';
import { scale } from './scale';

type Pair = [accent: string, second: string];

export const ACCENTS: Record<string, Pair> = {
  vantiro: ['#FF6A00', '#FF8A1F'],
  blue: ['#007AFF', '#0A84FF'],
  indigo: ['#5856D6', '#5E5CE6'],
  purple: ['#AF52DE', '#BF5AF2'],
  pink: ['#FF2D55', '#FF375F'],
  red: ['#FF3B30', '#FF453A'],
  orange: ['#FF9500', '#FF9F0A'],
  green: ['#34C759', '#30D158'],
  teal: ['#30B0C7', '#40C8E0'],
  gold: ['#C9971C', '#F2B930'],
  aurora: ['#00A6A6', '#7B61FF'],
  sunset: ['#FF5E3A', '#FF2A68'],
  night: ['#1F2A5A', '#4F5BD5'],
};

/** Offered to premium users only. */
export const PREMIUM_ACCENTS = ['gold', 'aurora', 'sunset', 'night'];

const channels = (hex: string): number[] => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));

/** The first colour, moved towards the second by a fraction. */
function mix(from: string, to: string, part: number): string {
  const target = channels(to);
  const mixed = channels(from).map((value, i) => Math.round(value + part * (target[i] - value)));
  return `#${mixed.map((value) => value.toString(16).padStart(2, '0')).join('')}`;
}

const clear = (hex: string, opacity: number): string => `rgba(${channels(hex).join(',')},${opacity})`;

/** The colours that a theme's own ones are completed with when it leaves out ground or text. */
const GROUND = { dark: { bg: '#08080a', text: '#f6f5f4' }, light: { bg: '#f5f5f7', text: '#131315' } };

/** A theme may come from a stranger: only real colours count. */
function themeColours(theme: ThemeData): Record<string, string> {
  const own = (key: keyof ThemeData): string | null => colour(theme[key]);
  const base = GROUND[theme.base === 'light' ? 'light' : 'dark'];
  const bg = own('bg') ?? base.bg;
  const text = own('text') ?? base.text;
  const bg2 = own('bg2');
  const elev = own('elev');
  const text2 = own('text2');
  return {
    '--bg': bg,
    '--bg2': bg2 ?? mix(bg, text, 0.04),
    '--card': own('card') ?? mix(bg, text, 0.07),
    '--elev': elev ?? mix(bg, text, 0.1),
    '--elev2': mix(elev ?? bg, text, 0.16),
    '--text': text,
    '--text2': text2 ?? mix(text, bg, 0.38),
    '--text3': mix(text2 ?? text, bg, 0.45),
    '--bubble-in': own('bubble_in') ?? mix(bg, text, 0.1),
    '--bubble-in-text': own('bubble_in_text') ?? text,
    '--bubble-out-text': own('bubble_out_text') ?? '#ffffff',
    '--line': clear(text, 0.07),
    '--line2': clear(text, 0.12),
    '--glass': clear(bg, 0.78),
    '--glass-line': clear(text, 0.08),
    '--chat-bg': bg2 ?? bg,
  };
}

const THEMED = Object.keys(themeColours({}));

const lighter = (accent: string): string => mix(accent, '#ffffff', 0.18);

function accents({ accent, customAccent }: Settings, theme: ThemeData | null): Pair {
  const own = colour(theme?.accent) ?? (accent === 'custom' ? colour(customAccent) : null);
  if (own) return [own, colour(theme?.accent2) ?? lighter(own)];
  return Object.hasOwn(ACCENTS, accent) ? ACCENTS[accent] : ACCENTS.vantiro;
}

/** The theme word and the style variables of the root element that the settings come to; null takes a variable away. */
export function look(wanted: Settings, systemLight: boolean): { theme: 'dark' | 'light'; vars: Record<string, string | null> } {
  const custom = colour(wanted.customTheme?.accent) ? wanted.customTheme! : null;
  const light = custom ? custom.base === 'light' : wanted.theme === 'light' || (wanted.theme === 'auto' && systemLight);
  const [accent, second] = accents(wanted, custom);
  const radius = [custom?.radius, wanted.bubbleRadius, 18].find((value) => Number.isFinite(value));
  return {
    theme: light ? 'light' : 'dark',
    vars: {
      ...(custom ? themeColours(custom) : Object.fromEntries(THEMED.map((name) => [name, null]))),
      '--accent': accent,
      '--accent2': second,
      '--accent-rgb': channels(accent).join(','),
      '--bubble-r': `${radius}px`,
      '--fs': `${wanted.fontSize}px`,
    },
  };
}

const VIEWPORT = 'viewport-fit=cover, interactive-widget=resizes-content';

/** Brings the settings onto the page. */
export function applySettings(): void {
  const root = document.documentElement;
  const { theme, vars } = look(settings, matchMedia('(prefers-color-scheme: light)').matches);
  root.dataset.theme = theme;
  for (const [name, value] of Object.entries(vars)) root.style.setProperty(name, value);
  const classes = {
    lite: settings.liteMode,
    'a11y-contrast': settings.contrast,
    'no-anim': !settings.animations || settings.reduceMotion,
    'data-saver': saverActive(),
  };
  for (const [name, on] of Object.entries(classes)) root.classList.toggle(name, on);

  document.body.style.zoom = scale() === 1 ? '' : String(scale());
  const size = settings.zoomable ? 'initial-scale=1' : 'initial-scale=1, maximum-scale=1, user-scalable=no';
  $('meta[name="viewport"]')?.setAttribute('content', `width=device-width, ${size}, ${VIEWPORT}`);
  const ground = getComputedStyle(root).getPropertyValue('--bg').trim();
  $('meta[name="theme-color"]')?.setAttribute('content', ground);
  native('setTheme', theme, ground);
}

bus.on('settings', applySettings);
