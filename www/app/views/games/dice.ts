/*
 * Turns the emoji and number of a drawn throw into a phrase and a picture. diceHtml joins the two:
 * it takes the words from diceText and looks up the drawing function for the emoji in PICTURES.
 * The same number gives the same symbols, dart place and fallen pins each time. Words and picture
 * agree because both go through reelsOf, isRow and pinsDown.
 */
import { animEmoji } from '#kit/emoji';
import { type Html, html } from '#kit/html';
import './dice.css';

/** The result that the service has drawn. */
interface Throw {
  emoji?: string;
  value?: number;
}

/**
 * The order matters: reelsOf reads value - 1 as three base-4 digits, lowest first, and each digit
 * is an index here. For 64 the digits of 63 are 3, 3, 3, so all reels show 7; for 2 they are 1, 0,
 * 0, which gives 🍇, BAR, BAR.
 */
const SLOT = ['BAR', '🍇', '🍋', '7'];

/** The three symbols of a slot machine. */
export const reelsOf = (value: number): string[] => [1, 4, 16].map((step) => SLOT[Math.floor((value - 1) / step) % 4]);

const isRow = ([first, ...others]: string[]): boolean => others.every((sign) => sign === first);

/**
 * A value of 1 means that no pin fell, so the count is 0 or 2 to 6. The text and the picture both
 * use it and name the same number.
 */
const pinsDown = (value: number): number => (value < 2 ? 0 : value);

/**
 * The limit of 4 must stay equal to the one in ball, or a throw called a miss would be drawn as a
 * hit.
 */
const goal = (value: number): string => (value >= 4 ? 'Гол! 🎉' : 'Мимо');

function slotText(value: number): string {
  const reels = reelsOf(value);
  if (!isRow(reels)) return reels.join(' · ');
  return reels[0] === '7' ? 'Джекпот! 777' : 'Три в ряд! 🎉';
}

/** The result in words. */
export function diceText({ emoji, value = 0 }: Throw): string {
  if (emoji === '🎯') return value === 6 ? 'В яблочко! 🎯' : `Очков: ${value}`;
  if (emoji === '🏀' || emoji === '⚽') return goal(value);
  if (emoji === '🎳') return value === 6 ? 'Страйк! 🎳' : `Сбито кеглей: ${pinsDown(value)}`;
  return emoji === '🎰' ? slotText(value) : `Выпало: ${value}`;
}

/** The positions of the dots on a die. */
const PIPS = [
  '',
  '50 50',
  '28 28,72 72',
  '28 28,50 50,72 72',
  '28 28,72 28,28 72,72 72',
  '28 28,72 28,50 50,28 72,72 72',
  '28 25,72 25,28 50,72 50,28 75,72 75',
];

function die(value: number): Html {
  // Splitting an empty string gives one empty entry, which the filter drops. So a value outside
  // the table draws a bare die.
  const pips = (PIPS[value] ?? '').split(',').filter(Boolean);
  return html`<svg class="die" viewBox="0 0 100 100"><rect x="6" y="10" width="88" height="88" rx="20" fill="#b9b4ac"/><rect x="6" y="6" width="88" height="88" rx="20" fill="#faf8f3"/>${pips.map(
    (pip) => {
      const [x, y] = pip.split(' ');
      return html`<circle cx="${x}" cy="${y}" r="8.5" fill="${value === 1 ? '#e0304a' : '#1c1c20'}"/>`;
    },
  )}</svg>`;
}

/**
 * Radii from the outside in, 8 apart. The largest comes first, since SVG paints later circles over
 * earlier ones.
 */
const RINGS = [46, 38, 30, 22, 14, 6];

/** The place of the dart, inside the ring for its value. */
export function dartAt(value: number): { x: number; y: number } {
  // The dart lands in the middle of its band: value 1 lies between the radii 46 and 38, so at 42.
  // From 6 up it is the exact centre; a value without a ring takes the outermost.
  const far = value >= 6 ? 0 : (RINGS[value - 1] ?? RINGS[0]) - 4;
  // Spreads the darts round the board, yet a redraw never moves one: 1 gives 73°, 2 gives 146°, 5
  // gives 365 % 360 = 5°.
  const angle = (((value * 73) % 360) * Math.PI) / 180;
  return { x: 50 + Math.cos(angle) * far, y: 50 + Math.sin(angle) * far };
}

function darts(value: number): Html {
  const { x, y } = dartAt(value);
  const color = (ring: number) => (ring === 5 ? '#e0304a' : ring % 2 ? '#f6f1e7' : '#2c2c31');
  return html`
    <svg viewBox="0 0 100 100">
      <circle cx="50" cy="50" r="49" fill="#111114"/>
      ${RINGS.map((radius, ring) => html`<circle cx="50" cy="50" r="${radius}" fill="${color(ring)}"/>`)}
      <g transform="translate(${x - 50} ${y - 50})"><g class="dart">
        <path d="m50 50 17-21" stroke="#c9ccd4" stroke-width="3" stroke-linecap="round"/>
        <path d="m65 32 2-14 7 5 8-1-6 11Z" fill="#36d07a"/><circle cx="50" cy="50" r="4" fill="#36d07a" stroke="#0a2a18"/>
      </g></g>
    </svg>`;
}

const symbol = (sign: string): Html => (sign === '7' ? html`<i>7</i>` : sign === 'BAR' ? html`<u>BAR</u>` : html`${sign}`);

