/*
 * Turns the application's CSS variables into the `#rrggbb` palette that mini-apps receive.
 * `themeParams` reads them from the computed style of the root element and passes them through
 * `toHex`, which answers with a fixed colour where a variable is empty or has a form it can't
 * convert.
 */
import type { ThemeParams } from './messages';

/**
 * One channel as two hex digits: 10 gives "a", padded to "0a", and anything above 255 ends as
 * "ff".
 */
const two = (part: string): string =>
  Math.min(255, Math.round(Number(part)))
    .toString(16)
    .padStart(2, '0');

/** Converts a CSS colour to `#rrggbb`, or returns the fallback. */
export function toHex(colour: string | null | undefined, fallback: string): string {
  const text = colour ?? '';
  if (/^#[\da-f]{6}$/i.test(text)) return text.toLowerCase();
  if (/^#[\da-f]{3}$/i.test(text)) return text.toLowerCase().replace(/[\da-f]/g, '$&$&');
  // Only three numbers are taken, so an alpha value is dropped: `rgba(10, 20, 30, 0.5)` becomes
  // `#0a141e`.
  const [, ...parts] = /rgba?\((\d+\.?\d*)[,\s]+(\d+\.?\d*)[,\s]+(\d+\.?\d*)/i.exec(text) ?? [];
  return parts.length ? `#${parts.map(two).join('')}` : fallback;
}

/** The present colours of the application, for mini-apps. */
export function themeParams(): ThemeParams {
  const root = document.documentElement;
  const style = getComputedStyle(root);
  const light = root.dataset.theme === 'light';
  const own = (name: string): string => style.getPropertyValue(name).trim();
  const either = (colour: string, inDark: string, inLight: string): string => toHex(colour, light ? inLight : inDark);

  const ground = either(own('--bg'), '#000000', '#ffffff');
  const bar = either(own('--bg2'), '#1c1c1e', '#f2f2f7');
  const accent = toHex(own('--accent'), '#ff6a00');
  const hint = toHex(own('--text2'), '#8e8e93');
  return {
    bg_color: ground,
    text_color: either(own('--text'), '#ffffff', '#000000'),
    hint_color: hint,
    link_color: accent,
    button_color: accent,
    button_text_color: '#ffffff',
    secondary_bg_color: either(own('--bg2') || own('--card'), '#1c1c1e', '#f2f2f7'),
    header_bg_color: ground,
    bottom_bar_bg_color: bar,
    accent_text_color: accent,
    section_bg_color: either(own('--card'), '#1c1c1e', '#ffffff'),
    section_header_text_color: hint,
    subtitle_text_color: hint,
    destructive_text_color: '#ff453a',
  };
}
