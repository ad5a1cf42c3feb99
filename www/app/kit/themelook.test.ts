/*
 * Feeds themes with clashing colours to `themeLook` and measures the contrast that results in the
 * browser. `faults` puts the variables on an element, lets the real style sheet resolve them, and
 * compares the letters and grounds listed in PAIRS. A theme passes when no pair falls below its
 * least contrast.
 */
import '/www/styles/index.css';
import { expect, test } from 'vitest';
import type { ThemeData } from '#common/records/themes';
import { h, html } from './html';
import { contrast, themeLook } from './themelook';

/**
 * One pixel is enough to turn any notation the browser knows into plain red, green and blue.
 */
const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;

/** A CSS colour as `#rrggbb`. */
function seen(value: string): string {
  // Opaque colours are needed here: a translucent one would mix with what the previous call
  // painted.
  pen.fillStyle = value;
  pen.fillRect(0, 0, 1, 1);
  return `#${[...pen.getImageData(0, 0, 1, 1).data.slice(0, 3)].map((part) => part.toString(16).padStart(2, '0')).join('')}`;
}

/** Text colours, the backgrounds on which they appear, and the least contrast between them. */
const PAIRS: [letters: string[], grounds: string[], least: number][] = [
  [['text', 'text2', 'text3', 'accent-text'], ['bg', 'bg2', 'card', 'elev', 'chat-bg'], 4.45],
  [['danger', 'ok', 'warn'], ['bg', 'bg2', 'card', 'elev', 'bubble-in'], 3],
  [['text', 'text2'], ['elev2'], 3.5],
  [['text'], ['float'], 4],
  [['bubble-in-text', 'bubble-in-soft', 'bubble-in-key'], ['bubble-in'], 4],
  [['bubble-out-text'], ['bubble-out'], 4],
  [['on-accent'], ['accent'], 4.4],
  [['on-accent'], ['accent2'], 2.5],
  // A switch that is on must stand out from its background.
  [['accent'], ['card', 'elev'], 1.4],
];

/** The pairs with too little contrast. */
function faults(theme: ThemeData): string[] {
  const { theme: word, vars } = themeLook(theme);
  // Some names in PAIRS, such as `on-accent`, `accent-text` and `bubble-out`, are not among the
  // variables from themeLook. They have to come from index.css, which is why the element also
  // carries `data-theme`.
  const element = h(html`<i data-theme="${word}" style="${Object.entries(vars).map(([name, value]) => `${name}:${value};`)}"></i>`);
  // Styles resolve only for an element in the document.
  document.body.append(element);
  const { style } = element;
  const colourOf = (name: string) => {
    // Using the variable as a text colour makes the browser work out nested variables and
    // functions. Every call overwrites the last, so the value is read at once.
    style.color = `var(--${name})`;
    return seen(getComputedStyle(element).color);
  };
  // Every letter colour meets every ground of its row, so the first row alone gives 4 × 5 = 20
  // checks.
  const found = PAIRS.flatMap(([letters, grounds, least]) =>
    letters.flatMap((letter) =>
      grounds.map((ground) => ({ what: `${letter} on ${ground}`, is: contrast(colourOf(letter), colourOf(ground)), least })),
    ),
  );
  element.remove();
  // Rounding is only for the message: 4.43 fails against 4.45 and is reported as 4.4.
  return found.filter(({ is, least }) => is < least).map(({ what, is }) => `${what}: ${is.toFixed(1)}`);
}

const accent = '#ff6a00';

test.each<[string, ThemeData]>([
  ['an accent alone', { accent }],
  ['a shade on which hardly any letters read', { accent: '#7c5cff' }],
  ['white on white', { accent: '#ffffff', accent2: '#ffffff', base: 'light', bg: '#ffffff', text: '#ffffff', text2: '#fefefe' }],
  ['black on black', { accent: '#000000', bg: '#000000', text: '#000000', bubble_in: '#000000', bubble_in_text: '#000000' }],
  ['one grey', { accent: '#808080', bg: '#808080', bg2: '#808080', card: '#808080', text: '#808080', bubble_out_text: '#808080' }],
  ['dark by its word, white in truth', { accent, base: 'dark', bg: '#ffffff', text: '#222222' }],
  ['light by its word, black in truth', { accent, base: 'light', bg: '#000000', text: '#dddddd' }],
  ['white cards on black', { accent, bg: '#000000', card: '#ffffff', elev: '#ffffff', text: '#ffffff', text2: '#cccccc' }],
  ['white bubbles in the dark', { accent: '#ffe600', bg: '#101018', text: '#eeeeee', bubble_in: '#ffffff', bubble_in_text: '#101010' }],
  ['dark bubbles in the light', { accent: '#2222cc', base: 'light', bg: '#ffffff', text: '#111111', bubble_in: '#202020' }],
  ['neon', { accent: '#00ff00', accent2: '#ff0000', bg: '#ff00ff', bg2: '#00ffff', card: '#ffff00', text: '#00ff00', text2: '#ff0000' }],
  ['blood', { accent: '#ff0000', bg: '#aa0000', text: '#ff5555', text2: '#880000', bubble_out_text: '#ff0000' }],
  ['accent like the ground', { accent: '#101020', accent2: '#f0f0ff', bg: '#101020', text: '#c0c0d0', bubble_out_text: '#303040' }],
  ['two ends', { accent: '#777777', accent2: '#000000', bg: '#5a5a5a', text: '#a0a0a0', bubble_in: '#777777', bubble_out_text: '#999999' }],
])('%s still reads', (_, theme) => {
  // Comparing with an empty list makes a failure name the pairs. For example, #7c5cff has a
  // contrast of only about 4.4 with both #0e0e0e and white, so themeLook must shift the accent
  // itself to reach 4.5.
  expect(faults(theme)).toEqual([]);
});