function slot(value: number): Html {
  const reels = reelsOf(value);
  // The drawn sign stands last, after three that are the same on each reel.
  const strip = (sign: string, i: number) =>
    html`<div class="reel"><span style="--i:${i}">${['🍒', '🍋', '🔔', sign].map((one) => html`<b>${symbol(one)}</b>`)}</span></div>`;
  return html`<div class="dice-slot${isRow(reels) && ' win'}"><strong>${value === 64 ? 'ДЖЕКПОТ' : 'SLOTS'}</strong><div>${reels.map(strip)}</div><span>${Array.from({ length: 9 }, () => html`<i></i>`)}</span></div>`;
}

/** The ball at its final place. One that has missed is faded. */
const ball = (value: number, [inside, outside]: [string, string], drawing: Html): Html =>
  value >= 4
    ? html`<g transform="translate(${inside})"><g class="ball">${drawing}</g></g>`
    : html`<g transform="translate(${outside})" opacity=".55"><g class="ball">${drawing}</g></g>`;

/**
 * The rim is painted after the ball and so stays in front of it, while the net lies behind. The
 * ball is drawn around 0, 0, because ball() shifts it to its place.
 */
const basketball = (value: number): Html =>
  html`
    <svg viewBox="0 0 100 100">
      <rect x="12" y="4" width="76" height="50" rx="8" fill="#f6f1e7"/>
      <rect x="34" y="18" width="32" height="25" rx="3" fill="none" stroke="#e0304a" stroke-width="4"/>
      <path d="M30 48 38 82M42 48l4 34M58 48l-4 34M70 48 62 82M33 60h34M36 71h28" stroke="#cfd2da" stroke-width="2"/>${ball(
        value,
        ['50 66', '88 30'],
        html`<circle r="15" fill="#ff8a1f"/><path d="M-15 0h30M0-15v30M-10-11q8 11 0 22M10-11q-8 11 0 22" fill="none" stroke="#7a3300" stroke-width="1.8"/>`,
      )}<path d="M28 48h44" stroke="#e0304a" stroke-width="5" stroke-linecap="round"/></svg>`;

const football = (value: number): Html =>
  html`
    <svg viewBox="0 0 100 100">
      <rect x="4" y="84" width="92" height="6" rx="3" fill="#2fa35c"/><path d="M12 84V22h76v62" fill="rgba(127,127,127,.16)"/>
      <path d="M22 22v62M33 22v62M44 22v62M55 22v62M66 22v62M77 22v62M12 34h76M12 46h76M12 58h76M12 70h76" stroke="#a9adb8" stroke-width="1.2"/>
      <path d="M12 86V22h76v64" fill="none" stroke="#fff" stroke-width="5" stroke-linejoin="round"/><path d="M9.5 86V19.5h81V86" fill="none" stroke="#8b8f9a"/>${ball(
        value,
        ['62 44', '92 10'],
        html`<circle r="13" fill="#fff" stroke="#33333a"/><path fill="#1c1c20" d="m0-5 5 4-2 6h-6l-2-6ZM-12-4l4-5 3 3-3 5ZM12-4 8-9 5-6l3 5ZM-7 11l2-4h4v6ZM7 11 5 7H1v6Z"/>`,
      )}</svg>`;

function bowling(value: number): Html {
  const down = pinsDown(value);
  const pin = html`<path d="M0-20c4 0 4 5 3 8s4 6 4 11-3 7-7 7-7-2-7-7 5-8 4-11-1-8 3-8Z" fill="#fff" stroke="#8b8f9a" stroke-width=".8"/><path d="M-3-12h6" stroke="#e0304a" stroke-width="2"/>`;
  const place = (i: number) => {
    const at = `translate(${30 + 20 * (i % 3)} ${i < 3 ? 32 : 50})`;
    // Pins fall in index order: value 4 lays down 0 to 3 and leaves 4 and 5 standing.
    if (i >= down) return html`<g transform="${at}">${pin}</g>`;
    // Place and tilt sit on the outer group, because a CSS transform would replace a transform
    // attribute on the same element.
    return html`<g transform="${at} rotate(${i % 2 ? 78 : -78})" opacity=".38"><g class="pin-down" style="--i:${i}">${pin}</g></g>`;
  };
  return html`
    <svg viewBox="0 0 100 100">
      <path d="M22 6h56l18 90H4Z" fill="#e3a866"/><path d="M36 6 28 96M50 6v90M64 6l8 90" stroke="#c98b49" stroke-width="1.5"/>
      ${[0, 1, 2, 3, 4, 5].map(place)}
      <g transform="translate(50 80)"><g class="ball roll">
        <circle r="13" fill="#4b3bd6"/>
        <g fill="#17123f"><circle cx="-4" cy="-5" r="1.9"/><circle cx="2" cy="-6" r="1.9"/><circle r="1.9"/></g>
      </g></g>
    </svg>`;
}

const PICTURES = new Map([
  ['🎲', die],
  ['🎯', darts],
  ['🎰', slot],
  ['🏀', basketball],
  ['⚽', football],
  ['🎳', bowling],
]);

/** The result as a picture with a text. `fresh`: it is shown with its animation. */
export function diceHtml(thrown: Throw, fresh: boolean): Html {
  const { emoji = '🎲', value = 1 } = thrown;
  const text = diceText(thrown);
  const look = ['dice', emoji === '🎰' && 'wide', fresh && 'fresh'].filter(Boolean).join(' ');
  const picture = PICTURES.get(emoji)?.(value) ?? animEmoji(emoji, 116);
  return html`<div class="${look}" role="img" aria-label="${text}">${picture}<b>${text}</b></div>`;
}
