import type { InlineButton } from '#common/types';
import { colour, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import './keyboards.css';

/** The styles and animations that bots can choose. */
const STYLES = ['primary', 'success', 'danger', 'warning', 'secondary', 'dark', 'light'];
const EFFECTS = ['pulse', 'shine', 'glow', 'bounce', 'shake', 'rainbow'];

/** On a background brighter than this, the letters are dark. */
const BRIGHT = 0.72;

/** The perceived brightness of a colour, from 0 to 1. */
function brightness(hex: string): number {
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
}

/** A button with the look that its bot has chosen. `mark` is a small icon that tells what it does, as opening a link. */
export function keyHtml(
  { text, icon: sign, style = '', color, color2, effect = '' }: InlineButton,
  attributes: Html,
  mark?: IconName,
): Html {
  const ground = colour(color);
  const look = ground ? 'own' : STYLES.includes(style) && style;
  const colours =
    ground && html`style="--a:${ground};--b:${colour(color2) ?? ground};--on:${brightness(ground) > BRIGHT ? '#111' : '#fff'}"`;
  return html`<button class="${['kb', look, EFFECTS.includes(effect) && `fx-${effect}`].filter(Boolean).join(' ')}" ${colours} ${attributes}>${sign && `${sign} `}${text}${mark && icon(mark, 12)}</button>`;
}
