/*
 * Turns the settings into a theme name, CSS variables and classes on the root element. `look`
 * computes the usual look without touching the page; `applySettings` lays a custom theme over it,
 * writes the result and tells the browser and the native side the background colour. Importing the
 * module also subscribes to the `settings` event, so each such event applies the settings anew.
 */
import { bus } from '#core/bus';
import { native } from '#core/platform';
import { type Settings, saverActive, settings } from '#core/settings';
import { brightness, channels, lighter, mix } from './colours';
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

export const PREMIUM_ACCENTS = ['gold', 'aurora', 'sunset', 'night'];

/** Moves an accent colour away from black or white until switches and counters are visible. */
function visible(own: string, light: boolean): string {
  // Each step mixes from `own` and not from the last result, so the shares don't add up. Black in
  // a dark theme becomes #404040 at 25% white, the first step with a brightness of at least 0.045.
  let seen = own;
  for (let part = 0.05; light ? brightness(seen) > 0.65 : brightness(seen) < 0.045; part += 0.05)
    seen = mix(own, light ? '#000000' : '#ffffff', part);
  return seen;
}

function accents({ accent, customAccent }: Settings, light: boolean): Pair {
  const own = accent === 'custom' && colour(customAccent);
  if (own) {
    const seen = visible(own, light);
    return [seen, lighter(seen)];
  }
  // An invalid colour of one's own ends here too, as `custom` is no key of ACCENTS. hasOwn keeps
  // out inherited names such as `toString`, which a plain lookup would find.
  return Object.hasOwn(ACCENTS, accent) ? ACCENTS[accent] : ACCENTS.vantiro;
}

export interface Look {
  theme: 'dark' | 'light';
  /** CSS variables. */
  vars: Record<string, string>;
}

/** The look that the settings give, without custom themes. */
export function look(wanted: Settings, systemLight: boolean): Look {
  // Whatever is neither `light` nor `auto` counts as dark.
  const light = wanted.theme === 'light' || (wanted.theme === 'auto' && systemLight);
  const [accent, second] = accents(wanted, light);
  const { bubbleRadius: radius } = wanted;
  return {
    theme: light ? 'light' : 'dark',
    vars: {
      '--accent': accent,
      '--accent2': second,
      '--accent-rgb': channels(accent).join(','),
      '--bubble-r': `${Number.isFinite(radius) ? radius : 18}px`,
      '--fs': `${wanted.fontSize}px`,
    },
  };
}

const VIEWPORT = 'viewport-fit=cover, interactive-widget=resizes-content';

/** Few people have custom themes, so their module loads only when it is needed. */
let themes: typeof import('./themelook') | undefined;

/** The CSS variables that were set by `applySettings`. */
let given: string[] = [];

/** Applies the settings to the page: at once, unless the module of custom themes has to load. */
export async function applySettings(): Promise<void> {
  // A function, because the settings may change while the module loads, and the theme is checked
  // again afterwards. After a failed load `themes` stays undefined, so the next call tries again.
  const hasTheme = () => !!colour(settings.customTheme?.accent);
  // If the module fails to load, the colours without a theme stay.
  if (hasTheme()) themes ??= await import('./themelook').catch(() => undefined);

  const root = document.documentElement;
  const usual = look(settings, matchMedia('(prefers-color-scheme: light)').matches);
  const own = themes && hasTheme() ? themes.themeLook(settings.customTheme!, settings.contrast) : usual;
  const { theme } = own;
  // The theme wins, but `--fs` comes only from the settings, and so does `--bubble-r` when the
  // theme has no radius.
  const vars = { ...usual.vars, ...own.vars };
  root.dataset.theme = theme;
  // Without this, colours such as `--bg` would outlast the theme that set them, since inline
  // values on the root override those of the style sheets there.
  for (const name of given) if (!(name in vars)) root.style.removeProperty(name);
  for (const [name, value] of Object.entries(vars)) root.style.setProperty(name, value);
  given = Object.keys(vars);
  const classes = {
    lite: settings.liteMode,
    'a11y-contrast': settings.contrast,
    'no-anim': !settings.animations || settings.reduceMotion,
    'data-saver': saverActive(),
    enlarged: scale() > 1.2,
  };
  for (const [name, on] of Object.entries(classes)) root.classList.toggle(name, on);

  document.body.style.zoom = scale() === 1 ? '' : String(scale());
  root.style.setProperty('--scale', String(scale()));
  const size = settings.zoomable ? 'initial-scale=1' : 'initial-scale=1, maximum-scale=1, user-scalable=no';
  $('meta[name="viewport"]')?.setAttribute('content', `width=device-width, ${size}, ${VIEWPORT}`);
  // Read only after the theme and variables are set: without a custom theme, nothing here sets
  // `--bg`, and it has to come from the style sheets.
  const ground = getComputedStyle(root).getPropertyValue('--bg').trim();
  $('meta[name="theme-color"]')?.setAttribute('content', ground);
  native('setTheme', theme, ground);
}

bus.on('settings', () => void applySettings());
