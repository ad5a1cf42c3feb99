/*
 * Draws a cover for a track from its title and performer, so none needs a stored picture.
 * `trackSeed` joins the names, `hashStr` turns them into one number, and `artBg` reads palette,
 * angle, position and pattern from different shifts of it. `cover` puts the result behind the
 * picture or the letter. A change to the seed's format, the tables or the shifts gives tracks
 * other art than before.
 */
import { mediaUrl } from '#core/address';
import { firstCharacter } from './avatar';
import { type Html, html } from './html';

/**
 * Six-digit colours only: the spots append `aa` to the third one for opacity. `artBg` picks the
 * row by `h % 12`, so that 12 and the number of rows belong together.
 */
const PALETTES = [
  ['#ff2d55', '#ff9f0a', '#5e17eb'],
  ['#7c5cff', '#00d4ff', '#ff4fd8'],
  ['#00c7be', '#2f6bff', '#a8ff60'],
  ['#ff6a00', '#ffd60a', '#ff2d55'],
  ['#bf5af2', '#ff375f', '#0a84ff'],
  ['#30d158', '#64d2ff', '#0b3d2e'],
  ['#ff375f', '#5856d6', '#ffcc00'],
  ['#0a84ff', '#5ac8fa', '#1c1c4e'],
  ['#ff9500', '#af52de', '#ff2d55'],
  ['#34c759', '#ffd60a', '#ff6a00'],
  ['#ff6ad5', '#8b5cff', '#2bd9fe'],
  ['#e63946', '#1d3557', '#f1faee'],
];
const DARK = ['#120b24', '#0b1424', '#1a0b12', '#0b1a14', '#16100a', '#0e0e16'];

/** A 32-bit FNV-1a hash: the same text gives the same number on every device. */
export function hashStr(text: string): number {
  let hash = 2166136261;
  // `Math.imul` keeps the low 32 bits exact, where a plain product could pass 2^53 and be rounded.
  // Whole UTF-16 units are mixed in, so Cyrillic text hashes differently than its UTF-8 bytes
  // would.
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 16777619);
  // Made unsigned, as a negative remainder would index no palette.
  return hash >>> 0;
}

/** A CSS background that depends on the seed alone. */
export function artBg(seed?: string | null): string {
  // An empty seed counts as missing too, but a track without names has the seed `|`, which is
  // hashed as it is.
  const h = hashStr(seed || 'vantiro');
  const [a, b, c] = PALETTES[h % 12];
  const d = DARK[(h >>> 4) % 6];
  const angle = `${(h >>> 8) % 360}deg`;
  // Both positions land between 20 and 79, so the mirrored `100 - x` stays inside as well.
  const x = 20 + ((h >>> 12) % 60);
  const y = 20 + ((h >>> 16) % 60);
  const disc = (colour: string, at: string, solid: number, faded: number, shape = 'circle') =>
    `radial-gradient(${shape} at ${at}, ${colour} ${solid}%, transparent ${faded}%)`;
  const bar = (from: number, to: number) => `transparent ${from}%, rgba(0,0,0,.42) ${from}% ${to}%, transparent ${to}%`;

  switch ((h >>> 20) % 6) {
    case 0: // spots
      return [
        disc(a, `${x}% ${y}%`, 18, 48),
        disc(b, `${100 - x}% ${100 - y}%`, 22, 55),
        disc(`${c}aa`, '80% 15%', 8, 30),
        `linear-gradient(${angle}, ${d}, #000)`,
      ].join();
    case 1: // rings
      return `repeating-radial-gradient(circle at ${x}% ${100 - y / 2}%, transparent 0 6%, rgba(255,255,255,.16) 6% 7.4%),linear-gradient(${angle}, ${a}, ${b})`;
    case 2: // stripes
      return [
        `repeating-linear-gradient(${angle}, rgba(255,255,255,.13) 0 5%, transparent 5% 11%)`,
        disc(c, `${x}% ${y}%`, 10, 45),
        `linear-gradient(160deg, ${a}, ${b})`,
      ].join();
    case 3: // sunset
      return [
        `linear-gradient(${bar(68, 71)}, ${bar(75, 77)}, ${bar(82, 84)})`,
        `radial-gradient(circle at 50% 66%, #ffe27a 21%, transparent 21% 21.5%, ${c} 21.5% 23%, transparent 23%)`,
        `linear-gradient(${a}, ${b} 75%, ${d})`,
      ].join();
    case 4: // conic
      // Ending on the first colour hides the seam where the turn closes.
      return `conic-gradient(from ${angle} at ${x}% ${y}%, ${a}, ${b}, ${c}, ${a}),${d}`;
    default: // glow
      return [
        disc(a, `${x}% 0`, 30, 60, '120% 90%'),
        disc(c, '100% 100%', 25, 60, '90% 90%'),
        `linear-gradient(${angle}, ${b}, ${d})`,
      ].join();
  }
}

export interface Covered {
  title?: string | null;
  performer?: string | null;
  artist?: string | null;
  cover?: string | null;
}

export const trackSeed = ({ title, performer, artist }: Covered): string => `${title || ''}|${performer || artist || ''}`;

/** The square cover of a track. Without a picture, one is drawn from its name. `over` lies on top. */
export function cover(track: Covered, { letter = false, cls = '', over }: { letter?: boolean; cls?: string; over?: Html } = {}): Html {
  const first = letter && !track.cover && firstCharacter(track.performer || track.artist || track.title || '♪').toUpperCase();
  return html`<span class="ca ${cls}" aria-hidden="true" style="background:${artBg(trackSeed(track))}">${track.cover ? html`<img src="${mediaUrl(track.cover)}" alt="" loading="lazy">` : first}${over}</span>`;
}
