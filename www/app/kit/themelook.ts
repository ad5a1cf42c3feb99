import type { ThemeData } from '#common/records/themes';
import { brightness, channels, lighter, mix } from './colours';
import { colour } from './html';
import type { Look } from './theme';

/**
 * The look of a custom theme. It may come from a stranger, with white text on white. Only valid colours count, and each is changed only
 * as far as readable text needs.
 */

/** From 1 for equal colours to 21 for black on white. */
export function contrast(one: string, other: string): number {
  const [darker, brighter] = [brightness(one), brightness(other)].sort((a, b) => a - b);
  return (brighter + 0.05) / (darker + 0.05);
}

const READS = 4.6;
const CLEAR = 7.5;

/** The colour itself if its contrast with the others suffices, else the nearest sufficient one on the way to an aim. */
function readable(own: string, others: string[], aims = ['#000000', '#ffffff'], reads = READS): string {
  let best = own;
  let most = 0;
  for (let step = 0; step <= 20; step++)
    for (const aim of aims) {
      const found = mix(own, aim, step / 20);
      const least = Math.min(...others.map((other) => contrast(found, other)));
      if (least >= reads) return found;
      if (least > most) [best, most] = [found, least];
    }
  return best;
}

/** The same for main text. If it has to change at all, it gets more than the least contrast. */
const clearly = (own: string, other: string, aims?: string[]): string =>
  readable(own, [other], aims, contrast(own, other) < READS ? CLEAR : READS);

/** The lightness (0 to 100) at which text of any hue is readable on these backgrounds. */
function lightnessOn(grounds: string[], light: boolean): number {
  const values = grounds.map(brightness);
  const needed = light ? (Math.min(...values) + 0.05) / READS - 0.05 : (Math.max(...values) + 0.05) * READS - 0.05;
  const lightness = Math.round(116 * Math.cbrt(Math.min(1, Math.max(0, needed))) - 16);
  return light ? Math.min(41, lightness) : Math.max(68, lightness);
}

/** A lightness for `lch()` that keeps at least, or at most, this value. */
const tone = (lightness: number, light: boolean): string => `${light ? 'min' : 'max'}(l, ${lightness})`;

/** The chroma that such text can have. Near black and white there is little, and browsers would change the lightness instead. */
function vivid(lightness: number, light: boolean): number {
  if (light) return Math.min(78, lightness * 1.8);
  return lightness > 68 ? (100 - lightness) * 2 : 130;
}

/** A layer over premium names: the less contrast the background allows, the more of it. */
const veil = (lightness: number, light: boolean): string =>
  light ? `rgba(0,0,0,${(0.95 - lightness * 0.0128).toFixed(2)})` : `rgba(255,255,255,${((lightness - 68) / 32).toFixed(2)})`;

/** Defaults for themes without background or text, and the colours of states. The style sheets have the same. */
const USUAL = {
  dark: { bg: '#08080a', text: '#f6f5f4', danger: '#ff6b61', ok: '#36d07a', warn: '#ffc34d' },
  light: { bg: '#f5f5f7', text: '#131315', danger: '#b92216', ok: '#117a45', warn: '#8a5a00' },
};

const clear = (hex: string, opacity: number): string => `rgba(${channels(hex).join(',')},${opacity})`;

/** The text colour on an accent. */
const lettersOn = (accent: string): string => (brightness(accent) > 0.18 ? '#0e0e0e' : '#ffffff');

function accents(accent: string, second: string | null): Record<string, string> {
  const letters = lettersOn(accent);
  return {
    '--accent': accent,
    // Both have the same text on them.
    '--accent2': readable(second ?? lighter(accent), [letters], [accent], 2.5),
    '--accent-rgb': channels(accent).join(','),
  };
}

/**
 * The text colour of the user's own bubbles. Their background is the accent, shaded away from the text, so the text must be clearly dark
 * or bright.
 */
function ownLetters(wanted: string, accent: string): string {
  const bright = brightness(wanted) > 0.18 && brightness(accent) < 0.75;
  return bright ? readable(wanted, ['#000000'], ['#ffffff'], 18) : readable(wanted, ['#ffffff'], ['#000000'], 12.5);
}

/** The look of a theme. With high contrast, secondary text gets as much contrast as the main text. */
export function themeLook(theme: ThemeData, highContrast = false): Look {
  const reads = highContrast ? CLEAR : READS;
  const own = (key: keyof ThemeData): string | null => colour(theme[key]);
  const base = USUAL[theme.base === 'light' ? 'light' : 'dark'];
  const bg = own('bg') ?? base.bg;
  const text = clearly(own('text') ?? base.text, bg);
  // A theme may call itself dark and be white.
  const light = brightness(text) < brightness(bg);
  const usual = USUAL[light ? 'light' : 'dark'];

  const under = (ground: string) => clearly(ground, text, [bg]);
  const bg2 = under(own('bg2') ?? mix(bg, text, 0.04));
  const card = under(own('card') ?? mix(bg, text, 0.07));
  const elev = under(own('elev') ?? mix(bg, text, 0.1));
  const grounds = [bg, bg2, card, elev];
  const text2 = readable(own('text2') ?? mix(text, bg, 0.38), grounds, [text], reads);

  // A switch that is on must stand out from its background.
  const wanted = readable(own('accent') ?? '#ff6a00', grounds, [text], 1.5);
  // On some middle shades, neither dark nor white text is readable.
  const accent = readable(wanted, [lettersOn(wanted)], undefined, 4.5);
  const bubble = own('bubble_in') ?? mix(bg, text, 0.1);
  const words = clearly(own('bubble_in_text') ?? text, bubble);
  // Other people's bubbles may be white in a dark application.
  const lightBubble = brightness(words) < brightness(bubble);
  const [onPage, onBubble] = [lightnessOn(grounds, light), lightnessOn([bubble], lightBubble)];
  const state = (name: 'danger' | 'ok' | 'warn') => readable(usual[name], [...grounds, bubble]);
  return {
    theme: light ? 'light' : 'dark',
    vars: {
      ...accents(accent, own('accent2')),
      ...(Number.isFinite(theme.radius) && { '--bubble-r': `${Math.min(28, Math.max(0, theme.radius!))}px` }),
      '--bg': bg,
      '--bg2': bg2,
      '--card': card,
      '--elev': elev,
      // Counters have secondary text on this colour.
      '--elev2': readable(mix(elev, text, 0.16), [text, text2], [elev], 3.6),
      '--float': under(light ? mix(card, '#ffffff', 0.6) : mix(elev, text, 0.06)),
      '--text': text,
      '--text2': text2,
      '--text3': readable(mix(own('text2') ?? text, bg, 0.45), grounds, [text], reads),
      '--bubble-in': bubble,
      '--bubble-in-text': words,
      '--bubble-in-soft': readable(mix(words, bubble, 0.3), [bubble], [words], reads),
      '--bubble-in-tone': tone(onBubble, lightBubble),
      '--bubble-out-text': ownLetters(own('bubble_out_text') ?? '#ffffff', accent),
      '--tone': tone(onPage, light),
      '--vivid': `${Math.min(vivid(onPage, light), vivid(onBubble, lightBubble))}`,
      '--name-veil': veil(onPage, light),
      '--danger': state('danger'),
      '--ok': state('ok'),
      '--warn': state('warn'),
      '--line': clear(text, 0.07),
      '--line2': clear(text, 0.12),
      '--glass': clear(bg, 0.78),
      '--glass-line': clear(text, 0.08),
      '--chat-bg': own('bg2') ? bg2 : bg,
    },
  };
}
