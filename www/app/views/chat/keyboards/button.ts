import type { InlineButton } from '#common/types';
import { colour, type Html, html } from '#kit/html';
import { type IconName, icon } from '#kit/icons';
import './keyboards.css';

/** The looks and movements that bots may give their buttons. */
const STYLES = ['primary', 'success', 'danger', 'warning', 'secondary', 'dark', 'light'];
const EFFECTS = ['pulse', 'shine', 'glow', 'bounce', 'shake', 'rainbow'];

/** Brighter than this, a ground wants dark letters. */
const BRIGHT = 0.72;

/** How bright a colour is, from 0 to 1. */
function brightness(hex: string): number {
  const [red, green, blue] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  return (0.299 * red + 0.587 * green + 0.114 * blue) / 255;
}

/** A button that a bot has made, in the look that it chose. `attributes` say what it does, the mark what to expect. */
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
